import { Pressable, StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { briefDay, dayInWords } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';

interface Props {
  day: string;
  isToday: boolean;
  onStep: (days: number) => void;
  onToday: () => void;
}

/** The day of the run. A tap on its name leads back to today. */
export function DayBar({ day, isToday, onStep, onToday }: Props) {
  const styles = useThemedStyles(makeStyles);
  const name = `${dayInWords(day, { weekday: 'long' }, getDateLocale())}, ${briefDay(day)}`;
  return (
    <View style={styles.bar}>
      <IconButton
        icon="chevron-back"
        size={26}
        label={t('runHeader.previousDay')}
        onPress={() => onStep(-1)}
      />
      <Pressable
        role="button"
        onPress={onToday}
        style={({ pressed }) => [styles.day, pressed && styles.pressed]}
      >
        <Text numberOfLines={1} style={styles.text}>
          {isToday ? t('common.today') : name}
        </Text>
      </Pressable>
      <IconButton icon="chevron-forward" size={26} label={t('runHeader.nextDay')} onPress={() => onStep(1)} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bar: { flexDirection: 'row', alignItems: 'center', padding: Spacing.xs },
    day: { flex: 1, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
    pressed: { opacity: 0.5 },
    text: textStyles(colors).title,
  });

import { StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getBusinessDateOffset } from '@/core/businessDay';
import { localizedDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';

interface Props {
  date: string;
  onChange: (date: string) => void;
}

export function DateBar({ date, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  const step = (days: number) => () => onChange(getBusinessDateOffset(date, days));
  return (
    <View style={styles.bar}>
      <IconButton icon="chevron-back" size={24} label={t('runHeader.previousDay')} onPress={step(-1)} />
      <Text style={styles.date}>{localizedDay(date)}</Text>
      <IconButton icon="chevron-forward" size={24} label={t('runHeader.nextDay')} onPress={step(1)} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bar: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      backgroundColor: colors.bgCard,
    },
    date: { ...textStyles(colors).title, minWidth: 130, textAlign: 'center' },
  });

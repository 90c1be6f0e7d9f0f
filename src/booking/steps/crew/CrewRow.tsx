import { Pressable, StyleSheet, Text, View } from 'react-native';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { chosenState } from '@/app/ui/chosenState';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { capitalized } from '@/i18n/capitalized';
import { dayInWords } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import type { OperatorBestDay } from '@/scheduling/bestDays';
import { BestFitBadge } from '../workload/BestFitBadge';

interface Props {
  member: OperatorBestDay;
  isBest: boolean;
  isSelected: boolean;
  onPress: () => void;
}

export function CrewRow({ member, isBest, isSelected, onPress }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const name = member.displayName || t('clients.unnamed');
  const why = `${dayWord(member.bestDay.date)} — ${member.reason}`;
  return (
    <Pressable
      role="button"
      aria-label={[name, why, isBest && t('quickAdd.bestFit')].filter(Boolean).join(', ')}
      {...chosenState(isSelected)}
      onPress={onPress}
      style={({ pressed }) => [styles.row, isSelected && styles.selected, pressed && styles.pressed]}
    >
      <Icon
        name={isSelected ? 'person-circle' : 'person-circle-outline'}
        size={36}
        color={isSelected ? colors.bgCard : colors.textSecondary}
      />
      <View style={styles.texts}>
        <View style={styles.top}>
          <Text numberOfLines={2} style={[styles.name, isSelected && styles.onSelected]}>
            {name}
          </Text>
          {isBest ? <BestFitBadge /> : null}
        </View>
        <Text style={[styles.why, isSelected && styles.onSelected]}>{why}</Text>
      </View>
    </Pressable>
  );
}

function dayWord(day: string): string {
  const today = getBusinessToday();
  if (day === today) return t('common.today');
  if (day === getBusinessDateOffset(today, 1)) return t('common.tomorrow');
  return capitalized(dayInWords(day, { weekday: 'long' }, getDateLocale()));
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 72,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      padding: 12,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
    },
    selected: { borderColor: colors.textPrimary, backgroundColor: colors.textPrimary },
    pressed: { opacity: 0.5 },
    texts: { flex: 1, gap: 2 },
    top: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    name: { flex: 1, ...boldText(18), color: colors.textPrimary },
    why: textStyles(colors).hint,
    onSelected: { color: colors.bgCard },
  });

import { Pressable, StyleSheet, Text } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { briefDay, localizedDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import type { BestDay } from '@/scheduling/bestDays';
import { minutesToTimeStr } from '@/core/clock';
import { BestFitBadge } from '../workload/BestFitBadge';
import { distanceLine } from './dayTexts';

/** The height of a pick with all its lines. */
export const PICK_HEIGHT = 104;

interface Props {
  day: BestDay;
  hasJobs: boolean;
  isToday: boolean;
  isBest: boolean;
  isChosen: boolean;
  onPress: () => void;
}

/** One of the week's suggested days. */
export function DayPick({ day, hasJobs, isToday, isBest, isChosen, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  const start = day.bestSlot?.start_min ?? null;
  const distance = distanceLine(day, hasJobs);
  const spoken = [
    localizedDay(day.date, { weekday: 'long', day: 'numeric', month: 'long' }),
    isToday && t('common.today'),
    day.bestSlot?.window,
    distance,
    isBest && t('quickAdd.bestFit'),
  ];
  const onChosen = isChosen && styles.onChosen;
  return (
    <Pressable
      role="button"
      aria-label={spoken.filter(Boolean).join(', ')}
      {...chosenState(isChosen)}
      onPress={onPress}
      style={({ pressed }) => [
        styles.pick,
        isChosen && styles.chosen,
        isBest && styles.best,
        pressed && styles.pressed,
      ]}
    >
      {isBest ? <BestFitBadge style={styles.badge} /> : null}
      <Text style={[styles.weekday, onChosen]}>
        {isToday ? t('common.today') : localizedDay(day.date, { weekday: 'short' })}
      </Text>
      <Text style={[styles.date, onChosen]}>{briefDay(day.date)}</Text>
      {start === null ? null : <Text style={[styles.detail, onChosen]}>~{minutesToTimeStr(start)}</Text>}
      {distance ? <Text style={[styles.detail, onChosen]}>{distance}</Text> : null}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    pick: {
      flex: 1,
      minHeight: PICK_HEIGHT,
      alignItems: 'center',
      paddingHorizontal: Spacing.xs,
      paddingTop: 14,
      paddingBottom: 6,
      borderWidth: 2,
      borderColor: colors.border,
      borderRadius: Radius.md,
    },
    chosen: { borderColor: colors.black, backgroundColor: colors.black },
    best: { borderColor: colors.success },
    pressed: { opacity: 0.5 },
    badge: { position: 'absolute', top: -11 },
    weekday: { ...boldText(15), textTransform: 'capitalize', color: colors.textSecondary },
    date: { ...boldText(20), color: colors.textPrimary },
    detail: { fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.textSecondary },
    onChosen: { color: colors.white },
  });

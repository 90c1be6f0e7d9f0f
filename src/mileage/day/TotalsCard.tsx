/*
 * Shows the day's distance and the week's business and commuting distances in one pressable card,
 * and more lines once it is open. The trips come in as props and are summed again on each render,
 * while the year's figures arrive already loaded. The caller owns the open state, so a press only
 * reports back through `onToggle`.
 */
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { canManageMileage } from '@/utils/mileage/member';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import { type InLog, mileageTotals } from '@/utils/mileage/totals';
import { formatDistance, formatDistanceOrZero } from '../format';
import type { useYearSoFar } from './useYearSoFar';

interface Props {
  ctx: MileageContext;
  dayTrips: readonly MileageTrip[];
  /** Null until the day's week is known */
  weekTrips: readonly MileageTrip[] | null;
  /**
   * Used both ways: as it stands for the week's line, and negated for the trips that the crew line
   * adds up.
   */
  inLog: InLog;
  /** Today in the business's zone */
  today: string;
  /**
   * Undefined shows a spinner, while a loaded value with a null `summary` shows that the year is
   * unavailable.
   */
  year: ReturnType<typeof useYearSoFar>;
  isOpen: boolean;
  onToggle: () => void;
}

/** The totals of the day and its week. Managers can open the card for the year's. */
export function TotalsCard({ ctx, dayTrips, weekTrips, inLog, today, year, isOpen, onToggle }: Props) {
  const styles = useThemedStyles(makeStyles);
  const distance = (miles: number) => formatDistanceOrZero(miles, ctx.country);
  const isManager = canManageMileage(ctx);
  // Stays null while the week is unknown. The day's total below waits for it too and shows a dash
  // until then, even though `dayTrips` is already there.
  const week = weekTrips && mileageTotals(weekTrips, inLog, today);
  const dayTotal = week ? distance(mileageTotals(dayTrips, undefined, today).total) : '–';
  const weekLine = week
    ? t('mileage.weekLine', { business: distance(week.business), commuting: distance(week.commuting) })
    : ' ';
  const closedLabel = `${t('mileage.dayDistance')} ${dayTotal}, ${weekLine}, ${t('mileage.totalsMore')}`;
  // Zero for members who can't manage mileage and while the week is unknown, and a zero keeps the
  // crew line hidden.
  const ofCrew = weekTrips && isManager ? mileageTotals(weekTrips, (trip) => !inLog(trip), today).total : 0;
  return (
    <Pressable
      role="button"
      // Screen readers read all texts of an open card.
      aria-label={isOpen ? undefined : closedLabel}
      aria-expanded={isOpen}
      onPress={onToggle}
      style={({ pressed }) => [styles.card, pressed && styles.pressed]}
    >
      <View style={styles.row}>
        <Text style={styles.title}>{t('mileage.dayDistance')}</Text>
        <Text style={styles.total}>{dayTotal}</Text>
      </View>
      <View style={styles.row}>
        <Text numberOfLines={isOpen ? undefined : 1} style={styles.line}>
          {weekLine}
        </Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.line.color} />
      </View>
      {isOpen && ofCrew > 0 ? (
        <Text style={styles.line}>
          {t('mileage.crewOwnTotals', { miles: formatDistance(ofCrew, ctx.country) })}
        </Text>
      ) : null}
      {isOpen && isManager ? yearLine() : null}
    </Pressable>
  );

  function yearLine() {
    if (!year) return <ActivityIndicator aria-label={t('common.loading')} style={styles.spinner} />;
    // `today` starts with the year, so "2026-03-02" is labelled "2026".
    const { summary } = year;
    return (
      <Text style={styles.line}>
        {summary
          ? t('mileage.yearSoFar', { year: today.slice(0, 4), business: distance(summary.business) })
          : t('mileage.yearUnavailable')}
      </Text>
    );
  }
}

/**
 * The chevron takes its colour from `line`, so that style has to keep one.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: { ...cardStyle(colors), gap: Spacing.xs },
    pressed: { opacity: 0.7 },
    row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    title: { ...textStyles(colors).label, flex: 1 },
    total: textStyles(colors).title,
    line: { ...textStyles(colors).hint, flex: 1 },
    spinner: { alignSelf: 'flex-start' },
  });

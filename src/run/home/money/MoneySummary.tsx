import { StyleSheet, Text, View } from 'react-native';
import { boldText, Colors, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { currencySymbol, wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { formatHours } from '@/scheduling/capacity';
import { capacityOfRuns, type RunWorkload } from '@/scheduling/runWorkload';
import type { HomeScope } from '../scope';
import type { DayCounts } from './dayCounts';
import { SyncBadge, type SyncCounts } from './SyncBadge';

interface Props {
  scope: HomeScope;
  counts: DayCounts;
  sync: SyncCounts;
}

/** What the day earns and how full it is, with the offline badge. An empty day has the badge alone. */
export function MoneySummary({ scope: { data, isToday, navigation }, counts, sync }: Props) {
  const { earnedToday, prepaidToday, bookedToday, bookedCount } = counts;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const { seeFinances } = useOfficePermissions();
  const symbol = currencySymbol();
  const earnedLabel = t(isToday ? 'home.earnedToday' : 'home.earned');
  const badge = (
    <SyncBadge {...sync} isOffline={data.isOffline} onOpenNotes={() => navigation.navigate('BushJournal')} />
  );

  if (!bookedCount) return <View style={styles.badgeLine}>{badge}</View>;
  return (
    <View style={styles.summary}>
      <View style={styles.sides}>
        {seeFinances ? (
          <View>
            <Text style={styles.note}>{earnedLabel}</Text>
            <Text style={styles.earned}>{wholeAmount(earnedToday)}</Text>
            {prepaidToday > 0 ? (
              <Text style={styles.note}>
                {t('home.prepaidExtra', { symbol, amount: wholeAmount(prepaidToday, '') })}
              </Text>
            ) : null}
          </View>
        ) : null}
        <View style={styles.right}>
          {badge}
          {seeFinances ? (
            <Text style={styles.booked}>
              {t('home.bookedLine', { count: bookedCount, symbol, amount: wholeAmount(bookedToday, '') })}
            </Text>
          ) : null}
          <Capacity workload={counts.workload} dayMinutes={data.dayCapacityMinutes} />
        </View>
      </View>
      {seeFinances ? <GoalBar label={earnedLabel} earned={earnedToday} goal={data.dailyRevenueGoal} /> : null}
    </View>
  );
}

function Capacity({ workload, dayMinutes }: { workload: RunWorkload; dayMinutes: number }) {
  const styles = useThemedStyles(makeStyles);
  const { successText, warningText, dangerText } = useTheme();
  const { bookedMinutes, maxMinutes, phrase, color } = capacityOfRuns(workload, dayMinutes);
  // The colours of the levels are too pale for words.
  const inks = {
    [Colors.success]: successText,
    [Colors.warning]: warningText,
    [Colors.danger]: dangerText,
  };
  const [work, travel] = [formatHours(workload.workMinutes), formatHours(workload.travelMinutes)];
  return (
    <>
      <Text style={[styles.capacity, { color: inks[color] ?? styles.note.color }]}>
        {`${formatHours(bookedMinutes)} / ${formatHours(maxMinutes)}  •  ${phrase}`}
      </Text>
      <Text style={[styles.note, styles.atRight]}>{t('home.capacityBreakdown', { work, travel })}</Text>
    </>
  );
}

function GoalBar({ label, earned, goal }: { label: string; earned: number; goal: number }) {
  const styles = useThemedStyles(makeStyles);
  const share = goal > 0 ? Math.min(earned / goal, 1) : 0;
  return (
    <View
      accessible
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.floor(share * 100)}
      style={styles.track}
    >
      <View style={[styles.fill, { width: `${share * 100}%` }, share === 1 && styles.reached]} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    badgeLine: { paddingHorizontal: Spacing.md },
    summary: {
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: 10,
      backgroundColor: colors.bgCard,
    },
    sides: { flexDirection: 'row', alignItems: 'flex-end', gap: 12 },
    right: { flex: 1, gap: 2 },
    atRight: { textAlign: 'right' },
    earned: { ...boldText(30), color: colors.textPrimary },
    booked: { ...boldText(15), textAlign: 'right', color: colors.textPrimary },
    capacity: { ...boldText(14), textAlign: 'right' },
    note: { ...boldText(13), color: colors.textSecondary },
    track: { height: 6, borderRadius: 3, overflow: 'hidden', backgroundColor: colors.border },
    fill: { height: '100%', borderRadius: 3, backgroundColor: colors.primary },
    reached: { backgroundColor: colors.success },
  });

/*
 * Draws one card per person for a day, below a banner of owed invoices and the state of the load.
 * Jobs, names and owed sums come from the parent, while hours, rates and the team directory come
 * from `useCrewDay`; `crewRows` joins the two on each render. The parent's load and the hook's
 * load are separate, with separate spinners, and a pull starts both. Permissions decide what money
 * is shown: the banner needs sight of finances, the cards' money needs sight of pay as well.
 */
import type { ReactElement } from 'react';
import { ActivityIndicator, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useNeedsYou } from '@/app/attention/needsYou';
import { EmptyState } from '@/app/ui/EmptyState';
import { Icon } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import type { HomeJob } from '../types';
import { CrewCard } from './CrewCard';
import { crewRows } from '@/hours/crewRows';
import { useCrewDay } from './useCrewDay';

/** A null id stands for the unassigned jobs. */
type WithPerson = (id: string | null, name: string) => void;

interface Props {
  date: string;
  /**
   * May include jobs of other days, which is why `crewRows` is given the date too.
   */
  jobs: readonly HomeJob[];
  /** The members' names by user id. */
  names: ReadonlyMap<string, string>;
  owedCount: number;
  owedTotal: number;
  /**
   * The parent's own load. It drives the pull spinner, not the indicator above the cards.
   */
  loading: boolean;
  /** Whether its screen is in front. */
  active?: boolean;
  onRefresh: () => unknown;
  onSelect: WithPerson;
  onInvoices: () => void;
  /**
   * Without it the cards get no assign handler at all, rather than one that does nothing.
   */
  onAssign?: WithPerson;
  /** Scrolls away with the cards. */
  header?: ReactElement | null;
}

/** The day by person: how far each is, their hours, and what their work has earned. */
export function HomeCrewView(props: Props) {
  const { date, jobs, names, loading, active = true, onRefresh, onSelect, onAssign, header } = props;
  useLanguage();
  const colors = useTheme();
  const { seePay, seeFinances } = useOfficePermissions();
  // `seePay` goes into the load itself, so rates that may not be seen aren't even requested. While
  // `active` is false nothing is fetched, and what was loaded stays.
  const { team, failed, isLoading, reload } = useCrewDay(date, seePay, active);
  const rows = crewRows(jobs, date, names, team);

  // Both calls are needed: `onRefresh` is the parent's, and `reload` fetches the team's data
  // again. The retry row calls just `reload`, since its message is about a failure of that load.
  function refresh(): void {
    onRefresh();
    reload();
  }

  return (
    <ScrollView refreshControl={<PullToReload refreshing={loading} onRefresh={refresh} />}>
      {header}
      <View style={styles.content}>
        {seeFinances && props.owedCount > 0 ? <OwedBanner {...props} /> : null}
        {isLoading ? (
          <ActivityIndicator aria-label={t('common.loading')} color={colors.textSecondary} />
        ) : null}
        {failed ? (
          <RetryRow
            action=""
            message={t(failed === 'rates' ? 'phaseB3.teamRatesRetry' : 'phaseB3.teamDirectoryRetry')}
            onRetry={reload}
          />
        ) : null}
        {rows.length ? null : <EmptyState text={t('phase8.crewEmpty')} />}
        {rows.map((row) => (
          <CrewCard
            key={row.id ?? 'unassigned'}
            row={row}
            showsMoney={seePay && seeFinances}
            onSelect={() => onSelect(row.id, row.name)}
            onAssign={onAssign && (() => onAssign(row.id, row.name))}
          />
        ))}
      </View>
    </ScrollView>
  );
}

/**
 * Mounted only while something is owed, so declined payments change its colour and text but don't
 * bring it up by themselves.
 */
function OwedBanner({ owedCount, owedTotal, onInvoices }: Props) {
  const { declined } = useNeedsYou().counts;
  const { color, backgroundColor } = toneColors(useTheme(), declined ? 'danger' : 'primary');
  // Rounded to whole units: 179.5 is shown as $180.
  const owed = t('phase8.crewOwed', { count: owedCount, amount: wholeAmount(owedTotal) });
  // The arrow function keeps the press event from being passed to `onInvoices`.
  return (
    <Pressable role="button" onPress={() => onInvoices()} style={[styles.banner, { backgroundColor }]}>
      <Text style={[styles.bannerText, { color }]}>
        {declined ? owed + t('admin.declinedSuffix', { count: declined }) : owed}
      </Text>
      <Icon name="chevron-forward" size={20} color={color} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  // The last card can be scrolled clear of the add button.
  content: { gap: 12, padding: Spacing.md, paddingBottom: 140 },
  banner: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm,
    paddingHorizontal: Spacing.md,
    paddingVertical: Spacing.sm,
    borderRadius: Radius.md,
  },
  bannerText: { flex: 1, ...boldText(16) },
});

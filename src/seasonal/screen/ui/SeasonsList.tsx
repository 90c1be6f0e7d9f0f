import { useMemo, useState } from 'react';
import { Pressable, SectionList, StyleSheet, Text, View } from 'react-native';
import { EmptyState } from '@/app/ui/EmptyState';
import { Icon } from '@/app/ui/Icon';
import { RetryRow } from '@/app/ui/RetryRow';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { filterRowsByClientQuery } from '@/clients/clientSearch';
import { money } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { t, type TextKey } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { groupAgreements, type SeasonalSection } from '../../agreements';
import type { SeasonalAgreement } from '../../types';
import type { Seasonals } from '../useSeasonals';
import { FigureTiles } from './FigureTiles';
import { SeasonalCard } from './SeasonalCard';

interface Props {
  seasonals: Seasonals;
  /** Finds agreements by their client. */
  query: string;
  /** Even if no season is running. */
  alwaysShowsTotals: boolean;
  onOpen: (agreement: SeasonalAgreement) => void;
  onBookFirstVisit: (agreement: SeasonalAgreement) => void;
}

const TITLE_KEYS: Record<SeasonalSection, TextKey> = {
  needs: 'seasonals.sectionNeeds',
  active: 'seasonals.sectionActive',
  sent: 'seasonals.sectionSent',
  draft: 'seasonals.sectionDraft',
  ended: 'seasonals.sectionEnded',
};

/** The agreements' cards in their sections, under the business's totals. */
export function SeasonsList({ seasonals, query, alwaysShowsTotals, onOpen, onBookFirstVisit }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { agreements, refresh } = seasonals;
  const { seeFinances } = useOfficePermissions();
  const [showsEnded, setShowsEnded] = useState(false);
  const sections = useMemo(
    () =>
      groupAgreements(filterRowsByClientQuery(agreements, ({ client }) => client, query)).map(
        ({ section, data }) => ({
          section,
          count: data.length,
          data: section === 'ended' && !showsEnded ? [] : data,
        }),
      ),
    [agreements, query, showsEnded],
  );

  return (
    <SectionList
      sections={sections}
      keyExtractor={({ key }) => key}
      stickySectionHeadersEnabled={false}
      keyboardShouldPersistTaps="handled"
      ListHeaderComponent={
        <View style={styles.top}>
          {seeFinances && (alwaysShowsTotals || seasonals.summary.running) ? <Totals {...seasonals} /> : null}
          {seasonals.loadFailed ? (
            <RetryRow action="" message={t('seasonals.loadFailed')} onRetry={() => refresh({ pull: true })} />
          ) : null}
        </View>
      }
      renderSectionHeader={({ section: { section, count } }) => (
        <SectionTitle
          section={section}
          count={count}
          isOpen={showsEnded}
          onToggle={() => setShowsEnded(!showsEnded)}
        />
      )}
      renderItem={({ item }) => (
        <SeasonalCard
          agreement={item}
          onPress={() => onOpen(item)}
          onBookFirstVisit={() => onBookFirstVisit(item)}
        />
      )}
      ListEmptyComponent={<EmptyState text={t('clients.noMatch', { query: query.trim() })} />}
      refreshControl={
        <PullToReload refreshing={seasonals.refreshing} onRefresh={() => refresh({ pull: true })} />
      }
      style={styles.list}
      contentContainerStyle={styles.content}
    />
  );
}

const Totals = ({ summary: { running, monthlyCents, seasonCents } }: Seasonals) => (
  <FigureTiles
    figures={[
      [t('seasonals.summaryRunning'), String(running)],
      [t('seasonals.summaryMonthly'), money(monthlyCents)],
      [t('seasonals.summarySeason'), money(seasonCents)],
    ]}
  />
);

interface TitleProps {
  section: SeasonalSection;
  count: number;
  /** Whether the ended agreements are shown. The other sections don't fold. */
  isOpen: boolean;
  onToggle: () => void;
}

function SectionTitle({ section, count, isOpen, onToggle }: TitleProps) {
  const styles = useThemedStyles(makeStyles);
  const color = sectionColors(useTheme())[section];
  const title = `${t(TITLE_KEYS[section])} (${count})`;
  if (section !== 'ended') {
    return (
      <Text role="heading" style={[styles.title, { color }]}>
        {title}
      </Text>
    );
  }
  return (
    <Pressable role="button" aria-expanded={isOpen} onPress={onToggle} style={styles.fold}>
      <Text style={[styles.title, { color }]}>{title}</Text>
      <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={color} />
    </Pressable>
  );
}

const sectionColors = (colors: ThemePalette): Record<SeasonalSection, string> => ({
  needs: colors.warningText,
  active: colors.successText,
  sent: colors.warningText,
  draft: colors.textSecondary,
  ended: colors.textSecondary,
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    list: { flex: 1 },
    content: { flexGrow: 1, paddingHorizontal: Spacing.md, paddingBottom: Spacing.md },
    top: { gap: Spacing.sm, marginTop: Spacing.sm },
    title: { ...textStyles(colors).title, paddingVertical: 12 },
    fold: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
  });

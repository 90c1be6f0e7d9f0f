import { SectionList, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ADD_BUTTON_ROOM } from '@/app/ui/AddButton';
import { Icon } from '@/app/ui/Icon';
import { Loading } from '@/app/ui/Loading';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { CardSizeToggle, useCardSize } from '@/run/cards/cardSize';
import { WorkCard } from '@/run/cards/WorkCard';
import { quoteCard } from '../list/quoteCard';
import { groupQuotes, type QuoteGroup, type QuoteList } from '../list/quoteList';
import type { ListedQuote } from '../list/quoteListData';

const headingsOf = (colors: ThemePalette): Record<QuoteGroup, { labelKey: TextKey; color: string }> => ({
  accepted: { labelKey: 'quotes.accepted', color: colors.successText },
  pending: { labelKey: 'term.pending', color: colors.warningText },
  notSent: { labelKey: 'quotes.notSent', color: colors.danger },
  voided: { labelKey: 'quotes.voided', color: colors.textSecondary },
});

interface Props {
  list: QuoteList;
  today: string;
  isRefreshing: boolean;
  onRefresh: () => void;
  onOpen: (quote: ListedQuote) => void;
  onSchedule: (quote: ListedQuote) => void;
}

/** The quotes' cards, under a heading for each state. */
export function QuoteGroups({ list, today, isRefreshing, onRefresh, onOpen, onSchedule }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  const { size, setSize, ready } = useCardSize('quotes', 'compact');
  const headings = headingsOf(colors);

  if (!ready) return <Loading />;
  return (
    <>
      <View style={styles.sizeRow}>
        <CardSizeToggle size={size} onChange={setSize} />
      </View>
      <SectionList
        sections={groupQuotes(list)}
        keyExtractor={({ id }) => id}
        stickySectionHeadersEnabled={false}
        renderSectionHeader={({ section: { key, data } }) => (
          <Text role="heading" style={[styles.heading, { color: headings[key].color }]}>
            {`${t(headings[key].labelKey)} (${data.length})`}
          </Text>
        )}
        renderItem={({ item }) => (
          <WorkCard
            isSpokenInFull
            model={quoteCard(item, list, today)}
            size={size}
            onPress={() => onOpen(item)}
            onPrimary={() => onSchedule(item)}
          />
        )}
        ListEmptyComponent={
          <View style={styles.empty}>
            <Icon name="document-text-outline" size={48} color={colors.textSecondary} />
            <Text style={styles.emptyTitle}>{t('quotes.noQuotes')}</Text>
            <Text style={styles.emptyText}>{t('quotes.emptySub')}</Text>
          </View>
        }
        refreshControl={<PullToReload refreshing={isRefreshing} onRefresh={onRefresh} />}
        contentContainerStyle={[styles.list, { paddingBottom: bottom + ADD_BUTTON_ROOM }]}
      />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    sizeRow: { alignItems: 'flex-end', paddingHorizontal: Spacing.sm },
    list: { flexGrow: 1, paddingHorizontal: Spacing.md },
    heading: { ...textStyles(colors).label, paddingVertical: Spacing.sm },
    empty: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: Spacing.sm },
    emptyTitle: textStyles(colors).title,
    emptyText: { ...textStyles(colors).quiet, textAlign: 'center' },
  });

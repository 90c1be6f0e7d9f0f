/*
 * Draws the card that sums up the live feed: its counts, a warning if there is one, and how
 * matches get settled. The caller works out `counts`, while the other texts are derived from
 * `feed`, so both must come from the same load.
 */
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { LiveFeed } from '../../../../supabase/functions/_shared/bank/types';
import { type FeedTotals, FeedCounts } from './FeedCounts';

interface Props {
  feed: LiveFeed;
  counts: FeedTotals;
}

export function FeedSummary({ feed, counts }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { matched, needsYes, waiting } = counts;
  const settling = settlingText(feed);
  return (
    <View style={styles.card}>
      <Text role="heading" style={styles.title}>
        {t('bankFeed.liveSummaryTitle')}
      </Text>
      {matched + needsYes + waiting === 0 ? <Text style={styles.text}>{quietText(feed)}</Text> : null}
      <FeedCounts {...counts} />
      {feed.warning === 'prepaid' ? (
        <Text style={styles.warning}>{t('bankFeed.livePrepaidWarning')}</Text>
      ) : null}
      {settling ? <Text style={styles.hint}>{settling}</Text> : null}
    </View>
  );
}

/** Shown when all counts are 0. */
function quietText({ transactions, autoSettle }: LiveFeed): string {
  // All counts can be 0 though there are lines, as `useBankFeedLive` leaves out of them, for
  // example, questions from before the bank was linked.
  if (transactions.length > 0) return t('bankFeed.summaryAllClear');
  return t(autoSettle ? 'bankFeed.liveAutoEmpty' : 'bankFeed.liveEmpty');
}

/**
 * The order matters: without `canSettle` the test mode text wins, even if `autoSettle` is on. An
 * empty feed with both on gives null, as `quietText` has already covered it.
 */
function settlingText({ transactions, autoSettle, canSettle }: LiveFeed): string | null {
  if (!canSettle) return t('bankFeed.liveTestMode');
  if (!autoSettle) return t('bankFeed.liveSuggestOnly');
  return transactions.length > 0 ? t('bankFeed.liveAutoOn') : null;
}

const makeStyles = (colors: ThemePalette) => {
  const { label, body, hint } = textStyles(colors);
  return StyleSheet.create({
    card: cardStyle(colors),
    title: label,
    text: body,
    warning: { ...hint, color: colors.warningText },
    hint,
  });
};

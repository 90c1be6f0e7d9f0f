import { StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import type { LiveFeed } from '../../../../supabase/functions/_shared/bank/types';

interface Props {
  feed: LiveFeed;
  counts: { matched: number; needsYes: number; waiting: number };
}

/** How the bank feed stands, and what it does by itself. */
export function FeedSummary({ feed, counts }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { success, warningDark, textMuted } = useTheme();
  const { matched, needsYes, waiting } = counts;
  const settling = settlingText(feed);
  return (
    <View style={styles.card}>
      <Text role="heading" style={styles.title}>
        {t('bankFeed.liveSummaryTitle')}
      </Text>
      {matched + needsYes + waiting === 0 ? <Text style={styles.text}>{quietText(feed)}</Text> : null}
      {matched > 0 ? (
        <Count icon="checkmark-circle" color={success} text={tPlural('bankFeed.summaryMatched', matched)} />
      ) : null}
      {needsYes > 0 ? (
        <Count icon="hand-left" color={warningDark} text={tPlural('bankFeed.summaryNeedsYes', needsYes)} />
      ) : null}
      {waiting > 0 ? (
        <Count icon="time" color={textMuted} text={tPlural('bankFeed.summaryWaiting', waiting)} />
      ) : null}
      {feed.warning === 'prepaid' ? (
        <Text style={styles.warning}>{t('bankFeed.livePrepaidWarning')}</Text>
      ) : null}
      {settling ? <Text style={styles.hint}>{settling}</Text> : null}
    </View>
  );
}

function Count({ icon, color, text }: { icon: IconName; color: string; text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.count}>
      <Icon name={icon} size={20} color={color} />
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

/** For a feed in which nothing is matched, asks or waits. */
function quietText({ transactions, autoSettle }: LiveFeed): string {
  if (transactions.length > 0) return t('bankFeed.summaryAllClear');
  return t(autoSettle ? 'bankFeed.liveAutoEmpty' : 'bankFeed.liveEmpty');
}

function settlingText({ transactions, autoSettle, canSettle }: LiveFeed): string | null {
  if (!canSettle) return t('bankFeed.liveTestMode');
  if (!autoSettle) return t('bankFeed.liveSuggestOnly');
  return transactions.length > 0 ? t('bankFeed.liveAutoOn') : null;
}

const makeStyles = (colors: ThemePalette) => {
  const { label, body, hint } = textStyles(colors);
  return StyleSheet.create({
    card: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    title: label,
    count: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    text: { ...body, flexShrink: 1 },
    warning: { ...hint, color: colors.warningText },
    hint,
  });
};

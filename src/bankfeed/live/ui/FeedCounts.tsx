/*
 * Draws a row with an icon and a pluralised text for each count above 0. If all three are 0
 * nothing appears, so the parent must have its own text for that case.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { tPlural } from '@/i18n/messages';

export interface FeedTotals {
  matched: number;
  needsYes: number;
  waiting: number;
}

/**
 * Returns a fragment, so the rows are laid out by the parent's container, which also decides the
 * space between them.
 */
export function FeedCounts({ matched, needsYes, waiting }: FeedTotals) {
  const { success, warningDark, textMuted } = useTheme();
  return (
    <>
      {matched > 0 ? (
        <Count icon="checkmark-circle" color={success} text={tPlural('bankFeed.summaryMatched', matched)} />
      ) : null}
      {needsYes > 0 ? (
        <Count icon="hand-left" color={warningDark} text={tPlural('bankFeed.summaryNeedsYes', needsYes)} />
      ) : null}
      {waiting > 0 ? (
        <Count icon="time" color={textMuted} text={tPlural('bankFeed.summaryWaiting', waiting)} />
      ) : null}
    </>
  );
}

function Count({ icon, color, text }: { icon: IconName; color: string; text: string }) {
  const texts = useTextStyles();
  return (
    <View style={styles.count}>
      <Icon name={icon} size={20} color={color} />
      <Text style={[texts.body, styles.text]}>{text}</Text>
    </View>
  );
}

/**
 * React Native doesn't shrink flex children by default; `flexShrink` lets a long text wrap beside
 * its icon.
 */
const styles = StyleSheet.create({
  count: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  text: { flexShrink: 1 },
});

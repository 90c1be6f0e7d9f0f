import { StyleSheet, Text } from 'react-native';
import { boldText, Radius, Spacing, useTheme } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';
import { t, type TextKey } from '@/i18n/messages';

export const BADGES = {
  paid: { textKey: 'term.paid', tone: 'success' },
  pending: { textKey: 'phase7.receiptRefundPending', tone: 'warning' },
  refunded: { textKey: 'phase7.receiptRefunded', tone: 'danger' },
  disputed: { textKey: 'phase7.receiptDisputed', tone: 'danger' },
  changed: { textKey: 'phaseB1.receiptStatusChanged', tone: 'danger' },
} as const satisfies Record<string, { textKey: TextKey; tone: Tone }>;

export type Badge = keyof typeof BADGES;

export function PaymentBadge({ badge }: { badge: Badge }) {
  const { textKey, tone } = BADGES[badge];
  return <Text style={[styles.badge, toneColors(useTheme(), tone)]}>{t(textKey)}</Text>;
}

const styles = StyleSheet.create({
  badge: {
    ...boldText(14),
    alignSelf: 'flex-start',
    paddingHorizontal: Spacing.sm,
    paddingVertical: Spacing.xs,
    borderRadius: Radius.sm,
    overflow: 'hidden',
  },
});

import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { contrastOf } from '@/app/ui/luminance';
import { boldText, Colors, Radius, Shadows, Spacing, useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

// Shared by the cards of jobs, invoices, quotes and seasons.

/** Puts its first child on the left, and the last on the right. */
export const WorkCardHeader = ({
  children,
  style,
}: {
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
}) => <View style={[workCardStyles.header, style]}>{children}</View>;

export const WorkCardStatusBadge = ({ label, color }: { label: string; color: string }) => (
  <View style={[workCardStyles.badge, { backgroundColor: color }]}>
    <Text style={[workCardStyles.badgeText, { color: workCardForeground(color) }]}>{label}</Text>
  </View>
);

/** Black or white, whichever reads better on a colour such as "#16A34A". */
export function workCardForeground(color: string): string {
  const [, digits] = /^#?([\da-f]{6})$/i.exec(color) ?? [];
  if (!digits) return Colors.black;
  const { white, black } = Colors;
  return contrastOf(white, `#${digits}`) > contrastOf(black, `#${digits}`) ? white : black;
}

/** Marks a client whose saved card or bank account can be charged. */
export function AutopayMark() {
  useLanguage();
  return (
    <View role="img" aria-label={t('jobCard.autopayActive')} style={markStyles.autopay}>
      <Icon name="checkmark-circle" size={18} color={useTheme().stripe} />
    </View>
  );
}

/** Half sun, half snowflake: work of a season. */
export function SeasonalMark() {
  useLanguage();
  const { primary } = useTheme();
  return (
    <View role="img" aria-label={t('jobCard.seasonal')} style={markStyles.mark}>
      <View style={markStyles.half}>
        <Icon name="sunny" size={18} color={primary} />
      </View>
      <View style={markStyles.half}>
        <View style={markStyles.rightHalf}>
          <Icon name="snow" size={18} color={primary} />
        </View>
      </View>
    </View>
  );
}

const markStyles = StyleSheet.create({
  autopay: { marginLeft: 4 },
  mark: { flexDirection: 'row', width: 18, height: 18, marginLeft: 4 },
  half: { width: 9, height: 18, overflow: 'hidden' },
  rightHalf: { width: 18, marginLeft: -9 },
});

export const workCardStyles = StyleSheet.create({
  surface: {
    ...Shadows.card,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Colors.border,
    borderRadius: Radius.lg,
    backgroundColor: Colors.white,
  },
  header: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    justifyContent: 'space-between',
    gap: Spacing.sm,
  },
  identity: { flex: 1, minWidth: 0 },
  trailing: { flexShrink: 0, alignItems: 'flex-end' },
  title: { ...boldText(18), color: Colors.textPrimary },
  /** The client's name where it is a button. */
  clientChip: {
    minHeight: 48,
    flexShrink: 1,
    justifyContent: 'center',
    paddingHorizontal: 12,
    paddingVertical: Spacing.sm,
    borderRadius: Radius.sm,
    backgroundColor: Colors.bgSecondary,
  },
  service: { ...boldText(14), color: Colors.textSecondary },
  amount: { ...boldText(16), textAlign: 'right', color: Colors.textPrimary },
  badge: {
    maxWidth: '100%',
    alignSelf: 'flex-end',
    paddingHorizontal: Spacing.sm,
    paddingVertical: 3,
    borderRadius: 10,
  },
  badgeText: { ...boldText(12), textAlign: 'center' },
  address: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm,
    paddingHorizontal: 12,
    paddingVertical: Spacing.sm,
    borderRadius: Radius.sm,
    backgroundColor: Colors.bgCanvas,
  },
  addressText: { flex: 1, ...boldText(13), color: Colors.textPrimary },
  primaryButton: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.sm,
    paddingHorizontal: Spacing.md,
    borderRadius: Radius.md,
  },
});

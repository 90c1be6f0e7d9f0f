import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

/** Offers to invoice the finished jobs as one batch. */
export function BulkSendStrip({ count, onPress }: { count: number; onPress: () => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable role="button" onPress={onPress} style={styles.strip}>
      <Icon name="layers-outline" size={18} color={styles.link.color} />
      <Text style={styles.question}>{t('invoices.bulkSendStrip')}</Text>
      <Text style={styles.link}>{t('invoices.bulkSendReview', { count })}</Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    strip: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: 12,
      borderRadius: Radius.md,
      backgroundColor: colors.infoBg,
    },
    question: { ...textStyles(colors).hint, flex: 1, color: colors.textPrimary },
    link: { ...boldText(15), color: colors.primaryDark },
  });

import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { t, tPlural } from '@/i18n/messages';
import type { ReviewedDay } from '../../day/useReviewedDay';

/** What was done on the day, and how much of it is billed. */
export function Summary({ views }: Pick<ReviewedDay, 'views'>) {
  const { completed, completedTotal, invoicedCount, pendingCount } = views;
  const styles = useThemedStyles(makeStyles);
  const { seeFinances } = useOfficePermissions();
  return (
    <View style={styles.card}>
      <Text style={styles.label}>{t('dayClosure.completedLabel')}</Text>
      <View style={styles.figures}>
        <Text style={styles.figure}>{tPlural('dayClosure.completedJobs', completed.length)}</Text>
        {seeFinances ? <Text style={styles.figure}>{wholeAmount(completedTotal)}</Text> : null}
      </View>
      {completed.length ? (
        <View style={styles.badges}>
          {invoicedCount ? (
            <Text style={[styles.badge, styles.invoiced]}>
              {t('dayClosure.invoicedCount', { count: invoicedCount })}
            </Text>
          ) : null}
          {pendingCount ? (
            <Text style={[styles.badge, styles.pending]}>
              {t('dayClosure.pendingCount', { count: pendingCount })}
            </Text>
          ) : null}
        </View>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgTertiary,
    },
    label: textStyles(colors).hint,
    figures: { flexDirection: 'row', justifyContent: 'space-between' },
    figure: { ...boldText(26), color: colors.textPrimary },
    badges: { flexDirection: 'row', gap: Spacing.sm },
    badge: {
      ...boldText(14),
      overflow: 'hidden',
      paddingHorizontal: Spacing.sm,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.sm,
    },
    invoiced: toneColors(colors, 'success'),
    pending: { color: colors.warningText, backgroundColor: colors.warningBg },
  });

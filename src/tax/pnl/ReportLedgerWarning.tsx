import { StyleSheet, Text, View } from 'react-native';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { reportLedgerWarning } from './ledgerWarning';

/** Shown if a report is `ledgerUnavailable`: refunds may be missing. */
export function ReportLedgerWarning({ periodHasRefunds = false }: { periodHasRefunds?: boolean }) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="alert" style={styles.box}>
      <Text style={styles.text}>{reportLedgerWarning(periodHasRefunds)}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: {
      padding: Spacing.sm + Spacing.xs,
      borderWidth: 1,
      borderColor: colors.warning,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    text: { ...boldText(14), color: colors.textPrimary },
  });

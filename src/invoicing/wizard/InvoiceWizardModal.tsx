import { StyleSheet, Text, View } from 'react-native';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountText } from '@/core/money';
import { t } from '@/i18n/messages';
import type { InvoiceWizardProps } from './modal/types';

/** Invoices can't be written yet: it shows what would be billed, says so, and only closes. */
export function InvoiceWizardModal({ visible, job, isQuote, onClose }: InvoiceWizardProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Sheet closeButton title={t(isQuote ? 'term.quote' : 'term.invoice')} visible={visible} onClose={onClose}>
      <Text style={styles.strong}>{job?.clients?.name}</Text>
      <View style={styles.line}>
        <Text style={styles.text}>{job?.service_type}</Text>
        <Text style={styles.strong}>{amountText(job?.price)}</Text>
      </View>
      <Text style={[styles.text, styles.note]}>{t('invoiceWizard.cantSendYet')}</Text>
    </Sheet>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: { flexDirection: 'row', justifyContent: 'space-between', gap: Spacing.md },
    strong: { ...boldText(18), color: colors.textPrimary },
    text: { flexShrink: 1, fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    note: { paddingVertical: Spacing.lg, color: colors.textSecondary },
  });

import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  /** Both texts include the currency. */
  total: string;
  limit: string;
  onCharge: () => void;
  onSendInstead: () => void;
  onCancel: () => void;
}

/** Asks before a charge above the usual AutoPay limit. */
export function HighValueWarning({ total, limit, onCharge, onSendInstead, onCancel }: Props) {
  const { warningDark } = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.step}>
      <View role="alert" style={styles.warning}>
        <Icon name="warning" size={56} color={warningDark} />
        <Text style={styles.title}>{t('invoiceWizard.deliveryHighValueTitle')}</Text>
        <Text style={styles.text}>{t('invoiceWizard.deliveryHighValueAmount', { total, limit })}</Text>
      </View>
      <Button label={t('invoiceWizard.deliveryChargeAnyway')} onPress={onCharge} />
      <Button variant="quiet" label={t('invoiceWizard.deliverySendInvoiceInstead')} onPress={onSendInstead} />
      <LinkButton label={t('common.cancel')} onPress={onCancel} style={styles.cancel} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: {
      flex: 1,
      justifyContent: 'center',
      gap: Spacing.sm,
      padding: Spacing.lg,
      backgroundColor: colors.bgCard,
    },
    warning: { alignItems: 'center', gap: Spacing.sm, marginBottom: Spacing.lg },
    title: { ...boldText(22), textAlign: 'center', color: colors.textPrimary },
    text: { fontSize: 16, lineHeight: 22, textAlign: 'center', color: colors.textSecondary },
    cancel: { justifyContent: 'center' },
  });

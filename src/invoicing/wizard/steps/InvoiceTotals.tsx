/*
 * Draws the panel with the amount the client pays, then the tax and fee lines, any referral
 * credit, the chip for passing on the fee and the surcharge note. The props are the pricing itself
 * plus the toggle, and the helpers from `./pricing` decide from that one object which lines
 * appear. No state is kept here: the chip calls `onTogglePassFees`, and new figures have to come
 * back through the props.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Chip } from '@/app/ui/Chip';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { AuSurchargeNote } from '@/clients/form/AuSurchargeNote';
import { amountText, amountWithCents } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { canPassFee, feeLine, hasFee, type Pricing, taxLines } from './pricing';

interface Props extends Pricing {
  onTogglePassFees: () => void;
  /**
   * False hides the chip even where `canPassFee` would allow it.
   */
  showPassFeeControl?: boolean;
}

/** What the client will pay, the tax in it, and the fee. */
export function InvoiceTotals({ onTogglePassFees, showPassFeeControl = true, ...pricing }: Props) {
  const { financials, currencySymbol, referralCredits } = pricing;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  // The label and amount are used twice, as visible texts and joined in the group's `aria-label`,
  // so a screen reader speaks them as one phrase.
  const label = t('invoiceWizard.clientPays');
  const amount = amountWithCents(financials.clientPays, currencySymbol);
  // Governs the fee line, the referral credit and the surcharge note. The credit also needs an
  // amount above zero, and the surcharge note is left out when `cardsOff` is set. The chip depends
  // on `canPassFee` instead.
  const showsFee = hasFee(pricing);

  return (
    <View style={styles.panel}>
      <View accessible role="group" aria-label={`${label} ${amount}`} style={styles.total}>
        <Text style={styles.label}>{label}</Text>
        <Text style={styles.amount}>{amount}</Text>
      </View>
      {[...taxLines(pricing), ...(showsFee ? [feeLine(pricing)] : [])].map((line) => (
        <Text key={line} style={styles.detail}>
          {line}
        </Text>
      ))}
      {showsFee && referralCredits && referralCredits > 0 ? (
        <Text style={styles.credit}>
          {t('invoiceWizard.referralCreditApplied', { amount: amountText(referralCredits, currencySymbol) })}
        </Text>
      ) : null}
      {showPassFeeControl && canPassFee(pricing) ? (
        <Chip
          label={t(financials.passFees ? 'invoiceWizard.absorbFeePill' : 'invoiceWizard.passFeePill')}
          selected={financials.passFees}
          onPress={onTogglePassFees}
        />
      ) : null}
      {showsFee && !pricing.cardsOff ? <AuSurchargeNote country={pricing.country} /> : null}
    </View>
  );
}

/**
 * The `total` row may wrap, so a long amount moves below its label instead of being squeezed.
 * `credit` needs `overflow: 'hidden'` because iOS doesn't otherwise clip a text's background to
 * its rounded corners.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: { gap: Spacing.xs, padding: 12, borderRadius: Radius.md, backgroundColor: colors.bgTertiary },
    total: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'baseline',
      justifyContent: 'space-between',
      columnGap: Spacing.md,
    },
    label: textStyles(colors).title,
    amount: { ...boldText(30), color: colors.textPrimary },
    detail: textStyles(colors).hint,
    credit: {
      ...textStyles(colors).hint,
      padding: Spacing.sm,
      borderRadius: Radius.sm,
      overflow: 'hidden',
      color: colors.successText,
      backgroundColor: colors.successBg,
    },
  });

import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { canPassFee, type Pricing } from '../pricing';
import { canBeTaxFree } from './rowTexts';
import type { ReviewMoney } from './types';

/** The choices that change this document's total. */
export function TaxAndFee(money: Pricing & ReviewMoney) {
  const { taxLabel: tax, gstFree } = money;
  const styles = useThemedStyles(makeStyles);
  return (
    <>
      {canPassFee(money) ? (
        <SwitchRow
          title={t('invoiceWizard.passFeePill')}
          value={money.financials.passFees}
          onChange={() => money.onTogglePassFees()}
        />
      ) : null}
      {money.isGstRegistered ? (
        <SwitchRow
          title={t('invoiceWizard.pricesIncludeTax', { tax })}
          value={money.isTaxInclusive}
          onChange={money.setIsTaxInclusive}
        />
      ) : null}
      {canBeTaxFree(money) ? (
        <View style={[styles.taxFree, gstFree && styles.taxFreeOn]}>
          <View style={styles.texts}>
            <Text style={[styles.title, gstFree && styles.titleOn]}>
              {t(gstFree ? 'invoiceWizard.taxFreeLabelOn' : 'invoiceWizard.taxFreeLabel', { tax })}
            </Text>
            <Text style={styles.hint}>{t('invoiceWizard.taxFreeHint')}</Text>
          </View>
          <LinkButton
            label={gstFree ? t('dayClosure.remove') : t('invoiceWizard.markTaxFree', { tax })}
            onPress={() => money.onToggleGstFree()}
          />
        </View>
      ) : null}
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    taxFree: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'space-between',
      columnGap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    taxFreeOn: { backgroundColor: colors.successBg },
    texts: { gap: 2, paddingVertical: Spacing.sm },
    title: textStyles(colors).label,
    titleOn: { color: colors.successText },
    hint: textStyles(colors).hint,
  });

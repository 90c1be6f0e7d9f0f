import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spacing } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { type FormProps, Labelled, ProfileField } from '../ui/fields';
import { BankDetails } from './BankDetails';
import { GstReporting } from './GstReporting';
import { TaxRegistration } from './TaxRegistration';

interface Props extends FormProps {
  part: 'goal' | 'banktax';
  /** For a country in which the "Tax details" panel replaces the tax fields. */
  hideTaxFields?: boolean;
}

/** What the owner wants to earn in a day; or the business's taxes and bank account. */
export const FinancialsSection = memo(function FinancialsSection({ part, hideTaxFields, ...form }: Props) {
  useLanguage();
  const { country, is_gst_registered } = form.profile;
  if (part === 'goal') {
    const label = t('settings.revenueGoalLabel', { symbol: getCurrencySymbol(country) });
    return (
      <Labelled label={label}>
        <ProfileField {...form} name="daily_goal" label={label} placeholder="" inputMode="numeric" />
      </Labelled>
    );
  }
  return (
    <View style={styles.section}>
      {hideTaxFields ? null : <TaxRegistration {...form} />}
      {country === 'AU' && is_gst_registered ? <GstReporting {...form} /> : null}
      <BankDetails {...form} />
    </View>
  );
});

const styles = StyleSheet.create({ section: { gap: Spacing.md } });

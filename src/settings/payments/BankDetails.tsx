import { StyleSheet, View } from 'react-native';
import { Notice } from '@/app/ui/Notice';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import {
  isBankAccountComplete,
  takesTransfers,
} from '../../../supabase/functions/_shared/invoices/capability';
import { type FormProps, Labelled, ProfileField } from '../ui/fields';

/** The account to which clients transfer money, and whether invoices name it. */
export function BankDetails(form: FormProps) {
  const { profile, setProfile } = form;
  const { country } = profile;
  const isComplete = isBankAccountComplete(profile);
  // While the account is incomplete, invoices show the PayID whatever `show_bank_on_invoices` says.
  const isShown = takesTransfers(profile);
  const accountForm: FormProps = {
    profile,
    setProfile(change) {
      // Once the account is complete, invoices show the PayID only if `show_bank_on_invoices` is true.
      if (isShown) setProfile((old) => ({ ...old, show_bank_on_invoices: true }));
      setProfile(change);
    },
  };
  const isUs = normalizeBusinessCountry(country) === 'US';
  return (
    <>
      <Labelled label={t('settings.bankDetails')}>
        <ProfileField {...form} keepsLabel name="bank_name" label={t('onboarding.bankName')} />
        <View style={styles.row}>
          <View style={styles.third}>
            <ProfileField
              {...accountForm}
              keepsLabel
              name="bank_bsb"
              label={routingLabelFor(country)}
              inputMode="numeric"
            />
          </View>
          <View style={styles.twoThirds}>
            <ProfileField
              {...accountForm}
              keepsLabel
              name="bank_account"
              label={t('onboarding.accountNumber')}
              inputMode="numeric"
            />
          </View>
        </View>
      </Labelled>
      <SwitchRow
        title={t('settings.showOnInvoices')}
        hint={isComplete || isShown ? undefined : t('settings.showOnInvoicesHint')}
        value={isShown}
        disabled={!isComplete}
        onChange={(show_bank_on_invoices) => setProfile((old) => ({ ...old, show_bank_on_invoices }))}
      />
      {isShown ? (
        <Notice
          tone="warning"
          text={t(isUs ? 'howToPay.bankReconcileUs' : 'settings.bankTransferReconcileWarning')}
        />
      ) : null}
      {country === 'AU' ? (
        <Labelled label={t('settings.payIdPayToLabel')}>
          <ProfileField
            {...form}
            name="pay_id"
            label={t('settings.payIdPayToLabel')}
            placeholder={t('onboarding.payIdPlaceholder')}
            autoCapitalize="none"
          />
        </Labelled>
      ) : null}
    </>
  );
}

function routingLabelFor(country: string): string {
  if (country === 'AU') return t('settings.bankFieldBsb');
  return t(country === 'GB' ? 'onboarding.sortCode' : 'onboarding.routingBranch');
}

const styles = StyleSheet.create({
  // Side by side, unless the phone is so narrow that it would cut the numbers off.
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm },
  third: { flexGrow: 1, flexBasis: 152 }, // room for "Routing / Branch"
  twoThirds: { flexGrow: 2, flexBasis: 136 },
});

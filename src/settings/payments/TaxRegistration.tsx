/*
 * Edits the tax registration, its number and the tax rate in the shared settings form. The number
 * can be edited whether or not the business is registered, but the rate appears only once it is,
 * and the provincial tax only if the country is also `CA`. The typed rate is run through the save
 * module's own patch function, so the error follows what saving would make of the text.
 */
import { InlineError } from '@/app/ui/InlineError';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { t } from '@/i18n/messages';
import { getTaxConfig, taxName } from '@/i18n/tax';
import { dirtyTaxProfilePatch } from '../screen/save';
import { type FormProps, Labelled, ProfileField } from '../ui/fields';
import { ProvincialTax } from './ProvincialTax';

/** Whether the business charges tax, at which rate and under which number. */
export function TaxRegistration(form: FormProps) {
  const { profile, setProfile } = form;
  const { taxRegistrationLabel, taxRate } = getTaxConfig(profile.country);
  const tax = taxName(profile.country);
  // Turns the configured fraction into a whole percentage, as 0.1 into `10`. Rounding also drops
  // floating-point residue: 0.07 * 100 is slightly more than 7. A missing or zero rate gives an
  // empty text, and then no default is shown beside the label.
  const usualRate = taxRate ? String(Math.round(taxRate * 100)) : '';
  const rateLabel = t('onboarding.taxRate', { tax });
  const { custom_tax_rate: savedRate } = dirtyTaxProfilePatch(profile, ['custom_tax_rate']);
  // A null counts as lost input only if something other than spaces was typed, so a blank field
  // shows no error.
  const isRateLost = savedRate === null && !!profile.custom_tax_rate.trim();
  return (
    <>
      <SwitchRow
        title={t('settings.taxRegisteredQuestion', { tax })}
        value={profile.is_gst_registered}
        onChange={(is_gst_registered) => setProfile((old) => ({ ...old, is_gst_registered }))}
      />
      <Labelled label={taxRegistrationLabel}>
        <ProfileField
          {...form}
          name="business_abn"
          label={taxRegistrationLabel}
          placeholder={t('onboarding.taxIdPlaceholder', { label: taxRegistrationLabel })}
          autoCapitalize="characters"
        />
      </Labelled>
      {profile.is_gst_registered ? (
        <Labelled label={rateLabel} aside={usualRate && t('onboarding.defaultRate', { rate: usualRate })}>
          <ProfileField
            {...form}
            name="custom_tax_rate"
            label={rateLabel}
            placeholder={usualRate}
            inputMode="decimal"
          />
          <InlineError
            message={
              isRateLost
                ? t('settings.invalidTaxRateHint', { suffix: usualRate && ` (${usualRate}%)` })
                : null
            }
          />
        </Labelled>
      ) : null}
      {profile.is_gst_registered && profile.country === 'CA' ? <ProvincialTax {...form} /> : null}
    </>
  );
}

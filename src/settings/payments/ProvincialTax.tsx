/*
 * Lets the owner pick a second tax and then adjust its rate. A tap on a pill writes the label and
 * its usual rate together, so `QST` fills in 9.975 and replaces a rate typed earlier. The choice
 * for none has no entry in `RATES`, which empties the rate and hides its field.
 */
import { t } from '@/i18n/messages';
import { type FormProps, Labelled, ProfileField } from '../ui/fields';
import { RadioPills } from './RadioPills';

/** The taxes of Canada's provinces, with their usual rates. */
const RATES: Record<string, string> = { PST: '7', QST: '9.975', RST: '7' };

export function ProvincialTax(form: FormProps) {
  const { profile, setProfile } = form;
  const label = t('settings.provincialTax');
  // Follows the chosen tax, so the rate field is renamed as soon as another pill is tapped.
  const rateLabel = t('onboarding.taxRate', { tax: profile.secondary_tax_label });
  return (
    <>
      <Labelled label={label}>
        <RadioPills
          label={label}
          choices={[['', t('common.none')], ...Object.keys(RATES).map((tax) => [tax, tax] as const)]}
          chosen={profile.secondary_tax_label}
          onChoose={(tax) =>
            setProfile((old) => ({
              ...old,
              secondary_tax_label: tax,
              secondary_tax_rate: RATES[tax] ?? '',
            }))
          }
        />
      </Labelled>
      {profile.secondary_tax_label ? (
        <Labelled label={rateLabel}>
          <ProfileField
            {...form}
            name="secondary_tax_rate"
            label={rateLabel}
            placeholder="7"
            inputMode="decimal"
          />
        </Labelled>
      ) : null}
    </>
  );
}

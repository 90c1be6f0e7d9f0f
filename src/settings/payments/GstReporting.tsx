/*
 * Renders two groups of radio pills, the GST accounting basis and the BAS cycle, which read from
 * and write to the settings form. Neither keeps state of its own: a tap passes an updater to
 * `setProfile`, and the pill shown as chosen comes from the profile that the parent hands back.
 * The stored values, such as `cash`, stay fixed while their labels are translated.
 */
import { Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { getTaxConfig } from '@/i18n/tax';
import { type FormProps, Labelled } from '../ui/fields';
import { RadioPills } from './RadioPills';

/** How an Australian business counts its GST, and how often it reports it. */
export function GstReporting({ profile, setProfile }: FormProps) {
  const texts = useTextStyles();
  // The tax name comes from the `AU` configuration and not from `profile.country`, so the caller
  // decides for which businesses this is shown.
  const basisLabel = t('settings.gstBasisLabel', { tax: getTaxConfig('AU').taxLabel });
  const cycleLabel = t('settings.basCycleLabel');
  return (
    <>
      <Labelled label={basisLabel}>
        <RadioPills
          label={basisLabel}
          testID="gst-basis"
          choices={[
            ['cash', t('bas.basisCash')],
            ['accrual', t('bas.basisAccrual')],
          ]}
          chosen={profile.gst_accounting_basis}
          onChoose={(gst_accounting_basis) => setProfile((old) => ({ ...old, gst_accounting_basis }))}
        />
        <Text style={texts.hint}>{t('settings.gstBasisHint')}</Text>
      </Labelled>
      <Labelled label={cycleLabel}>
        <RadioPills
          label={cycleLabel}
          testID="bas-cycle"
          choices={[
            ['quarterly', t('settings.cycleQuarterly')],
            ['monthly', t('settings.cycleMonthly')],
            ['annual', t('settings.cycleAnnual')],
          ]}
          chosen={profile.bas_cycle}
          onChoose={(bas_cycle) => setProfile((old) => ({ ...old, bas_cycle }))}
        />
      </Labelled>
    </>
  );
}

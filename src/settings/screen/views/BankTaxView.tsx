/*
 * Offers a row that opens the tax details, above the bank and tax fields of the profile. Edits in
 * those fields go to the settings store, while the panel is run by its own hook.
 */
import { t } from '@/i18n/messages';
import { useTaxDetailsSheet } from '../../payments/useTaxDetailsSheet';
import { FinancialsSection } from '../../sections';
import { SettingRow } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { useSettingsStore } from '../useSettingsStore';

/** In these countries the "Tax details" panel replaces the tax fields. */
const COUNTRIES_WITH_TAX_DETAILS = ['AU', 'US', 'GB'];

export function BankTaxView() {
  // The country is read from the form, so changing it shows or hides the tax fields at once:
  // hidden for AU, shown for CA.
  const { store, settings } = useSettingsStore();
  // The hook only returns `sheet`; it has to be rendered below for the panel to appear.
  const { openTaxDetails, isBusy, sheet } = useTaxDetailsSheet();
  return (
    <>
      <SettingsGroup>
        <SettingRow
          icon="receipt-outline"
          title={t('phase9.taxDetails')}
          busy={isBusy}
          onPress={() => void openTaxDetails()}
        />
      </SettingsGroup>
      <SettingsGroup padded>
        <FinancialsSection
          part="banktax"
          profile={settings.profile}
          setProfile={store.editProfile}
          hideTaxFields={COUNTRIES_WITH_TAX_DETAILS.includes(settings.profile.country)}
        />
      </SettingsGroup>
      {sheet}
    </>
  );
}

import { SwitchMark } from '@/app/ui/SwitchRow';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { askForModelConsent, fetchModelTerms, saveModelConsent } from '@/core/modelConsent';
import { t } from '@/i18n/messages';
import type { ModelTerms } from '../../../supabase/functions/model-consent/wire';
import { SettingRow } from '@/app/ui/SettingRow';

/** Whether the member's data may go to another company's AI model. Before they turn it on, they read which data. */
export function ModelConsentRow() {
  const { latest: terms, failure, reload } = useLoad(fetchModelTerms, []);
  const [isSaving, whileSaving] = useBusy();
  const isUsed = !!terms?.uses.length;
  const retry = terms || !failure ? undefined : () => void reload();

  async function turn({ company, agreed }: ModelTerms): Promise<void> {
    if (!agreed && !(await askForModelConsent(company))) return;
    try {
      await saveModelConsent(company, !agreed);
    } catch (error) {
      toastError(humanizeDbError(error));
    }
    await reload();
  }

  return (
    <SettingRow
      icon="sparkles-outline"
      title={t('modelConsent.row')}
      value={terms ? valueOf(terms) : failure}
      busy={isSaving}
      right={isUsed ? <SwitchMark isOn={!!terms.agreed} /> : null}
      onPress={isUsed ? () => void whileSaving(() => turn(terms)) : retry}
    />
  );
}

function valueOf({ uses, company, agreed }: ModelTerms): string {
  if (!uses.length) return t('modelConsent.isUnused');
  return t(agreed ? 'modelConsent.isAllowed' : 'modelConsent.isDeclined', { company });
}

import { useBusy } from '@/app/ui/useOneAtATime';
import { chooseDialog, toastError, toastSuccess } from '@/core/dialogs';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import {
  ACCOUNT_DEFAULTS,
  type AccountDefault,
} from '../../../supabase/functions/_shared/invoices/sendChannels';
import { SettingRow } from '@/app/ui/SettingRow';
import { accountDefaultLabel } from './accountDefaultLabel';

const MODES = [null, ...ACCOUNT_DEFAULTS];

interface Props {
  /** Null lets the app decide. */
  value: AccountDefault | null;
  /** Returns why it failed, in words, or null. */
  onSave: (mode: AccountDefault | null) => Promise<string | null>;
}

export function InvoiceDeliveryRow({ value, onSave }: Props) {
  useLanguage();
  const [isSaving, whileSaving] = useBusy();

  async function choose(): Promise<void> {
    const place = await chooseDialog({
      title: t('client.sendInvoicesBy'),
      message: t('settings.invoiceDeliveryHint'),
      items: MODES.map((mode) => ({ label: accountDefaultLabel(mode) })),
    });
    const mode = place === null ? value : MODES[place]!;
    if (mode === value) return;
    await whileSaving(async () => {
      const failure = await onSave(mode);
      if (failure) toastError(failure);
      else toastSuccess(t('settings.invoiceDeliverySaved'));
    });
  }

  return (
    <SettingRow
      title={t('client.sendInvoicesBy')}
      value={accountDefaultLabel(value)}
      busy={isSaving}
      testID="settings-invoice-delivery"
      onPress={() => void choose()}
    />
  );
}

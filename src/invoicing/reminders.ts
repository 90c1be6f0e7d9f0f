import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';

export async function turnOffBusinessInvoiceReminders(businessId: string): Promise<void> {
  const profile = await dataOf(
    getClient()
      .from('profiles')
      .update({ reminder_enabled: false })
      .eq('id', businessId)
      .select('reminder_enabled')
      .single(),
    10_000,
  );
  if (profile.reminder_enabled !== false) throw new Error(t('invoiceWizard.reminderOffFailed'));
}

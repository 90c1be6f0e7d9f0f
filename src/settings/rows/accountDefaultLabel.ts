import { t } from '@/i18n/messages';
import type { AccountDefault } from '../../../supabase/functions/_shared/invoices/sendChannels';

/** How invoices reach clients without a setting of their own. */
export function accountDefaultLabel(mode: AccountDefault | null | undefined): string {
  if (mode === 'both') return t('client.invoiceDeliveryBoth');
  if (mode === 'email') return t('client.invoiceDeliveryEmail');
  return t(mode === 'sms' ? 'client.invoiceDeliverySms' : 'settings.invoiceDeliveryAuto');
}

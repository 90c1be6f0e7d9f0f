import { billingEmailOf, type TextingBiller } from '../documents/records.ts';
import { bulkChannel } from '../invoices/sendChannels.ts';
import { textableNumber } from '../sms/phone.ts';
import type { BilledClient } from './drafts.ts';

/** The channel for a season's bill if no card is charged. Null if the owner has to share it. */
export const seasonBillChannel = (business: TextingBiller, client: BilledClient) =>
  billingEmailOf(client) ? 'email' : invoiceChannel(business, client);

/** The channel that the app shows for an invoice in a batch. Null if the owner has to share it. */
export function invoiceChannel(business: TextingBiller, client: BilledClient | null, canText = true) {
  const channel = bulkChannel({
    saved: client?.invoice_delivery,
    accountDefault: business.default_invoice_delivery,
    hasEmail: !!billingEmailOf(client),
    hasPhone:
      canText && business.sender?.step === 'approved' && !!textableNumber(business.country, client?.phone),
  });
  return channel === 'share' ? null : channel;
}

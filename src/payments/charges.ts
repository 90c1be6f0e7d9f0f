import { humanizeDbError } from '@/core/dbErrors';
import { t, type TextKey } from '@/i18n/messages';
import { requestCharge } from '@/invoicing/charging/chargeCall';
import { chargeRefusalText } from '@/invoicing/charging/chargeRefusals';

type ChargeStatus = 'succeeded' | 'processing' | 'already_paid';

/** What became of a charge, in words for the user. */
export type ChargeNotice = { title: string; message: string } & (
  | { ok: true; status: ChargeStatus }
  /** `unconfirmed`: the client may have been charged. */
  | { ok: false; unconfirmed?: true }
);

const CHARGED_TEXTS: Record<ChargeStatus, [title: TextKey, message: TextKey]> = {
  succeeded: ['invoices.chargedTitle', 'invoices.chargeSuccess'],
  processing: ['dayClosure.processingTitle', 'invoices.chargeProcessingDetailed'],
  already_paid: ['alerts.alreadyPaid', 'invoices.thisInvoiceAlreadyPaid'],
};

/** Charges an invoice to the client's saved card or bank account. Never throws. */
export async function invokeChargeClient(jobId: string, invoiceId: string): Promise<ChargeNotice> {
  const result = await requestCharge(jobId, invoiceId);
  switch (result.outcome) {
    case 'refused':
      return chargeFailed(chargeRefusalText(result));
    case 'failed':
      return chargeFailed(humanizeDbError(result.failure, t('invoices.couldNotProcessTheCharge')));
    case 'unconfirmed':
      return {
        ok: false,
        unconfirmed: true,
        title: t('client.revertCheckFailedTitle'),
        message: t('invoices.chargeUnconfirmed'),
      };
    case 'succeeded':
    case 'processing':
    case 'already_paid': {
      const [title, message] = CHARGED_TEXTS[result.outcome];
      return { ok: true, status: result.outcome, title: t(title), message: t(message) };
    }
  }
}

const chargeFailed = (message: string): ChargeNotice => ({
  ok: false,
  title: t('invoices.chargeFailedTitle'),
  message,
});

import { t } from '@/i18n/messages';

// The card processor isn't connected yet: nothing is charged, and each answer says so.

/** What became of a charge, in words for the user. */
export type ChargeOutcome = { title: string; message: string } & (
  | { ok: true; status: 'succeeded' | 'processing' | 'already_paid' }
  | { ok: false }
);

/** Charges an invoice to the client's saved card or bank account. It never fails. */
export const invokeChargeClient = async (_jobId: string, _invoiceId: string): Promise<ChargeOutcome> => ({
  ok: false,
  title: t('invoices.chargeFailedTitle'),
  message: t('invoices.chargesNotAvailable'),
});

export type PaymentOutcome =
  | { ok: true; alreadyPaid?: boolean }
  | { ok: false; canceled?: boolean; msg: string };

/** Takes a card in person. It never fails. */
export const takePayment = async (_invoiceId: string): Promise<PaymentOutcome> => ({
  ok: false,
  msg: t('invoices.chargesNotAvailable'),
});

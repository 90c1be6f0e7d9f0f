import type { FeedInvoice, FeedPayment } from '../types';

// The records of the samples, in the shapes of the feed.

type SampleInvoice = Pick<FeedInvoice, 'id' | 'number' | 'clientId' | 'clientName' | 'currency' | 'issuedAt'>;

/** The samples' payments are exact, so an invoice's fields about differences are never read. */
export const sampleInvoice = ({
  cents,
  isPaid = false,
  ...invoice
}: SampleInvoice & { cents: number; isPaid?: boolean }): FeedInvoice => ({
  ...invoice,
  amountMinor: cents,
  faceMinor: cents,
  status: isPaid ? 'paid' : 'sent',
  createdAt: invoice.issuedAt,
  discountable: false,
  taxed: false,
  unitLines: false,
});

type SamplePayment = Pick<FeedPayment, 'id' | 'description' | 'amountMinor' | 'currency' | 'date'>;

/** Unmatched by default. Without a `date`, the payment is pending. */
export const samplePayment = (
  payment: SamplePayment & Partial<Pick<FeedPayment, 'action' | 'reason' | 'invoiceIds'>>,
): FeedPayment => ({
  status: payment.date ? 'posted' : 'pending',
  action: 'review',
  reason: 'none',
  invoiceIds: [],
  differenceKind: null,
  differenceMinor: null,
  ...payment,
});

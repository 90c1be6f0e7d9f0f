import { t } from '@/i18n/messages';
import { type ReceiptStream, refill } from './receiptData';
import { newestFirst, type PaymentReceipt } from './receipts';

const PAGE_SIZE = 50;
const KINDS = ['invoice_paid', 'invoice_legacy', 'job_paid', 'job_legacy'] as const;

export interface PaymentReceiptPage {
  rows: PaymentReceipt[];
  /** The streams after this page: the next page goes on from there. */
  streams: ReceiptStream[];
  /** The keys of the receipts on this page and all earlier ones. */
  seen: ReadonlySet<string>;
  hasMore: boolean;
}

const unread = (): ReceiptStream[] =>
  KINDS.map((kind) => ({ kind, cursor: null, buffer: [], exhausted: false }));

/** Reads until the stream has its next receipt, or has ended. Only then can the streams' newest receipt be found. */
async function withNextReceipt(businessId: string, stream: ReceiptStream): Promise<ReceiptStream> {
  while (stream.buffer.length === 0 && !stream.exhausted) stream = await refill(businessId, stream);
  return stream;
}

/**
 * Merges the streams into the page after `previous`. Doesn't change `previous`, so it can be passed again after a
 * failure.
 */
export async function loadPaymentReceiptPage(
  businessId: string,
  previous?: PaymentReceiptPage,
): Promise<PaymentReceiptPage> {
  let streams = previous?.streams ?? unread();
  const seen = new Set(previous?.seen);
  const rows: PaymentReceipt[] = [];

  while (rows.length < PAGE_SIZE) {
    streams = await Promise.all(streams.map((stream) => withNextReceipt(businessId, stream)));
    const [newest] = streams.flatMap(({ buffer }) => buffer.slice(0, 1)).sort(newestFirst);
    if (!newest) break;
    // A row's time changed between two reads, so the list can't be trusted to be whole.
    if (seen.has(newest.key)) throw new Error(t('phase7.receiptsUnavailable'));
    seen.add(newest.key);
    rows.push(newest);
    streams = streams.map((stream) =>
      stream.buffer[0] === newest ? { ...stream, buffer: stream.buffer.slice(1) } : stream,
    );
  }
  return {
    rows,
    streams,
    seen,
    hasMore: streams.some(({ buffer, exhausted }) => buffer.length > 0 || !exhausted),
  };
}

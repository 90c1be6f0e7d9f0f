import type {
  ClassifyOptions,
  FeedLine,
  FeedVerdict,
  OpenInvoice,
  PaidInvoice,
  PayerAliases,
  RecentPayment,
} from './types.ts';

/** Settled by the owner or by itself, so it needs no verdict. */
export const isSettledByOperator = ({ action, reason }: Pick<FeedLine, 'action' | 'reason'>): boolean =>
  action === 'confirmed' ||
  action === 'auto_confirmed' ||
  (action === 'ignored' && reason === 'not_an_invoice');

/** By the line's id, what is to happen with it. Lines that are settled have none. */
export function classifyFeed(
  _lines: FeedLine[],
  _openInvoices: OpenInvoice[],
  _paidInvoices: PaidInvoice[],
  _payerAliases: PayerAliases,
  _options: ClassifyOptions,
  _recentPayments: RecentPayment[] = [],
): Record<string, FeedVerdict> {
  throw new Error('Not built yet');
}

import { isOneOf } from '@/core/states';
import {
  type LiveFeed,
  type LiveFeedTransaction,
  MATCH_REASONS,
  type MatchReason,
  SETTLED_ACTIONS,
} from '../../../supabase/functions/_shared/bank/types';
import { bankFeedRowCurrency } from '@/app/bankFeedRegion';
import type { FeedAllocation, FeedInvoice, FeedPayment } from '../types';

// Converts the backend's feed to the types that its screens and the samples share.

export const toPayments = (feed: LiveFeed): FeedPayment[] =>
  feed.transactions.map((line) => {
    const isPending = line.status === 'pending';
    return {
      id: line.id,
      description: line.description,
      amountMinor: line.amountCents,
      currency: bankFeedRowCurrency(line.currency),
      date: isPending ? null : line.date,
      status: isPending ? 'pending' : 'posted',
      action: line.action,
      reason: knownReason(line.reason),
      invoiceIds: line.invoiceIds,
      differenceKind: line.differenceKind ?? null,
      differenceMinor: line.differenceCents ?? null,
    };
  });

/** A newer backend may have reasons that this build doesn't know. */
const knownReason = (reason: string): MatchReason =>
  MATCH_REASONS.find((known) => known === reason) ?? 'none';

export const toInvoices = (feed: LiveFeed): FeedInvoice[] =>
  Object.values(feed.invoices).map((invoice) => ({
    id: invoice.id,
    clientId: invoice.clientId ?? '',
    clientName: invoice.clientName,
    number: invoice.number,
    amountMinor: invoice.amountCents,
    faceMinor: invoice.faceCents ?? invoice.amountCents,
    currency: bankFeedRowCurrency(invoice.currency),
    status: invoice.status === 'paid' ? 'paid' : 'sent',
    issuedAt: invoice.issuedDate ?? '',
    createdAt: invoice.createdDate,
    discountable: invoice.discountable === true,
    taxed: invoice.taxed === true,
    unitLines: invoice.unitLines === true,
  }));

export const lineOf = (feed: LiveFeed | undefined, lineId: string): LiveFeedTransaction | undefined =>
  feed?.transactions.find(({ id }) => id === lineId);

export const canUndo = (feed: LiveFeed | undefined, { id }: Pick<FeedPayment, 'id'>): boolean =>
  lineOf(feed, id)?.undoable !== false;

/** Undefined for a line that isn't matched, or that paid several invoices. */
export function toAllocation(feed: LiveFeed, lineId: string): FeedAllocation | undefined {
  const line = lineOf(feed, lineId);
  const [invoiceId, ...others] = line?.invoiceIds ?? [];
  if (!line || !isMatched(line) || !invoiceId || others.length > 0) return undefined;
  return {
    id: line.id,
    paymentId: line.id,
    invoiceId,
    status: 'confirmed',
    createdAt: line.matchedAt ?? '',
    reason: knownReason(line.reason),
    auto: line.action === 'auto_confirmed',
  };
}

type Verdict = Pick<FeedPayment, 'action'>;

/** The owner must say which invoice the line paid, if any. */
export const asksOwner = ({ action }: Verdict): boolean => action === 'best_guess' || action === 'review';

/** The line's invoices are marked paid. */
export const isMatched = ({ action }: Verdict): boolean => isOneOf(SETTLED_ACTIONS, action);

/** Splits the lines that need the owner's answer. `earlier` are those from before the bank was linked. */
export function splitNeedsYou(
  payments: FeedPayment[],
  transactions: LiveFeedTransaction[],
): { needsYou: FeedPayment[]; earlier: FeedPayment[] } {
  const historic = new Set(transactions.filter((line) => line.historic === true).map(({ id }) => id));
  const asking = payments.filter((payment) => asksOwner(payment) && payment.amountMinor > 0);
  return {
    needsYou: asking.filter(({ id }) => !historic.has(id)),
    earlier: asking.filter(({ id }) => historic.has(id)),
  };
}

const UNDO = 'undo:';
const MAX_FOCUS_LENGTH = 100;

/** Which line a notice leads to, and whether to undo its match. */
export function parseFeedFocus(focus?: string | null): { id: string; undo: boolean } | null {
  if (!focus || focus.length > MAX_FOCUS_LENGTH) return null;
  const undo = focus.startsWith(UNDO);
  const id = undo ? focus.slice(UNDO.length) : focus;
  return id ? { id, undo } : null;
}

import { z } from 'zod';
import { isRecord } from '@/core/json';
import { logger } from '@/core/logging/logger';
import { getLanguage } from '@/i18n/messages';
import type { DifferenceKind, LiveFeed } from '../../../supabase/functions/_shared/bank/types';
import { BANK_MS, type BankFeedFailure, type BankFeedRequest, call, failed } from './bankFeedCall';

export type LiveFeedResult = { ok: true; feed: LiveFeed } | BankFeedFailure;

export type FeedActionName = 'confirm' | 'reject' | 'dismiss' | 'undo' | 'restore';

export interface FeedActionOptions {
  invoiceId?: string;
  /** For a payment of several invoices. */
  invoiceIds?: string[];
  difference?: { kind: DifferenceKind; cents: number };
  /** Remember the line's payer for the invoice's client. */
  remember?: boolean;
  /** Confirm although a payment like it is recorded already. */
  overrideDuplicate?: boolean;
  /** Confirm although the payer is remembered for another client. */
  payerOverride?: boolean;
}

export const loadLiveFeed = (): Promise<LiveFeedResult> => feedOf({ action: 'feed' });

/** Returns the whole new feed. */
export async function feedAction(
  action: FeedActionName,
  transactionId: string,
  options: FeedActionOptions = {},
): Promise<LiveFeedResult> {
  const answer = await feedOf(feedActionBody(action, transactionId, options));
  if (answer.ok) logger.logEvent('bank_feed_action', { action });
  return answer;
}

function feedActionBody(
  action: FeedActionName,
  transactionId: string,
  options: FeedActionOptions,
): BankFeedRequest {
  const { invoiceId, invoiceIds = [], difference } = options;
  const isSplit = invoiceIds.length > 1;
  return {
    action,
    transaction_id: transactionId,
    ...(isSplit && { invoice_ids: invoiceIds }),
    ...(!isSplit && invoiceId && { invoice_id: invoiceId }),
    ...(!isSplit && difference && { difference }),
    ...(options.remember && { remember: true }),
    ...(options.overrideDuplicate && { override_duplicate: true }),
    ...(options.payerOverride && !isSplit && invoiceId && !difference && { payer_override: true }),
    ...(action === 'confirm' && { language: getLanguage() }),
  };
}

/** Checks only the outer shape, so that a single odd line doesn't hide the others. */
const Feed = z.custom<LiveFeed>(
  (answer) => isRecord(answer) && Array.isArray(answer.transactions) && isRecord(answer.invoices),
);

async function feedOf(body: BankFeedRequest): Promise<LiveFeedResult> {
  const { data, code } = await call(body, BANK_MS);
  const feed = Feed.safeParse(data).data;
  return feed ? { ok: true, feed } : failed(code);
}

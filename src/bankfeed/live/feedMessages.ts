/*
 * Turns a refusal code of the backend into a sentence for the owner: codes that begin with
 * `reconcile_` go to `reconcileMessage`, the others through a table with a general fallback.
 */
import { t, type TextKey } from '@/i18n/messages';
import { reconcileMessage } from '../reconcile/messages';

/**
 * Several codes share `liveChanged`, as the owner needs no finer distinction there. `Partial`
 * makes a lookup possibly undefined, so unlisted codes need the fallback below.
 */
const REFUSALS: Partial<Record<string, TextKey>> = {
  bank_feed_undo_changed: 'bankFeed.undoChanged',
  bank_feed_undo_prepaid: 'bankFeed.undoPrepaid',
  bank_feed_test_mode: 'bankFeed.liveTestMode',
  bank_feed_difference_mismatch: 'bankFeed.differenceChanged',
  bank_feed_split_mismatch: 'bankFeed.splitMismatch',
  bank_feed_split_reopen: 'bankFeed.splitReopen',
  bank_feed_tip_over_cap: 'bankFeed.tipOverCap',
  bank_feed_difference_taxed: 'bankFeed.differenceTaxed',
  bank_feed_split_available: 'bankFeed.tipSplitAvailable',
  bank_feed_client_mismatch: 'bankFeed.clientMismatch',
  bank_feed_not_found: 'bankFeed.liveChanged',
  bank_feed_nothing_to_undo: 'bankFeed.liveChanged',
  bank_feed_nothing_to_reject: 'bankFeed.liveChanged',
  bank_feed_not_posted: 'bankFeed.liveChanged',
  bank_feed_not_credit: 'bankFeed.liveChanged',
  owner_required: 'invoices.reconcileOwnerRequired',
};

/** Why the backend didn't confirm the owner's answer. */
export const liveFeedMessage = (code: string): string =>
  code.startsWith('reconcile_') ? reconcileMessage(code) : t(REFUSALS[code] ?? 'bankFeed.liveLoadFailed');

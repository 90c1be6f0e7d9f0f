/*
 * Turns the reason codes of bank feed lines into translated text. `reasonCopy` also has a text for
 * codes outside its table, while `autoReasonCopy` words just three codes and returns null
 * otherwise, so that a caller can tell there is nothing special to show. The bank's own
 * description reaches the text only for `unique`, shortened by `payerLine`.
 */
import { t, type TextKey } from '@/i18n/messages';
import type { MatchReason } from '../../../supabase/functions/_shared/bank/types';
import { isAuBankFeeds } from '@/app/bankFeedRegion';

/**
 * The `Record` type makes a new `MatchReason` a compile error until it has a text here.
 */
const REASONS: Record<MatchReason, TextKey> = {
  reference: 'bankFeed.reasonReference',
  payer: 'bankFeed.reasonPayer',
  elimination: 'bankFeed.reasonElimination',
  unique: 'bankFeed.reasonUnique',
  name_match: 'bankFeed.reasonNameMatch',
  pending: 'bankFeed.reasonPending',
  payout: 'bankFeed.reasonPayout',
  debit: 'bankFeed.reasonDebit',
  not_an_invoice: 'bankFeed.reasonIgnored',
  owner_confirmed: 'bankFeed.confirmedByYou',
  void: 'bankFeed.reasonVoid',
  currency: 'bankFeed.reasonCurrency',
  already_paid: 'bankFeed.reasonAlreadyPaid',
  possible_duplicate: 'bankFeed.reasonPossibleDuplicate',
  contested: 'bankFeed.reasonContested',
  reversed: 'bankFeed.reasonReversed',
  difference: 'bankFeed.reasonDifference',
  several: 'bankFeed.reasonSeveral',
  other_client: 'bankFeed.reasonOtherClient',
  none: 'bankFeed.reasonNone',
};

/** Why a line is matched, needs the owner or is left alone. */
export function reasonCopy(reason: string): string {
  if (reason === 'currency' && isAuBankFeeds()) return t('bankFeed.reasonCurrencyAu');
  // The cast checks nothing at run time, so a code that isn't in the table gives undefined and
  // gets the text of `none`.
  return t(REASONS[reason as MatchReason] ?? 'bankFeed.reasonNone');
}

/** Why a line was matched automatically. Null for reasons that only `reasonCopy` explains. */
export function autoReasonCopy(reason: string, description?: string | null): string | null {
  if (reason === 'reference') return t('bankFeed.matchedByReference');
  if (reason === 'payer') return t('bankFeed.matchedByPayer');
  if (reason === 'unique') return t('bankFeed.matchedByAmount', { payer: payerLine(description) });
  return null;
}

const MAX_PAYER_LENGTH = 40;

/** What the bank says of the payment, as one short line. */
export function payerLine(description?: string | null): string {
  const payer = (description ?? '').replace(/\s+/g, ' ').trim();
  // Exactly 40 characters stay whole. Of 41 or more, 39 are kept plus the ellipsis, so the result
  // never exceeds 40.
  return payer.length > MAX_PAYER_LENGTH ? `${payer.slice(0, MAX_PAYER_LENGTH - 1).trimEnd()}…` : payer;
}

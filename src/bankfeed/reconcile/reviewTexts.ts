/*
 * Turns the state of a reconciliation into the sentences the user reads: what a candidate stands
 * for, why it is proposed or blocked, how a chosen one will be recorded and how well a file was
 * read. The functions keep no state and change nothing. Invoices are looked up by id in an
 * `InvoiceIndex`, and an id that it lacks gets a general label instead of an error.
 */
import { isIsoDay } from '@/core/businessDay';
import { amountWithCents, fromCents } from '@/core/money';
import { briefDay } from '@/i18n/dates';
import { t, type TextKey } from '@/i18n/messages';
import { candidateKey } from '../../../supabase/functions/_shared/bank/candidateKey';
import type {
  InvoiceIndexEntry,
  MatchCandidate,
  MatchedCredit,
  RemittanceRead,
  ShortChoice,
  StatementFileRead,
} from '../../../supabase/functions/_shared/bank/types';
import { candidateMessage } from './messages';
import { isChosen, type RefusalProgress, type ReviewRow } from './review';

export type InvoiceIndex = Record<string, InvoiceIndexEntry>;

/** "4 Mar". A text that is no day stays as it is. */
export const dayText = (day: string): string => (isIsoDay(day) ? briefDay(day) : day);

export const invoiceName = (invoice?: InvoiceIndexEntry): string =>
  invoice?.number ? `INV-${invoice.number}` : t('term.invoice');

/** "INV-601 · Kim Hale · $165.00" */
export const invoiceLabel = (invoice?: InvoiceIndexEntry, amount = invoice?.total ?? 0): string =>
  invoice ? [invoiceName(invoice), invoice.clientName, amountWithCents(amount)].join(' · ') : invoiceName();

/**
 * Typed as a full `Record`, so a new reason doesn't compile until it has a text.
 */
export const MATCH_REASON_KEYS: Record<MatchedCredit['reason'], TextKey> = {
  reference: 'invoices.reconcileReasonReference',
  payer: 'invoices.reconcileReasonPayer',
  amount: 'invoices.reconcileReasonAmount',
};

/** The candidate's invoices, visit or client, one line each. */
export function candidateLines(candidate: MatchCandidate, invoiceIndex: InvoiceIndex): string[] {
  const { invoiceIds, short, job, clientName = t('term.client') } = candidate;
  // A visit comes first, so its line is used even if the candidate also lists invoices.
  if (job) return [[clientName, dayText(job.date), job.service].join(' · ')];
  if (!invoiceIds.length) return [clientName];
  // For a short payment the label shows the amount the server gave for the invoice, such as 100.00
  // for 10000 cents. Otherwise this is undefined and `invoiceLabel` falls back to the invoice's
  // total.
  const amount = short && fromCents(short.invoiceCents);
  return invoiceIds.map((id) => invoiceLabel(invoiceIndex[id], amount));
}

const REMEMBERED: Record<ShortChoice, TextKey> = {
  discount: 'invoices.reconcileShortRememberedAccept',
  full: 'invoices.reconcileShortRememberedFull',
};

const REFUSALS: Record<RefusalProgress, TextKey> = {
  sending: 'invoices.reconcileSavingAnswer',
  stored: 'invoices.reconcileShortRejected',
  failed: 'invoices.reconcileRetrySave',
};

/** Why the candidate is proposed, or why it can't be chosen. `isTaken`: a ticked match already pays its invoice. */
export function candidateReason(
  row: ReviewRow,
  candidate: MatchCandidate,
  invoiceIndex: InvoiceIndex,
  isTaken: boolean,
): string {
  // Refusals are stored under the same key that `withRefusal` receives. They come before every
  // other reason, as `canChoose` turns down a candidate with any refusal, even a failed one.
  const refusal = row.refusals[candidateKey(candidate)];
  if (refusal) return t(REFUSALS[refusal]);
  if (isTaken) return t('invoices.reconcileAlreadyTicked');

  const { note, short, tipCents, aiRanked, invoiceIds } = candidate;
  // A tip of 0 cents counts as none and falls through to the reasons below.
  if (tipCents) return t('bankFeed.matchedTip', { amount: amountWithCents(fromCents(tipCents)) });
  // Three or more invoices get this text; a pair gets the usual message for its note.
  if (note === 'combined' && invoiceIds.length > 2) return t('bankFeed.splitToggle');
  const parts: string[] = [];
  if (note === 'short_remembered' && short?.remembered) {
    // The name comes from the first invoice. Without an invoice, an index entry or a name, the
    // general word for a client is used.
    const client = invoiceIndex[invoiceIds[0] ?? '']?.clientName || t('term.client');
    parts.push(t(REMEMBERED[short.remembered], { client, amount: amountWithCents(row.credit.amount) }));
  } else {
    parts.push(candidateMessage(note));
    if (aiRanked) parts.push(t('invoices.reconcileAiSuggested'));
  }
  // The hint to tap goes away once the candidate is chosen, when `chosenText` has an answer to
  // describe.
  if (short && invoiceIds.length && !isChosen(row, candidate)) parts.push(t('invoices.reconcileShortTap'));
  return parts.join(' · ');
}

/** Shown for an invoice that sells several visits in advance. */
export const prepaidNote = (short: MatchCandidate['short']): string | null =>
  short?.prepaidVisits && short.prepaidVisits >= 2
    ? t('invoices.reconcileShortPrepaidNote', { count: short.prepaidVisits })
    : null;

/** How a chosen candidate will be recorded. Null for a plain payment of invoices. */
export function chosenText({ settle, credit }: ReviewRow): string | null {
  if (!settle) return null;
  // Functions, so that only the text for the chosen answer is built. The lookup below needs an
  // entry for each `SettleChoice`.
  const texts = {
    discount: () => t('invoices.reconcileShortChoseAccept', { received: amountWithCents(credit.amount) }),
    full: () => t('invoices.reconcileShortChoseFull'),
    income: () => t('invoices.reconcileRecordIncome'),
    job: () => t('invoices.reconcileMarkVisitPaid'),
  };
  return texts[settle]();
}

/** How reliably a PDF or photo was read. */
export function fileReadText({ check, remittance }: StatementFileRead): string {
  // A suspect reading gets only the warning, without the payer, reference or dates that were read
  // from it.
  if (check === 'suspect') {
    return t(remittance ? 'invoices.reconcileRemittanceSuspect' : 'invoices.reconcileFileSuspect');
  }
  const isVerified = check === 'verified';
  if (!remittance)
    return t(isVerified ? 'invoices.reconcileFileVerified' : 'invoices.reconcileFileUnverified');
  return remittanceText(
    remittance,
    isVerified ? 'invoices.reconcileRemittanceVerified' : 'invoices.reconcileRemittanceUnverified',
  );
}

function remittanceText(remittance: RemittanceRead, checkKey: TextKey): string {
  const { payer, reference, lines, printedDate, futureDated, dateAssumed } = remittance;
  // A payer or reference that wasn't read leaves an empty entry here, which the filter at the end
  // drops so that no stray spaces remain.
  const parts = [
    payer && t('invoices.reconcileRemittanceFrom', { payer }),
    t(checkKey, { lines }),
    reference && t('invoices.reconcileRemittanceReference', { reference }),
  ];
  // At most one note on the date is added. An advice marked as future-dated but without a printed
  // date can still get the note that its date was assumed.
  if (futureDated && printedDate) {
    parts.push(t('invoices.reconcileRemittanceFutureDated', { date: dayText(printedDate) }));
  } else if (dateAssumed) {
    parts.push(t('invoices.reconcileRemittanceDateAssumed'));
  }
  return parts.filter(Boolean).join(' ');
}

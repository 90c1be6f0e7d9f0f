/*
 * Decides what happens to each sample bank line and applies the owner's answers.
 * buildSampleSnapshot assembles the data and runs the rules over the payments in order; from then
 * on walkthroughReducer turns a snapshot and an action into the next snapshot. A match goes
 * through settle, which changes the invoice, the allocations and the payment together, and undo
 * reverses it and asks the rules again. The only state kept outside the snapshots is the counter
 * behind the allocation ids.
 */
import type { Temporal } from 'temporal-polyfill';
import type { MatchReason } from '../../../supabase/functions/_shared/bank/types';
import { asksOwner, isMatched } from '../live/feedModel';
import type { FeedAllocation, FeedInvoice, FeedPayment } from '../types';
import {
  buildSampleInvoices,
  buildSamplePayments,
  DENTAL_LINE,
  SAMPLE_BANK,
  SAMPLE_CLIENTS,
} from './usSample';

// The walkthrough's own bank feed: a few rules that match its sample lines, and the owner's answers. It calls no
// backend, and each change returns new records.

interface PayerAlias {
  /**
   * A result of normalizePayer, compared as a whole, so the same words in another order are
   * another payer.
   */
  payerKey: string;
  clientId: string;
  /** The match with which the payer was remembered. Undoing it forgets the payer. */
  allocationId?: string;
}

export interface SampleSnapshot {
  environment: 'sample';
  bank: typeof SAMPLE_BANK & { checkedAt: string };
  invoices: FeedInvoice[];
  payments: FeedPayment[];
  allocations: FeedAllocation[];
  aliases: PayerAlias[];
}

type Verdict = Pick<FeedPayment, 'action' | 'reason' | 'invoiceIds'>;

/**
 * Entries must be upper case and parted by single spaces, because wordsOf compares them with
 * upper-case words.
 */
const STOP_WORDS = new Set(
  'ACH CREDIT DEBIT PMT PAYMENT TRANSFER TFR DEPOSIT MOBILE ZELLE FROM TO THE LLC INC PTY LTD CO CORP ONLINE DIRECT DEP REF INV INVOICE CASH APP VENMO PAYPAL'.split(
    ' ',
  ),
);

/**
 * Digits, punctuation and letters outside A to Z become spaces, so they also split words. With a
 * minimum of 2, "Cash App *Priya K 77" keeps only PRIYA: CASH and APP are stop words and K is too
 * short.
 */
const wordsOf = (text: string, minLength: number): string[] =>
  text
    .toUpperCase()
    .replace(/[^A-Z\s]/g, ' ')
    .split(/\s+/)
    .filter((word) => word.length >= minLength && !STOP_WORDS.has(word));

/** The words under which a payer is remembered. Empty when the line names nobody. */
export const normalizePayer = (description: string): string => wordsOf(description, 2).join(' ');

/** The line names a payer who isn't remembered yet. */
export function isNewPayer({ description }: FeedPayment, aliases: PayerAlias[]): boolean {
  const payerKey = normalizePayer(description);
  return payerKey !== '' && !aliases.some((alias) => alias.payerKey === payerKey);
}

/** The invoice's number in a line, such as 1038 in "INV #1038". */
export function invoiceNumberIn(description: string): number | null {
  // Without a match exec gives null, and the empty array leaves digits undefined. At least two
  // digits are needed, so "INV 5" gives null; "INVOICE 038" gives 38.
  const [, digits] = /(?:INV(?:OICE)?\s*#?|#)\s*(\d{2,})/i.exec(description) ?? [];
  return digits ? Number(digits) : null;
}

/**
 * Amount and currency must be equal, so a part payment or an overpayment fits no invoice.
 */
const isPayable = (invoice: FeedInvoice, { amountMinor, currency }: FeedPayment): boolean =>
  invoice.status === 'sent' && invoice.amountMinor === amountMinor && invoice.currency === currency;

/** What is to happen with a line; the first rule that applies decides. */
function classify(payment: FeedPayment, invoices: FeedInvoice[], aliases: PayerAlias[]): Verdict {
  const { amountMinor, description, status } = payment;
  // Zero counts as a debit too.
  if (amountMinor <= 0) return { action: 'ignored', reason: 'debit', invoiceIds: [] };
  if (/\bSTRIPE\b/i.test(description)) return { action: 'ignored', reason: 'payout', invoiceIds: [] };
  // Comes before the matching rules, so a pending line waits even if it carries the number of an
  // open invoice.
  if (status === 'pending') return { action: 'waiting', reason: 'pending', invoiceIds: [] };

  const candidates = invoices.filter((invoice) => isPayable(invoice, payment));
  const one = (
    action: 'auto_confirmed' | 'best_guess',
    reason: MatchReason,
    { id }: FeedInvoice,
  ): Verdict => ({ action, reason, invoiceIds: [id] });

  const number = invoiceNumberIn(description);
  // Searches the candidates only, so the number of a paid invoice, or of one with another amount,
  // falls through to the next rules.
  const referenced = number === null ? undefined : candidates.find((invoice) => invoice.number === number);
  if (referenced) return one('auto_confirmed', 'reference', referenced);

  const payerKey = normalizePayer(description);
  // The test of payerKey keeps a line that names nobody from matching an alias with an empty key.
  const alias = aliases.find((known) => payerKey && known.payerKey === payerKey);
  // Without an alias clientId is compared with undefined and nothing is left. Two open invoices of
  // this client at this amount don't settle it either, and the later rules go on.
  const [remembered, ...othersOfClient] = candidates.filter(({ clientId }) => clientId === alias?.clientId);
  if (remembered && !othersOfClient.length) return one('auto_confirmed', 'payer', remembered);

  // A single candidate is guessed whatever name the line has; names only decide between several.
  const [only, ...others] = candidates;
  if (only && !others.length) return one('best_guess', 'elimination', only);
  const payerWords = payerKey.split(' ');
  const [named, ...othersNamed] = candidates.filter(({ clientName }) =>
    wordsOf(clientName, 3).some((word) => payerWords.includes(word)),
  );
  if (named && !othersNamed.length) return one('best_guess', 'name_match', named);
  // Reached with no candidate, which gives an empty list, or with several that the names can't
  // tell apart.
  return { action: 'review', reason: 'none', invoiceIds: candidates.map(({ id }) => id) };
}

const changed = <Item extends { id: string }>(items: Item[], id: string, change: Partial<Item>): Item[] =>
  items.map((item) => (item.id === id ? { ...item, ...change } : item));

const withPayment = (snapshot: SampleSnapshot, id: string, change: Partial<FeedPayment>): SampleSnapshot => ({
  ...snapshot,
  payments: changed(snapshot.payments, id, change),
});

/** Never starts again at 0, so that no two matches share an id. */
let allocationsMade = 0;

/** Marks the invoice paid by the payment. */
function settle(
  snapshot: SampleSnapshot,
  paymentId: string,
  invoiceId: string,
  { reason, at, auto }: { reason: MatchReason; at: string; auto: boolean },
): SampleSnapshot {
  // The same payment can be matched again after an undo, so its id alone wouldn't tell the two
  // allocations apart.
  allocationsMade += 1;
  const allocation: FeedAllocation = {
    id: `alloc-${paymentId}-${allocationsMade}`,
    paymentId,
    invoiceId,
    status: 'confirmed',
    createdAt: at,
    reason,
    auto,
  };
  const paid = { ...snapshot, invoices: changed(snapshot.invoices, invoiceId, { status: 'paid' }) };
  return withPayment({ ...paid, allocations: [...paid.allocations, allocation] }, paymentId, {
    action: auto ? 'auto_confirmed' : 'confirmed',
    reason,
    invoiceIds: [invoiceId],
  });
}

/**
 * The payment must already be in the snapshot, because both branches change it by its id. Only
 * auto_confirmed reaches settle; other verdicts are just written to the line.
 */
function applyRules(snapshot: SampleSnapshot, payment: FeedPayment, at: string): SampleSnapshot {
  const verdict = classify(payment, snapshot.invoices, snapshot.aliases);
  const [invoiceId] = verdict.invoiceIds;
  return verdict.action === 'auto_confirmed' && invoiceId
    ? settle(snapshot, payment.id, invoiceId, { reason: verdict.reason, at, auto: true })
    : withPayment(snapshot, payment.id, verdict);
}

/**
 * Payouts and debits are ignored too, but by rule; the reason marks the lines that the owner
 * dismissed.
 */
const isDismissed = ({ action, reason }: FeedPayment) => action === 'ignored' && reason === 'not_an_invoice';

/** Matches the lines one after another: an invoice that one line has paid isn't open for the next. */
const evaluateSnapshot = (snapshot: SampleSnapshot, createdAt: string): SampleSnapshot =>
  snapshot.payments.reduce(
    (state, payment) =>
      isMatched(payment) || isDismissed(payment) ? state : applyRules(state, payment, createdAt),
    snapshot,
  );

/**
 * Leaves out the bracketed zone name and writes three decimals, as in
 * 2026-09-19T21:14:00.000-05:00.
 */
export const timestampOf = (time: Temporal.ZonedDateTime): string =>
  time.toString({ timeZoneName: 'never', fractionalSecondDigits: 3 });

export function buildSampleSnapshot(now: Temporal.ZonedDateTime): SampleSnapshot {
  const checkedAt = timestampOf(now.subtract({ days: 1 }).withPlainTime({ hour: 21, minute: 14 }));
  return evaluateSnapshot(
    {
      environment: 'sample',
      bank: { ...SAMPLE_BANK, checkedAt },
      invoices: buildSampleInvoices(now),
      payments: buildSamplePayments(now),
      allocations: [],
      aliases: [{ payerKey: normalizePayer(DENTAL_LINE), clientId: SAMPLE_CLIENTS.dental.id }],
    },
    checkedAt,
  );
}

/**
 * The time comes with the action, so the reducer never reads a clock.
 */
export type WalkthroughAction =
  | { type: 'confirm'; paymentId: string; invoiceId: string; remember: boolean; at: string }
  | { type: 'reject' | 'dismiss' | 'restore'; paymentId: string }
  | { type: 'undo'; allocationId: string }
  | { type: 'addPayment'; payment: FeedPayment; invoice?: FeedInvoice; at: string }
  | { type: 'reset'; snapshot: SampleSnapshot };

/** Returns the same state object if the action isn't possible. */
export function walkthroughReducer(state: SampleSnapshot, action: WalkthroughAction): SampleSnapshot {
  if (action.type === 'reset') return action.snapshot;
  if (action.type === 'addPayment') return addPayment(state, action);
  // An undo names an allocation, not a payment, so it has to be handled before the lookup below.
  if (action.type === 'undo') return undo(state, action.allocationId);

  const payment = state.payments.find(({ id }) => id === action.paymentId);
  if (!payment) return state;
  if (action.type === 'restore') return isDismissed(payment) ? suggestAgain(state, payment) : state;
  if (!asksOwner(payment)) return state;
  if (action.type === 'confirm') return confirm(state, payment, action);
  if (action.type === 'dismiss') {
    return withPayment(state, payment.id, { action: 'ignored', reason: 'not_an_invoice', invoiceIds: [] });
  }
  // Only reject gets this far. It needs a guess to refuse, so a line in review stays as it is.
  if (payment.action !== 'best_guess') return state;
  const others = state.invoices.filter(
    (invoice) => isPayable(invoice, payment) && !payment.invoiceIds.includes(invoice.id),
  );
  return withPayment(state, payment.id, {
    action: 'review',
    reason: 'none',
    invoiceIds: others.map(({ id }) => id),
  });
}

/** Suggests an invoice, but never matches it automatically: the owner has just taken something back. */
function suggestAgain(state: SampleSnapshot, payment: FeedPayment): SampleSnapshot {
  const verdict = classify(payment, state.invoices, state.aliases);
  const action = verdict.action === 'auto_confirmed' ? 'best_guess' : verdict.action;
  return withPayment(state, payment.id, { ...verdict, action });
}

function confirm(
  state: SampleSnapshot,
  payment: FeedPayment,
  { invoiceId, remember, at }: Extract<WalkthroughAction, { type: 'confirm' }>,
): SampleSnapshot {
  const invoice = state.invoices.find(({ id }) => id === invoiceId);
  // The suggestions were made earlier, and another line may have paid the invoice since, so it is
  // checked again.
  if (!invoice || !payment.invoiceIds.includes(invoiceId) || !isPayable(invoice, payment)) return state;

  const settled = settle(state, payment.id, invoiceId, { reason: 'owner_confirmed', at, auto: false });
  // A payer who is already known keeps the earlier alias, so undoing this match won't forget them.
  if (!remember || !isNewPayer(payment, state.aliases)) return settled;
  const payerKey = normalizePayer(payment.description);
  // settle appends its allocation, so the last one is this match. The alias keeps the id for undo
  // to find.
  const allocationId = settled.allocations.at(-1)!.id;
  return { ...settled, aliases: [...state.aliases, { payerKey, clientId: invoice.clientId, allocationId }] };
}

function undo(state: SampleSnapshot, allocationId: string): SampleSnapshot {
  // An allocation that was undone before isn't found, and the state comes back unchanged.
  const undone = state.allocations.find(({ id, status }) => id === allocationId && status === 'confirmed');
  const payment = state.payments.find(({ id }) => id === undone?.paymentId);
  if (!undone || !payment) return state;
  // The invoice must be open again in the snapshot passed here, or classify couldn't suggest it.
  // The old payment record will do, since classify reads only its amount, currency, description
  // and status.
  return suggestAgain(
    {
      ...state,
      invoices: changed(state.invoices, undone.invoiceId, { status: 'sent' }),
      allocations: changed(state.allocations, allocationId, { status: 'undone' }),
      aliases: state.aliases.filter((alias) => alias.allocationId !== allocationId),
    },
    payment,
  );
}

function addPayment(
  state: SampleSnapshot,
  { payment, invoice, at }: Extract<WalkthroughAction, { type: 'addPayment' }>,
): SampleSnapshot {
  if (state.payments.some(({ id }) => id === payment.id)) return state;
  // An invoice that is already listed keeps its current status. A new one has to be added before
  // the rules run, or the payment couldn't match it.
  const isNew = invoice && !state.invoices.some(({ id }) => id === invoice.id);
  const invoices = isNew ? [...state.invoices, invoice] : state.invoices;
  // Only the new line is classified; the older ones keep their verdicts.
  return applyRules({ ...state, invoices, payments: [payment, ...state.payments] }, payment, at);
}

/**
 * Counts afresh from the payments, so no total has to be kept in step. Dismissed lines are set
 * aside along with payouts and debits.
 */
export function summarise({ payments }: SampleSnapshot) {
  const count = (test: (payment: FeedPayment) => boolean) => payments.filter(test).length;
  return {
    matched: count(isMatched),
    needsYes: count(asksOwner),
    waiting: count(({ action }) => action === 'waiting'),
    setAside: count(({ action }) => action === 'ignored'),
  };
}

/*
 * Keeps a bank feed in memory and lets `classifyFeed` decide which line pays which invoice.
 * Connecting fills in the lines once. Confirming, reviewing, undoing and the later import change
 * the sample and then classify it again, so the verdicts follow the new state. `settle` is the one
 * place that marks an invoice paid, for sure matches and the owner's choices alike. An invoice's
 * `paidBy` and the line's entry in `matches` belong together: they are set together and cleared
 * together.
 */
import { classifyFeed } from '../../../supabase/functions/_shared/bank/classifyFeed';
import { onlyOne } from '../../../supabase/functions/_shared/bank/onlyOne';
import { learnablePayer } from '../../../supabase/functions/_shared/bank/payerKeys';
import type {
  FeedLine,
  FeedVerdict,
  MatchReason,
  OpenInvoice,
  OwnerIdentity,
} from '../../../supabase/functions/_shared/bank/types';

// The Australian sample: made-up lines that the real rules of the bank feed match. Each function changes the sample
// that it is given.

interface SampleInvoice extends OpenInvoice {
  number: number;
  clientId: string;
  createdDate: string;
  /** The line that paid it. */
  paidBy: string | null;
}

type SampleLine = FeedLine & { reason: MatchReason };

interface SampleMatch {
  invoiceId: string;
  /**
   * True when the rules settled the line, false when the owner chose the invoice.
   */
  automatic: boolean;
  /** The payer that was remembered with this match. Undoing the match forgets the payer. */
  addedAlias: string | null;
  clientId: string;
}

export interface AuSample {
  connected: boolean;
  /**
   * Stays true after disconnecting, so that connecting again doesn't replace the lines and lose
   * their answers.
   */
  imported: boolean;
  bank: string;
  laterImported: boolean;
  /** The payers remembered for each client, by the client's id. */
  aliases: Record<string, string[]>;
  /** By the line's id, like `verdicts`. */
  matches: Record<string, SampleMatch>;
  verdicts: Record<string, FeedVerdict>;
  transactions: SampleLine[];
  invoices: SampleInvoice[];
}

export const SAMPLE_BANK_NAME = 'Redgum Bank';

const OWNER: OwnerIdentity = {
  fullName: 'Riley Cooper',
  businessName: 'Wattlebird Gardens',
  last4s: ['4821'],
};

const CLIENTS = { tom: 'Tom Okafor', jessm: 'Jess Marlow', jesst: 'Jess Tran', priya: 'Priya Nair' };
type ClientId = keyof typeof CLIENTS;

/** The date that is `days` after the sample's payments. */
const day = (days: number): string =>
  new Date(Date.UTC(2026, 8, 14 + days)).toISOString().slice(0, 'YYYY-MM-DD'.length);

/**
 * `created` counts days from the sample's payments, so -4 is four days before them. The id joins
 * client and number, as in "jessm-1043", so a client can owe several invoices.
 */
const invoice = (clientId: ClientId, number: number, cents: number, created: number): SampleInvoice => ({
  id: `${clientId}-${number}`,
  number,
  cents,
  clientId,
  clientName: CLIENTS[clientId],
  createdDate: day(created),
  selectable: true,
  status: 'sent',
  feeAuto: false,
  paidBy: null,
});

/**
 * Action and reason are only starting values, which classifying overwrites. The id is also the key
 * in `matches` and `verdicts`, so it must be unique in the sample.
 */
const line = (
  id: string,
  amountCents: number,
  description: string,
  days: number,
  historic = false,
): SampleLine => ({
  id,
  amountCents,
  description,
  date: day(days),
  historic,
  currency: 'aud',
  status: 'posted',
  action: 'review',
  reason: 'none',
  noAuto: false,
  rejected: [],
});

/** Fits two clients who owe the same amount. */
const SHARED_NAME_LINE = 'OSKO PAYMENT JESS';

/**
 * Starts with open invoices but no lines, which come with `connectSample`. Two clients owe 95_00
 * each, so the amount can't tell them apart.
 */
export const createSample = (): AuSample => ({
  connected: false,
  imported: false,
  bank: SAMPLE_BANK_NAME,
  laterImported: false,
  aliases: {},
  matches: {},
  verdicts: {},
  transactions: [],
  invoices: [
    invoice('tom', 1042, 165_00, -4),
    invoice('jessm', 1043, 95_00, -4),
    invoice('jesst', 1044, 95_00, -4),
    invoice('priya', 1036, 120_00, -20),
  ],
});

/**
 * Builds new objects on each call, because settling and reviewing write to the lines themselves.
 */
const sampleTransactions = (): SampleLine[] => [
  line('reference', 165_00, 'FAST TRANSFER FROM T OKAFOR INV1042', 0),
  line('ambiguous', 95_00, SHARED_NAME_LINE, 0),
  line('payout', 480_00, 'STRIPE PAYOUT 7731', 0),
  line('debit', -54_00, 'GREENSHED HARDWARE AND GARDEN', 0),
  line('history', 120_00, 'TRANSFER FROM PRIYA NAIR INV1036', -16, true),
];

/** Matches the lines by the feed's rules, and marks invoices paid where the match is sure. */
function classifySample(sample: AuSample): void {
  const { transactions, invoices } = sample;
  // A paid invoice takes its date from the line that paid it: once `reference` has settled
  // tom-1042, number 1042 goes in with 165_00 and that line's date.
  const paid = invoices
    .filter(({ paidBy }) => paidBy)
    .map(({ number, cents, paidBy }) => ({
      number,
      cents,
      paidDate: transactions.find(({ id }) => id === paidBy)?.date ?? '',
    }));
  const verdicts = classifyFeed(
    transactions,
    invoices.filter(({ paidBy }) => !paidBy),
    paid,
    sample.aliases,
    { currency: 'aud', region: 'AU', autoSettle: true, complete: true, owner: OWNER },
  );
  // Must come before the loop, because `settle` reads the reason from `sample.verdicts`. Merging
  // keeps a line's earlier verdict when this run returns none for it.
  Object.assign(sample.verdicts, verdicts);
  // The flag `settle` is renamed here, since it would otherwise hide the function that the loop
  // calls.
  for (const [lineId, { settle: isSure, action, reason, invoiceIds }] of Object.entries(verdicts)) {
    const invoiceId = onlyOne(invoiceIds);
    // A line marked as sure still goes to the other branch when `onlyOne` yields no invoice.
    if (isSure && invoiceId) settle(sample, lineId, invoiceId, { automatic: true });
    else Object.assign(lineOf(sample, lineId)!, { action, reason });
  }
}

const lineOf = ({ transactions }: AuSample, lineId: string) => transactions.find(({ id }) => id === lineId);

/**
 * Records that the line pays the invoice, or throws before anything is changed. The amount must be
 * positive and equal to the cent: 165_00 settles tom-1042, while 164_99 would throw. The invoice
 * must be unpaid and the line unmatched, so nothing is paid twice.
 */
function settle(
  sample: AuSample,
  lineId: string,
  invoiceId: string,
  { automatic, remember }: { automatic: boolean; remember?: boolean },
): void {
  const paying = lineOf(sample, lineId);
  const owed = sample.invoices.find(({ id }) => id === invoiceId);
  const isExact = paying && owed && paying.amountCents > 0 && paying.amountCents === owed.cents;
  if (!isExact || owed.paidBy || sample.matches[lineId])
    throw new Error('Choose an unpaid sample invoice for this exact payment.');

  const { clientId } = owed;
  const known = sample.aliases[clientId] ?? [];
  const payer = remember ? learnablePayer(paying.description, null, 'AU') : null;
  // Stays null when the client already has this payer. Undoing this match then leaves alone what
  // an earlier match taught.
  const addedAlias = payer && !known.includes(payer) ? payer : null;
  if (addedAlias) sample.aliases[clientId] = [...known, addedAlias];
  sample.matches[lineId] = { invoiceId, automatic, addedAlias, clientId };
  owed.paidBy = lineId;
  paying.action = automatic ? 'auto_confirmed' : 'confirmed';
  paying.reason = automatic ? sample.verdicts[lineId]!.reason : 'owner_confirmed';
}

/** Imports the lines the first time. Later the bank is only connected again. */
export function connectSample(sample: AuSample, bank: string): void {
  sample.bank = bank;
  sample.connected = true;
  if (sample.imported) return;
  sample.transactions = sampleTransactions();
  sample.imported = true;
  classifySample(sample);
}

/**
 * Lines, matches and invoices stay. What stops is the later import, which checks this flag.
 */
export function disconnectSample(sample: AuSample): void {
  sample.connected = false;
}

/**
 * Accepts only an invoice that the line's verdict lists, then leaves the checks of amount and
 * payment to `settle`. Classifying again takes the paid invoice out of what other lines are
 * offered.
 */
export function confirmSample(sample: AuSample, lineId: string, invoiceId: string, remember: boolean): void {
  if (!sample.verdicts[lineId]?.invoiceIds.includes(invoiceId))
    throw new Error('That invoice is not a candidate for this sample payment.');
  settle(sample, lineId, invoiceId, { automatic: false, remember });
  classifySample(sample);
}

/** The owner rejects the suggested invoice, says that the line pays no invoice, or takes that back. */
export function reviewSample(sample: AuSample, lineId: string, kind: 'reject' | 'dismiss' | 'restore'): void {
  const reviewed = lineOf(sample, lineId);
  // Unknown lines, matched lines and amounts of zero or less are passed over without an error. A
  // matched line has to be undone first.
  if (!reviewed || sample.matches[lineId] || reviewed.amountCents <= 0) return;
  // Only the owner's own dismissal can be taken back. A line that the rules ignored, such as
  // `payout`, stays ignored.
  if (kind === 'restore' && reviewed.reason !== 'not_an_invoice') return;
  if (kind === 'reject') {
    const suggested = sample.verdicts[lineId]?.invoiceIds ?? [];
    // Refuses all suggested invoices at once and adds them to earlier refusals without duplicates.
    // Rejecting `history` adds priya-1036, which leaves that line without candidates.
    reviewed.rejected = [...new Set([...reviewed.rejected, ...suggested])];
  }
  // Applies to all three answers, restoring included, so a line that the owner has handled is not
  // settled automatically afterwards.
  reviewed.noAuto = true;
  const isDismissed = kind === 'dismiss';
  reviewed.action = isDismissed ? 'ignored' : 'review';
  reviewed.reason = isDismissed ? 'not_an_invoice' : 'none';
  classifySample(sample);
}

export function undoSample(sample: AuSample, lineId: string): void {
  const match = sample.matches[lineId];
  const undone = lineOf(sample, lineId);
  if (!match || !undone) return;
  const { invoiceId, clientId, addedAlias } = match;
  const paid = sample.invoices.find(({ id }) => id === invoiceId);
  // Reopens the invoice only if this line is the one that paid it.
  if (paid?.paidBy === lineId) paid.paidBy = null;
  if (addedAlias)
    sample.aliases[clientId] = sample.aliases[clientId]!.filter((payer) => payer !== addedAlias);
  delete sample.matches[lineId];
  // Without `noAuto`, the classifying that follows could settle the same pair again at once.
  Object.assign(undone, { action: 'review', reason: 'none', noAuto: true });
  classifySample(sample);
}

/** A week later both clients with the shared name owe again, and one pays. */
export function importLaterSample(sample: AuSample): void {
  if (!sample.connected || sample.laterImported) return;
  sample.laterImported = true;
  // Added before classifying, so the new line can match them. If JESS was remembered for jessm,
  // the line settles jessm-1071. Otherwise it goes to review with the unpaid invoices of both
  // clients.
  sample.invoices.push(invoice('jessm', 1071, 95_00, 6), invoice('jesst', 1072, 95_00, 6));
  sample.transactions.unshift(line('later', 95_00, SHARED_NAME_LINE, 7));
  classifySample(sample);
}

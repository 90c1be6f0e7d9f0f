import type { PayerProof } from './payerProof.ts';

// What the app and the server tell each other of the bank feed. Days are "YYYY-MM-DD".

export type MatchAction = 'auto_confirmed' | 'confirmed' | 'waiting' | 'ignored' | 'best_guess' | 'review';
/** The actions of lines whose invoices are marked as paid. */
export const SETTLED_ACTIONS = ['auto_confirmed', 'confirmed'] as const satisfies readonly MatchAction[];

export const MATCH_REASONS = [
  'reference',
  'payer',
  'elimination',
  'name_match',
  'owner_confirmed',
  'not_an_invoice',
  'payout',
  'debit',
  'pending',
  'void',
  'currency',
  'already_paid',
  'possible_duplicate',
  'contested',
  'reversed',
  'difference',
  'several',
  'other_client',
  'unique',
  'none',
] as const;
export type MatchReason = (typeof MATCH_REASONS)[number];

export type DifferenceKind = 'bank_fee' | 'discount' | 'tip';

/** The page on which an owner links a bank returns to this address, with `result` "success" or "cancel". */
export const BANK_RETURN_LINK = 'tavrel://bank-return';

/**
 * What the app needs to link a bank. Australian banks have the page `auth_url`. For American banks, phones need the key
 * and the secret, to open the card processor's sheet. Browsers need `auth_url`.
 */
export interface BankLinkStart {
  session_id: string;
  auth_url?: string;
  publishable_key?: string;
  client_secret?: string | null;
}

export interface BankConnection {
  id: string;
  status: 'active' | 'inactive' | 'disconnected';
  institution_name: string | null;
  display_name: string | null;
  last4: string | null;
  balance_current_cents: number | null;
  last_synced_at: string | null;
  /** "incomplete" while lines are still being imported, which is no error. */
  sync_error: string | null;
  history_note: 'empty' | 'waiting' | null;
  created_at: string;
  disconnected_at: string | null;
  livemode: boolean;
}

export interface LiveFeed {
  transactions: LiveFeedTransaction[];
  invoices: Record<string, LiveFeedInvoice>;
  openInvoiceIds?: string[];
  autoSettle: boolean;
  /** False if all linked banks are test banks, whose lines pay nothing. */
  canSettle: boolean;
  /** How many lines were matched automatically since the owner last looked. */
  autoUnseen?: number;
  warning?: 'prepaid';
}

export interface LiveFeedTransaction {
  id: string;
  description: string;
  /** Below 0 for money out. */
  amountCents: number;
  currency: string | null;
  date: string;
  status: string;
  action: MatchAction;
  reason: string;
  invoiceIds: string[];
  differenceKind: DifferenceKind | null;
  differenceCents: number | null;
  matchedAt: string | null;
  /** From before the bank was linked. */
  historic: boolean;
  undoable?: boolean;
  canRemember?: boolean;
  payerClients?: { id: string; name: string }[];
  rejectedInvoiceIds?: string[];
}

export interface LiveFeedInvoice {
  id: string;
  clientId: string | null;
  clientName: string;
  number: number | null;
  /** What the client is asked for. */
  amountCents: number;
  /**
   * `amountCents` without a card fee that is passed on. If a payment is higher or lower than the invoice, the
   * difference is measured from this amount.
   */
  faceCents?: number;
  currency: string;
  status: string;
  issuedDate: string | null;
  createdDate: string;
  discountable: boolean;
  taxed: boolean;
  unitLines: boolean;
}

// Types for the rules that match bank lines to invoices.

/** What may identify a client in the text of a bank line. */
export interface ClientIdentity {
  clientName: string;
  billingNames?: string[];
  phones?: string[];
  addresses?: string[];
}

/** Who the business itself is, to recognise its own transfers. */
export interface OwnerIdentity {
  fullName?: string | null;
  businessName?: string | null;
  /** The last four digits of its bank accounts. */
  last4s?: string[];
}

export interface FeedLine {
  id: string;
  /** Above 0 for money in. */
  amountCents: number;
  description?: string | null;
  date: string;
  /** "posted" or "void". Any other is still pending. */
  status: string;
  currency: string;
  action: MatchAction;
  reason: string;
  /** Invoices that the owner said this line did not pay. */
  rejected: string[];
  /** The line never pays automatically: somebody has acted on it, or it comes from a test bank. */
  noAuto: boolean;
  /** From before the bank was linked. */
  historic: boolean;
  /** Probably between the business's own accounts. */
  ownTransfer?: boolean;
  /**
   * The line may bring money that was booked by hand. Then it pays automatically only if it names an invoice's number.
   */
  booked?: boolean;
}

/** What the client is asked for. */
export interface Payable {
  /** Including a passed-on card fee. */
  cents: number;
  /**
   * `cents` without a passed-on card fee. If a payment is higher or lower than the invoice, the difference is measured
   * from this amount.
   */
  faceCents?: number;
  /** What was received, if that was less than the invoice asked for but counted as payment in full. */
  receivedCents?: number;
}

export interface OpenInvoice extends Payable, ClientIdentity {
  id: string;
  number?: number | null;
  clientId?: string | null;
  createdDate?: string | null;
  /** No payment is under way. */
  selectable: boolean;
  status: string;
  /** Sells visits in advance, so the owner has to confirm its payment. */
  prepaid?: boolean;
  /** A small shortfall may be booked as the bank's fee without asking. */
  feeAuto?: boolean;
}

export interface PaidInvoice extends Payable, Partial<ClientIdentity> {
  number?: number | null;
  paidDate?: string | null;
  card?: boolean;
  /** The bank line that paid the invoice is known. So another line of the same amount isn't this payment. */
  hasDeposit?: boolean;
  clientId?: string | null;
}

/** A payment that was recorded from an uploaded statement. */
export interface RecentPayment {
  cents: number;
  date: string;
}

/** By client, the keys under which its payers are remembered. */
export type PayerAliases = Record<string, string[]>;

export interface ClassifyOptions {
  /** In lower case: "aud". */
  currency: string;
  region: 'AU' | 'US';
  /** Lines pay automatically only if this and `complete` are true. */
  autoSettle: boolean;
  complete: boolean;
  owner?: OwnerIdentity | null;
  /** Keys from `provisionalKey`: remembered payers who aren't trusted. */
  provisional?: string[];
  /** Finds the clients whom a text names, also those who owe nothing. */
  clientsIn?: (description: string) => string[];
  /**
   * Tells whether a line comes from an invoice's client. Only missing for the made-up lines with which the app shows
   * how the bank feed works.
   */
  provesPayer?: PayerProof;
}

export interface FeedVerdict {
  action: MatchAction;
  reason: MatchReason;
  /** The proposed invoices, or the one to pay. */
  invoiceIds: string[];
  /** Whether to mark the invoice as paid without asking the owner. */
  settle: boolean;
  /** The line's payer may be remembered for the client. */
  learn?: boolean;
  kind?: 'bank_fee';
  differenceCents?: number;
}

// Payments in a statement, for `reconcile-statement` and `confirm-statement-payment`.

export interface StatementCredit {
  /** In units of the currency. */
  amount: number;
  date: string;
  description: string;
  /** A line has the same fingerprint in a later upload too. */
  fingerprint: string;
  /** The credit names an invoice that it can't pay. */
  referenceConflict?: boolean;
  /** Another payment is under way on the invoice that the credit would pay. */
  blocked?: boolean;
  /** The bank took it back, so it pays nothing. */
  reversed?: boolean;
  /** An earlier match of this credit was taken back, so it can pay again. */
  isReopened?: boolean;
  /** The document itself names the invoice, whose number is `reference`. */
  trusted?: boolean;
  reference?: number | null;
}

interface ShortPayment {
  invoiceCents: number;
  /** The invoice's total may be brought down to what was received. */
  discountable: boolean;
  /** What was chosen before for the same payer and amounts. */
  remembered?: ShortChoice;
  preselect?: boolean;
  /** The most prepaid visits that one line of the invoice sells. Missing below 2. */
  prepaidVisits?: number;
}

export type ShortChoice = 'full' | 'discount';

export type SettleChoice = ShortChoice | 'job' | 'income';

export interface MatchCandidate {
  /** None for a visit or income, several for a combined payment. */
  invoiceIds: string[];
  note: string;
  preselect?: boolean;
  remembered?: SettleChoice;
  short?: ShortPayment;
  /** What was paid on top of the invoice's amount. It becomes a line of the invoice. */
  tipCents?: number;
  /** A visit that isn't paid yet. */
  job?: { id: string; date: string; service: string; cents: number };
  clientId?: string;
  clientName?: string;
  /** For income: the client has invoices that the same money may pay, or has paid. */
  hasInvoices?: boolean;
  aiRanked?: boolean;
}

/** The statement's credits, sorted by what is to happen with them. */
export interface StatementMatch {
  matched: { credit: StatementCredit; invoiceId: string; reason: 'reference' | 'payer' | 'amount' }[];
  review: { credit: StatementCredit; candidates: MatchCandidate[] }[];
  already: { credit: StatementCredit; invoiceNumber: number | null }[];
  unmatched: StatementCredit[];
  /** How many credits repeat an earlier line. */
  duplicateCount: number;
}

/** The id that the app sends back with the user's answer. */
interface Proposed {
  proposal: string;
}
export type MatchedCredit = StatementMatch['matched'][number] & Proposed;
export type ReviewCredit = StatementMatch['review'][number] & Proposed;

export interface InvoiceIndexEntry {
  number: number | null;
  clientName: string;
  total: number;
}

/** How well a PDF or photo could be read. */
export interface StatementFileRead {
  kind: 'pdf' | 'image';
  /**
   * "verified" if the credits add up to the printed total, "suspect" if they don't. Without a total: "suspect" if lines
   * were skipped, or else "unverified".
   */
  check: 'verified' | 'unverified' | 'suspect';
  /** How many lines were skipped because they don't tell whether money came in or went out. */
  skipped: number;
  periodStart: string | null;
  periodEnd: string | null;
  /** A remittance is a payer's list of the invoices that it pays. */
  document: 'statement' | 'remittance';
  remittance: RemittanceRead | null;
}

export interface RemittanceRead {
  payer: string | null;
  /** Of the payment. */
  reference: string | null;
  paymentDate: string | null;
  printedDate: string | null;
  /** No payment date is printed, so today counts. */
  dateAssumed: boolean;
  futureDated: boolean;
  /** Invoice lines that were read, and those of them with a number. */
  lines: number;
  numbered: number;
}

export interface StatementReading {
  /** For a PDF or photo. */
  fileRead?: StatementFileRead;
  matched: MatchedCredit[];
  review: ReviewCredit[];
  already: StatementMatch['already'];
  unmatched: StatementCredit[];
  /** `unread` are the first of the invalid lines of a CSV. */
  ignored: { debits: number; invalid: number; unread?: string[] };
  stripePayouts: number;
  duplicateCount: number;
  /** Not every invoice or payment could be searched. */
  truncated: boolean;
  invoiceIndex: Record<string, InvoiceIndexEntry>;
}

/** An example row, shown when the user is asked which sign marks money received. */
export interface DirectionSample {
  /** With its sign. */
  amount: number;
  description: string;
}

/** Asks the user which sign marks money received, as the file doesn't tell. */
export interface DirectionQuestion {
  needsDirection: true;
  positive: DirectionSample[];
  negative: DirectionSample[];
}

/** An invoice with which the payments in a statement are compared. */
export interface MatchInvoice extends Payable {
  id: string;
  number?: number | null;
  /** When an open invoice can first be paid, or when a paid one was paid. */
  date: string;
  /** Whether it was marked as paid by hand, and its deposit isn't known yet. */
  isByHand?: boolean;
  /** Whether the deposit that paid it is on the statement too. Then no other deposit can be that payment. */
  hasDeposit?: boolean;
  /** False while a payment is under way. */
  selectable?: boolean;
  clientId?: string | null;
  clientName: string;
  /** All names of the client. Empty if the owner knows only the house. */
  clientNames?: string[];
  clientEmails?: string[];
  discountable?: boolean;
  takesTip?: boolean;
  prepaidVisits?: number;
}

/** How an earlier short payment was settled. */
export interface ShortRule {
  /** A rule with anything but a `ShortChoice` is ignored. */
  choice: string;
  clientId: string;
  /** The key of that payment's payer. */
  alias: string;
  receivedCents: number;
  invoiceCents: number;
}

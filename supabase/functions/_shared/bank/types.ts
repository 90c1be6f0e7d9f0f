// What the app and the server tell each other of the bank feed. Amounts are whole cents, days "YYYY-MM-DD".

export const MATCH_ACTIONS = [
  'auto_confirmed',
  'confirmed',
  'waiting',
  'ignored',
  'best_guess',
  'review',
] as const;
export type MatchAction = (typeof MATCH_ACTIONS)[number];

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

/** Where the page on which an owner links a bank leads back to, with `result` "success" or "cancel". */
export const BANK_RETURN_LINK = 'tavrel://bank-return';

/**
 * Begins the linking of a bank. Australian banks have a page, `auth_url`. American ones have the processor's sheet, which
 * a phone shows with the key and secret; `auth_url` is then its page for browsers, where there is one.
 */
export interface BankLinkStart {
  session_id: string;
  auth_url?: string;
  publishable_key?: string;
  client_secret?: string;
}

/** A linked bank account. */
export interface BankConnection {
  id: string;
  status: 'active' | 'inactive' | 'disconnected';
  institution_name: string | null;
  display_name: string | null;
  last4: string | null;
  balance_current_cents: number | null;
  last_synced_at: string | null;
  /** "incomplete" while history is still arriving, which is no error. */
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
  /** False for a test bank, whose lines pay nothing. */
  canSettle: boolean;
  /** Lines that were matched by themselves since the owner last looked. */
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
  /** Without a card fee that is passed on. Differences are measured against it. */
  faceCents?: number;
  currency: string;
  status: string;
  issuedDate: string | null;
  createdDate: string;
  discountable: boolean;
  taxed: boolean;
  unitLines: boolean;
}

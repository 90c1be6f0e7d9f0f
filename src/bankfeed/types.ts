import type { DifferenceKind, MatchAction, MatchReason } from '../../supabase/functions/_shared/bank/types';

// What the bank feed's screens and their samples work with. Amounts are whole cents, days "YYYY-MM-DD".

/** A line of the bank feed: money in or out. */
export interface FeedPayment {
  id: string;
  description: string;
  /** Below 0 for money out. */
  amountMinor: number;
  currency: string;
  /** Null while the line is pending. */
  date: string | null;
  status: 'posted' | 'pending';
  action: MatchAction;
  reason: MatchReason;
  /** The invoices that the line paid, or may have paid. */
  invoiceIds: string[];
  /** How the gap between the line and its invoice was booked. */
  differenceKind: DifferenceKind | null;
  differenceMinor: number | null;
}

/** An invoice that a line paid, or may pay. */
export interface FeedInvoice {
  id: string;
  /** Empty without a client. */
  clientId: string;
  clientName: string;
  number: number | null;
  /** What the client is asked for. */
  amountMinor: number;
  /** Without the card fee that the client pays. Differences are measured against this amount. */
  faceMinor: number;
  currency: string;
  status: 'paid' | 'sent';
  /** Empty if unknown. */
  issuedAt: string;
  createdAt: string;
  discountable: boolean;
  taxed: boolean;
  unitLines: boolean;
}

/** The match of a line with its one invoice. */
export interface FeedAllocation {
  id: string;
  paymentId: string;
  invoiceId: string;
  /** "undone" only occurs in the American sample feed. */
  status: 'confirmed' | 'undone';
  createdAt: string;
  reason: MatchReason;
  auto: boolean;
}

import type {
  MatchCandidate,
  MatchInvoice,
  PayerAliases,
  ShortChoice,
  ShortRule,
  StatementCredit,
} from './types.ts';

// A payment that is less than its invoice.

export const isShortChoice = (value: unknown): value is ShortChoice =>
  value === 'full' || value === 'discount';

/** At least 40 % of the face. */
export const shortEnough = (received: number, face: number): boolean =>
  received > 0 && received < face && received * 5 >= face * 2;

export function shortEligible(
  _credit: StatementCredit,
  _invoices: MatchInvoice[],
  _excluded: string[] = [],
): MatchInvoice[] {
  throw new Error('Not built yet');
}

export function shortCandidates(
  _credit: StatementCredit,
  _openInvoices: MatchInvoice[],
  _payerAliases: PayerAliases,
  _shortRules: ShortRule[],
  _excluded: string[] = [],
): MatchCandidate[] {
  throw new Error('Not built yet');
}

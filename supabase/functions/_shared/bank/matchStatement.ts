import type { MatchInvoice, PayerAliases, ShortRule, StatementCredit, StatementMatch } from './types.ts';

/**
 * Sorts a statement's credits by what is to happen with them. `recorded` and `exclusions` go by fingerprint: what was
 * recorded before, and which invoices the owner said a credit didn't pay. Without `shortRules` (false), payments that are
 * less than their invoice aren't proposed.
 */
export function matchStatement(
  _credits: StatementCredit[],
  _openInvoices: MatchInvoice[],
  _paidInvoices: MatchInvoice[],
  _payerAliases: PayerAliases,
  _allowAutomatic: boolean,
  _recorded: Record<string, boolean>,
  _shortRules: ShortRule[] | false = [],
  _exclusions: Record<string, string[]> = {},
): StatementMatch {
  throw new Error('Not built yet');
}

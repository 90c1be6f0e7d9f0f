import { normalizePayer } from '../bank/payerText.ts';
import { SETTLED_ACTIONS, type StatementCredit } from '../bank/types.ts';
import { daysAfter, daysApart } from '../businessDay.ts';
import { toCents } from '../money.ts';
import type { FinanceCaller } from './financeCaller.ts';

// Deposits in a statement that have already paid an invoice through a linked bank's feed.

/** Banks may date the same deposit differently in their exports and in the feed. */
const SAME_DEPOSIT_DAYS = 3;

export interface SettledLine {
  id: string;
  description: string;
  amount_cents: number;
  posted_on: string;
}

/** The feed's lines that have paid invoices, from shortly before `day` on. */
export async function settledLines(
  { server, business }: Pick<FinanceCaller, 'server' | 'business'>,
  day: string,
): Promise<SettledLine[]> {
  const { data } = await server
    .from('bank_feed_transactions')
    .select('id, description, amount_cents, posted_on')
    .eq('user_id', business.id)
    .in('match_action', SETTLED_ACTIONS)
    .gte('posted_on', daysAfter(day, -SAME_DEPOSIT_DAYS))
    .order('posted_on')
    .throwOnError();
  return data as SettledLine[];
}

export const isSameDeposit = (credit: StatementCredit, line: SettledLine): boolean =>
  toCents(credit.amount) === line.amount_cents &&
  daysApart(credit.date, line.posted_on) <= SAME_DEPOSIT_DAYS &&
  normalizePayer(credit.description) === normalizePayer(line.description);

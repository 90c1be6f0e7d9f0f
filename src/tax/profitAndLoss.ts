import { round2Money } from '@/core/money';
import { capitalized } from '@/i18n/capitalized';
import type { TaxConfig } from '@/i18n/tax';
import { type Costed, countedWithCost } from '../../supabase/functions/_shared/expenses';
import {
  isCrewPayCategory,
  normaliseCategory,
  payNotInExpenses,
  crewPayExpenses,
} from '../../supabase/functions/_shared/hours/crewPay';
import { sumOf } from '../../supabase/functions/_shared/hours/sections';
import { lacksAmount } from './summaries';
import type { IncomeStats, PnlCrew, PnlExpenseLine, ProfitAndLoss, ReportExpense, TaxReport } from './types';

/** "Contract labor" for "contract_labor" */
export function humaniseCategory(key: string | null | undefined): string {
  return capitalized((key ?? '').replaceAll('_', ' ').trim());
}

export interface ProfitAndLossInput {
  income: IncomeStats;
  expenses: readonly ReportExpense[];
  cfg: TaxConfig;
  isRegistered: boolean;
  crewEstimate: TaxReport['crew'];
  crewUnavailable: boolean;
  /** Whether the estimate counts as a cost. */
  includeCrewEstimate: boolean;
}

export function buildProfitAndLoss(input: ProfitAndLossInput): ProfitAndLoss {
  const { income, cfg, isRegistered } = input;
  const expenses = countedWithCost(input.expenses, cfg, isRegistered);
  const others = expenses.filter(({ category }) => !isCrewPayCategory(category));
  const grouped = others.some(({ category }) => normaliseCategory(category));
  const expenseLines = linesOf(others, grouped);
  const expensesTotal = round2Money(sumOf(expenseLines, ({ amount }) => amount));
  const crew = crewCost(crewPayExpenses(expenses), input);

  const [net, cardFees] = [round2Money(income.net), round2Money(income.totalFees)];
  const refunds = round2Money(income.refundGross - income.refundGst);
  return {
    income: round2Money(net + refunds),
    refunds,
    grossReceived: round2Money(income.gross),
    taxCollected: round2Money(income.gst),
    provincialTax: income.provincialTax,
    cardFees,
    grouped,
    expenseLines,
    expensesTotal,
    expenseCount: others.length,
    expensesMissingAmount: expenses.filter(lacksAmount).length,
    crew,
    complete: !crew.unavailable && !crew.missingRateNames.length,
    netProfit: round2Money(net - cardFees - expensesTotal - crew.amount),
  };
}

/** A line for each category, the dearest first. Expenses without a category come last. */
function linesOf(expenses: readonly Costed<ReportExpense>[], grouped: boolean): PnlExpenseLine[] {
  const lines = new Map<string | null, PnlExpenseLine>();
  for (const { category, cost } of expenses) {
    const key = grouped ? normaliseCategory(category) : null;
    const line = lines.get(key) ?? { key, raw: key && category!.trim(), amount: 0, count: 0 };
    lines.set(key, { ...line, amount: line.amount + cost, count: line.count + 1 });
  }
  return [...lines.values()]
    .map((line) => ({ ...line, amount: round2Money(line.amount) }))
    .sort((a, b) => Number(a.key === null) - Number(b.key === null) || b.amount - a.amount);
}

function crewCost(payExpenses: readonly Costed<ReportExpense>[], input: ProfitAndLossInput): PnlCrew {
  const { crewEstimate, crewUnavailable, includeCrewEstimate } = input;
  const open = crewEstimate?.members ? payNotInExpenses(crewEstimate.members, payExpenses) : crewEstimate;
  const actual = round2Money(sumOf(payExpenses, ({ cost }) => cost));
  const estimate = open?.total ?? 0;
  return {
    source: actual > 0 ? (open ? 'mixed' : 'actual') : open ? 'estimate' : 'none',
    amount: round2Money(actual + (includeCrewEstimate ? estimate : 0)),
    actual,
    estimate,
    excluded: !!open && !includeCrewEstimate,
    members: open?.members ?? [],
    missingRateNames: open?.missingRateNames ?? [],
    unavailable: crewUnavailable,
  };
}

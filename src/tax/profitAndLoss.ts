import { monthOf } from '@/core/businessDay';
import { readAmount, round2Money } from '@/core/money';
import type { Expense } from '@/expenses/types';
import { buildSections, payOf, sumOf } from '@/hours/sections';
import type { ClockEntry, TimesheetJob, TimesheetMember, TimesheetSection } from '@/hours/types';
import { capitalized } from '@/i18n/capitalized';
import type { TaxConfig } from '@/i18n/tax';
import { withoutAccents } from '../../supabase/functions/_shared/bank/payerText';
import { expenseClaimableTax } from './claimableTax';
import { countedExpenses, lacksAmount } from './summaries';
import type {
  CrewEstimate,
  CrewMemberPay,
  CrewMonth,
  IncomeStats,
  PnlCrew,
  PnlExpenseLine,
  ProfitAndLoss,
} from './types';

// Pay of the crew, in our categories and in the words that people type or import, without their accents
const WAGES = 'wages wage salaries salary payroll salarios salario sueldos sueldo nomina mano_de_obra'.split(
  ' ',
);
const SUBCONTRACTORS = (
  'contract_labor contract_labour contractor contractors subcontractor subcontractors contratistas contratista ' +
  'subcontratistas'
).split(' ');

/** "Mano de obra" and "mano-de-óbra" are both "mano_de_obra". Null for a text without plain letters or digits. */
export function normaliseCategory(value: string | null | undefined): string | null {
  const words = withoutAccents(value)
    .toLowerCase()
    .match(/[a-z0-9]+/g);
  return words && words.join('_');
}

const isSubcontractor = (category: string | null): boolean =>
  SUBCONTRACTORS.includes(normaliseCategory(category) ?? '');

export const isCrewPayCategory = (value: string | null | undefined): boolean =>
  [...WAGES, ...SUBCONTRACTORS].includes(normaliseCategory(value) ?? '');

/** "Contract labor" for "contract_labor" */
export function humaniseCategory(key: string | null | undefined): string {
  return capitalized((key ?? '').replaceAll('_', ' ').trim());
}

/** What the recorded hours of all but the owner cost at their hourly rates; null for a business without a crew. */
export function estimateCrewPay(
  members: readonly TimesheetMember[],
  jobs: readonly TimesheetJob[],
  entries: readonly ClockEntry[],
  ownerId: string,
  isCounted?: (day: string) => boolean,
): CrewEstimate | null {
  const crew = members.filter((member) => member.user_id !== ownerId);
  if (!crew.length) return null;
  return estimateOf(
    buildSections(crew, jobs, entries, [], undefined, isCounted)
      .filter((section) => section.totalPayHours > 0)
      .map(memberPay),
  );
}

const estimateOf = (members: CrewMemberPay[]): CrewEstimate => ({
  total: round2Money(sumOf(members, ({ pay }) => pay)),
  members,
  missingRateNames: members.flatMap(({ name, months }) =>
    months.some(({ pay }) => pay === null) ? name : [],
  ),
});

function memberPay({ userId, displayName, days }: TimesheetSection): CrewMemberPay {
  const months = [...new Set(days.map(({ date }) => monthOf(date)))]
    .map((month): CrewMonth => {
      const ofMonth = days.filter(({ date }) => monthOf(date) === month);
      const pay = payOf(ofMonth);
      const hours = round2Money(sumOf(ofMonth, ({ payHours }) => payHours));
      return { month, hours, pay: pay === null ? null : round2Money(pay) };
    })
    .filter(({ hours }) => hours > 0);
  return { userId, name: displayName, ...totalsOf(months), months };
}

export interface ProfitAndLossInput {
  income: IncomeStats;
  expenses: readonly Expense[];
  cfg: TaxConfig;
  isRegistered: boolean;
  crewEstimate: CrewEstimate | null;
  crewUnavailable: boolean;
  /** Whether the estimate counts as a cost. */
  includeCrewEstimate: boolean;
}

export function buildProfitAndLoss(input: ProfitAndLossInput): ProfitAndLoss {
  const { income, cfg, isRegistered } = input;
  const expenses = countedExpenses(input.expenses).map((expense) => ({
    ...expense,
    cost: readAmount(expense.amount) - expenseClaimableTax(expense, cfg, isRegistered),
  }));
  const others = expenses.filter(({ category }) => !isCrewPayCategory(category));
  const grouped = others.some(({ category }) => normaliseCategory(category));
  const expenseLines = linesOf(others, grouped);
  const expensesTotal = round2Money(sumOf(expenseLines, ({ amount }) => amount));
  const crew = crewCost(
    expenses.filter(({ category, cost }) => isCrewPayCategory(category) && cost > 0),
    input,
  );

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

/** What an expense costs without the tax that is claimed back. */
type CostedExpense = Expense & { cost: number };

/** A line for each category, the dearest first; those without one come last. */
function linesOf(expenses: readonly CostedExpense[], grouped: boolean): PnlExpenseLine[] {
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

/**
 * Pay that was entered as an expense takes the place of that month's estimate: of the one member whom it names, else
 * of the whole crew. A subcontractor's bill that names no member may be for other work: it takes the place of no more
 * than its own amount.
 */
function crewCost(payExpenses: readonly CostedExpense[], input: ProfitAndLossInput): PnlCrew {
  const { crewEstimate, crewUnavailable, includeCrewEstimate } = input;
  const members = crewEstimate?.members ?? [];
  const covered = new Set<string>();
  const billed = new Map<string, number>();
  for (const expense of payExpenses) {
    const month = monthOf(expense.date_incurred);
    const named = memberNamedOn(expense, members);
    if (named || !isSubcontractor(expense.category)) covered.add(coverage(month, named));
    else billed.set(month, (billed.get(month) ?? 0) + expense.cost);
  }
  const open = members.map((member) => ({
    ...member,
    months: member.months.filter(
      ({ month }) => !covered.has(coverage(month)) && !covered.has(coverage(month, member.userId)),
    ),
  }));
  const allMonths = open.flatMap(({ months }) => months);
  const uncovered = estimateOf(
    open.flatMap((member) => {
      const months = member.months
        .map((own) => {
          const ofMonth = allMonths.filter(({ month }) => month === own.month);
          return lessBilled(
            own,
            billed.get(own.month) ?? 0,
            sumOf(ofMonth, ({ pay }) => pay),
          );
        })
        .filter(({ hours }) => hours > 0);
      return months.length ? { ...member, ...totalsOf(months), months } : [];
    }),
  );

  const actual = round2Money(sumOf(payExpenses, ({ cost }) => cost));
  const hasEstimate = uncovered.members.length > 0;
  const excluded = hasEstimate && !includeCrewEstimate;
  return {
    source: actual > 0 ? (hasEstimate ? 'mixed' : 'actual') : hasEstimate ? 'estimate' : 'none',
    amount: round2Money(actual + (excluded ? 0 : uncovered.total)),
    actual,
    estimate: uncovered.total,
    excluded,
    members: uncovered.members,
    missingRateNames: uncovered.missingRateNames,
    unavailable: crewUnavailable,
  };
}

/** What a member's month keeps, when a part of the whole crew's pay was billed. */
function lessBilled(own: CrewMonth, billed: number, wholePay: number): CrewMonth {
  if (!billed || own.pay === null) return own;
  const share = Math.max(0, 1 - billed / wholePay);
  return { ...own, hours: round2Money(own.hours * share), pay: round2Money(own.pay * share) };
}

const coverage = (month: string, userId = 'everybody') => `${month} ${userId}`;

const totalsOf = (months: readonly CrewMonth[]): Pick<CrewMemberPay, 'hours' | 'pay'> => ({
  hours: round2Money(sumOf(months, ({ hours }) => hours)),
  pay: months.every(({ pay }) => pay === null) ? null : round2Money(sumOf(months, ({ pay }) => pay)),
});

/** Shorter names are too often a part of other words, or words themselves. */
const SHORTEST_NAME = 3;

/** The user id of the one member whose name the expense has as a word; none when there are several. */
function memberNamedOn(
  { description, vendor }: Expense,
  members: readonly CrewMemberPay[],
): string | undefined {
  const text = `${description ?? ''} ${vendor ?? ''}`.toLowerCase();
  const named = members.filter(({ name }) => {
    const word = name.trim().toLowerCase();
    if (word.length < SHORTEST_NAME) return false;
    const literally = word.replace(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`);
    return new RegExp(String.raw`(^|\P{L})${literally}(?!\p{L})`, 'u').test(text);
  });
  return named.length === 1 ? named[0]!.userId : undefined;
}

import { withoutAccents } from '../bank/payerText.ts';
import { monthOf } from '../businessDay.ts';
import type { Costed } from '../expenses.ts';
import { round2Money } from '../money.ts';
import { shortMemberName } from '../names.ts';
import { buildSections, payOf, sumOf } from './sections.ts';
import type { ClockEntry, TimesheetJob, TimesheetMember, TimesheetSection } from './types.ts';

export interface CrewMonth {
  /** "2025-04" */
  month: string;
  hours: number;
  /** Null when some of its hours have no rate. */
  pay: number | null;
}

export interface CrewMemberPay {
  userId: string;
  name: string;
  hours: number;
  /** The sum of the months whose pay is known; null if there are none. */
  pay: number | null;
  /** The earliest first. */
  months: CrewMonth[];
}

/** What the crew's recorded hours cost at their hourly rates. */
export interface CrewEstimate {
  total: number;
  members: CrewMemberPay[];
  missingRateNames: string[];
}

/** The part of the estimate that isn't entered as an expense yet, for a reader who may not see anybody's hours. */
export interface PayNotInExpenses extends Omit<CrewEstimate, 'members'> {
  members?: undefined;
}

// Names of categories for crew pay, without accents: ours, and those that people type or import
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

type CostedExpense = Costed<{
  category: string | null;
  description: string | null;
  vendor: string | null;
  date_incurred: string;
}>;

export const crewPayExpenses = <Item extends CostedExpense>(expenses: readonly Item[]): Item[] =>
  expenses.filter(({ category, cost }) => isCrewPayCategory(category) && cost > 0);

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

/**
 * Returns the part of the estimate that isn't entered as an expense yet, or null.
 * An expense that names one member replaces this member's estimate for the month.
 * Any other expense replaces the whole crew's estimate for the month. But if it is a subcontractor's bill, it may be
 * for other work, so it only takes its own amount off that estimate.
 */
export function payNotInExpenses(
  members: readonly CrewMemberPay[],
  payExpenses: readonly CostedExpense[],
): CrewEstimate | null {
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
  const left = open.flatMap((member) => {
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
  });
  return left.length ? estimateOf(left) : null;
}

/** A member's month, less its share of what was billed for the whole crew. */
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

/** Shorter names are too often ordinary words. */
const SHORTEST_NAME = 3;
/** First names that are also months: "Wages June" can be the whole crew's wages for June. */
const MONTH = /^(?:jan|april|may|june?|august|abril|julio)$/i;

/** The user id of the member whom the expense names; undefined if it names several. */
function memberNamedOn(
  { category, description, vendor, date_incurred }: CostedExpense,
  members: readonly CrewMemberPay[],
): string | undefined {
  const text = `${description ?? ''} ${vendor ?? ''}`.toLowerCase();
  const isInText = (name: string) => {
    const word = name.trim().toLowerCase();
    if (word.length < SHORTEST_NAME) return false;
    const literally = word.replace(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`);
    return new RegExp(String.raw`(^|\P{L})${literally}(?!\p{L})`, 'u').test(text);
  };
  const inFull = members.filter(({ name }) => isInText(name));
  const byFirstName = members.filter(({ name }) => isInText(shortMemberName(name)));
  // Of two members called Tess, one may have left before the other came. The last wages can follow in a later month.
  const inMonth = byFirstName.filter(({ months }) =>
    months.some(({ month }) => month === monthOf(date_incurred)),
  );
  const paid = inMonth.length ? inMonth : byFirstName.slice(0, 1);
  // For wages, "Tess" is enough for Tess Moroney. But a subcontractor may be another Tess.
  const named = inFull.length || isSubcontractor(category) ? inFull : paid;
  const [member, ...others] = named;
  const isMonth = !inFull.length && MONTH.test(shortMemberName(member?.name));
  return others.length || isMonth ? undefined : member?.userId;
}

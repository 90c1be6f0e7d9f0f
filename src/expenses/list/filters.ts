import { getBusinessDateOffset, getBusinessToday, toDateKey } from '@/core/businessDay';
import { twoDecimals } from '@/core/money';
import { getDateRangeForPeriod, getQuarterDates, type ListPeriod, QUARTER_FILTERS } from '@/tax/periods';
import { categoryLabel } from '@/tax/expenseCategories';
import type { Expense } from '../types';

/** Category filters for all expenses, and for those without a category. */
export const ANY_CATEGORY = 'all';
export const UNCATEGORISED = 'uncategorised';

export interface ExpenseFilters {
  period: ListPeriod;
  /** A category's key, or one of the two above. */
  category: string;
  search: string;
}

/** The days of a period. The last 30 days end on the business's day, which may differ from the phone's. */
export function daysOf(period: ListPeriod, fyStartMonth: number) {
  if (period === '30days') {
    const today = getBusinessToday();
    return { start: midnightOf(getBusinessDateOffset(today, -29)), end: midnightOf(today) };
  }
  const quarter = QUARTER_FILTERS.findIndex((id) => id === period);
  return quarter < 0 ? getDateRangeForPeriod(period, fyStartMonth) : getQuarterDates(quarter, fyStartMonth);
}

const midnightOf = (day: string) => new Date(`${day}T00:00`);

export function filterExpenses(
  expenses: readonly Expense[],
  { period, category, search }: ExpenseFilters,
  fyStartMonth: number,
): Expense[] {
  const { start, end } = daysOf(period, fyStartMonth);
  const [first, last] = start ? [toDateKey(start), toDateKey(end)] : [null, null];
  const wanted = search.trim().toLowerCase();
  return expenses.filter(
    (expense) =>
      (!first || (first <= expense.date_incurred && expense.date_incurred <= last)) &&
      (category === ANY_CATEGORY || (expense.category || UNCATEGORISED) === category) &&
      (!wanted || textsOf(expense).some((text) => text.toLowerCase().includes(wanted))),
  );
}

/** What the search looks through. */
const textsOf = ({ description, vendor, category, amount }: Expense): string[] => [
  description ?? '',
  vendor ?? '',
  category ? categoryLabel(category) : '',
  amount === null ? '' : twoDecimals(amount),
];

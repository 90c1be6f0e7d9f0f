import { getBusinessToday, toDateKey } from '@/core/businessDay';
import { dayInWords } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { getLanguage, t } from '@/i18n/messages';

// The financial year and its quarters, for reports and money lists. `startMonth` is the year's first month: 1 is
// January. Periods begin on the 1st of a month, even in GB, whose tax year begins on 6 April.

/** The first and last day, at midnight in the phone's time zone. `toDateKey` turns them into days. */
export interface Period {
  start: Date;
  end: Date;
  label: string;
}

/** Null `start` and `end` mean all time. */
export type PeriodRange = Period | { start: null; end: null; label: string };

export interface PeriodFilter<Id extends string> {
  id: Id;
  label: string;
}

export const QUARTER_FILTERS = ['q1', 'q2', 'q3', 'q4'] as const;
export type ListPeriod = '30days' | 'this_fy' | 'last_fy' | (typeof QUARTER_FILTERS)[number] | 'all';
export type TaxPeriod = 'this_quarter' | 'last_quarter' | 'this_fy' | 'last_fy' | 'all';

export const QUARTERS = ['Q1', 'Q2', 'Q3', 'Q4'] as const;
export type Quarter = (typeof QUARTERS)[number];

const JULY = 7;

/** The year in which the business's current financial year began, and how many whole months of it have passed. */
function placeInYear(startMonth: number) {
  const [year, month] = getBusinessToday().split('-').map(Number) as [number, number];
  return { startYear: month < startMonth ? year - 1 : year, monthsPassed: (month - startMonth + 12) % 12 };
}

/** `monthsIn` counts from the start of the current financial year, and is negative for what came before. */
function monthsOfYear(startMonth: number, monthsIn: number, length: number) {
  const { startYear } = placeInYear(startMonth);
  const first = startMonth - 1 + monthsIn;
  return { start: new Date(startYear, first, 1), end: new Date(startYear, first + length, 0) };
}

/** The label has the year in which the financial year ends: "FY26". */
function getFinancialYearDates(yearsBack = 0, startMonth = JULY): Period {
  const { start, end } = monthsOfYear(startMonth, -12 * yearsBack, 12);
  return { start, end, label: `FY${String(end.getFullYear()).slice(-2)}` };
}

/**
 * `index` 0 is the current financial year's first quarter, and -1 the quarter before it. For a quarter that hasn't
 * begun, returns last year's.
 */
export function getQuarterDates(index: number, startMonth = JULY): Period {
  const begun = index > currentQuarterIndex(startMonth) ? index - 4 : index;
  return { ...monthsOfYear(startMonth, 3 * begun, 3), label: QUARTERS.at(index)! };
}

export const getQuarterRange = (quarter: Quarter, startMonth = JULY): Period =>
  getQuarterDates(QUARTERS.indexOf(quarter), startMonth);

const currentQuarterIndex = (startMonth: number) => Math.floor(placeInYear(startMonth).monthsPassed / 3);

export const getCurrentQuarter = (startMonth = JULY): Quarter => QUARTERS[currentQuarterIndex(startMonth)]!;

export const getPreviousQuarter = (startMonth = JULY): Quarter =>
  QUARTERS.at(currentQuarterIndex(startMonth) - 1)!;

export function getDateRangeForPeriod(id: TaxPeriod | ListPeriod, startMonth = JULY): PeriodRange {
  if (id === 'this_quarter') return getQuarterDates(currentQuarterIndex(startMonth), startMonth);
  if (id === 'last_quarter') return getQuarterDates(currentQuarterIndex(startMonth) - 1, startMonth);
  if (id === 'this_fy') return getFinancialYearDates(0, startMonth);
  if (id === 'last_fy') return getFinancialYearDates(1, startMonth);
  return { start: null, end: null, label: t('tax.allTime') };
}

/** "Q1 (Jul-Sep)" */
function getQuarterLabel(index: number, startMonth: number): string {
  // Australian and British English write "Sept" instead of "Sep".
  const locale = getLanguage() === 'en' ? 'en-US' : getDateLocale();
  const monthName = (monthsIn: number) =>
    dayInWords(toDateKey(new Date(2000, startMonth - 1 + monthsIn, 1)), { month: 'short' }, locale);
  return t('tax.quarterLabel', { n: index + 1, start: monthName(3 * index), end: monthName(3 * index + 2) });
}

/** The periods that money lists offer. `getDateRangeForPeriod` knows neither "30days" nor the quarters. */
export const getFilterOptions = (startMonth = JULY): PeriodFilter<ListPeriod>[] => [
  { id: '30days', label: t('tax.last30Days') },
  { id: 'this_fy', label: t('tax.thisFinYear') },
  { id: 'last_fy', label: t('tax.lastFinYear') },
  ...QUARTER_FILTERS.map((id, index) => ({ id, label: getQuarterLabel(index, startMonth) })),
  { id: 'all', label: t('tax.allTime') },
];

export const getTaxPeriodOptions = (): PeriodFilter<TaxPeriod>[] => [
  { id: 'this_quarter', label: t('tax.thisQuarter') },
  { id: 'last_quarter', label: t('tax.lastQuarter') },
  { id: 'this_fy', label: t('tax.thisFY') },
  { id: 'last_fy', label: t('tax.lastFY') },
  { id: 'all', label: t('tax.allTime') },
];

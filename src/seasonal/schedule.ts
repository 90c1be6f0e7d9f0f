import { Temporal } from 'temporal-polyfill';
import { getBusinessDateOffset, isIsoDay } from '@/core/businessDay';
import { FREQUENCY_DAYS } from '@/jobs/frequencies';

// Calculates a season from its first visit, its frequency and a rough finish. The database calculates the same at the
// booking, and refuses other figures.

const SEASON_QUICK_PICK_MONTHS = [3, 6, 9] as const;
const DEFAULT_SEASON_MONTHS = 6;
const MAX_SEASON_DAYS = 365;
const MAX_SEASON_VISITS = 366;

/** The day of the month on which a season is billed. */
export type BillingDay = 1 | 15;

export interface SeasonVisits {
  visits: number;
  lastVisit: string;
}

export interface BillingSchedule {
  /** How many monthly bills there are. */
  totalPayments: number;
  /** For every bill except the last. */
  monthlyAmountCents: number;
  seasonTotalCents: number;
  firstBillingDate: string;
  lastBillingDate: string;
  /** What is left for the last bill. The other bills are rounded up, so this can be 0 or less. */
  lastBillCents: number;
}

export interface SeasonReview extends BillingSchedule, SeasonVisits {
  visitPriceCents: number;
}

export interface SeasonQuickPick {
  months: (typeof SEASON_QUICK_PICK_MONTHS)[number];
  date: string;
  visits: number;
}

export type SeasonProblem = 'too_long' | 'too_small' | 'billed_late';

export interface SeasonChoices {
  firstVisit: string;
  frequency: Text;
  finish: Text;
  visitPriceCents: number;
  billingDay: BillingDay;
}

type Text = string | null | undefined;

const addMonths = (day: string, months: number): string =>
  Temporal.PlainDate.from(day).add({ months }).toString();

/** The days from one visit to the next: a week for a frequency that isn't known. */
export const cadenceDays = (frequency: Text): number =>
  (frequency && Object.hasOwn(FREQUENCY_DAYS, frequency) && FREQUENCY_DAYS[frequency]) || 7;

const dayOfVisit = (firstVisit: string, visit: number, daysApart: number): string =>
  getBusinessDateOffset(firstVisit, (visit - 1) * daysApart);

/** The visits up to and including the finish: at least one. */
export function deriveSeasonVisits(firstVisit: Text, frequency: Text, finish: Text): SeasonVisits | null {
  if (!isIsoDay(firstVisit) || !isIsoDay(finish)) return null;
  const daysApart = cadenceDays(frequency);
  const days = Math.max(Temporal.PlainDate.from(firstVisit).until(finish).days, 0);
  const visits = Math.floor(days / daysApart) + 1;
  return { visits, lastVisit: dayOfVisit(firstVisit, visits, daysApart) };
}

export const lastVisitDate = (firstVisit: Text, frequency: Text, visits: number): string | null =>
  isIsoDay(firstVisit) && visits >= 1 ? dayOfVisit(firstVisit, visits, cadenceDays(frequency)) : null;

export function seasonQuickPicks(firstVisit: Text, frequency: Text): SeasonQuickPick[] {
  if (!isIsoDay(firstVisit)) return [];
  return SEASON_QUICK_PICK_MONTHS.map((months) => {
    const date = addMonths(firstVisit, months);
    return { months, date, visits: deriveSeasonVisits(firstVisit, frequency, date)?.visits ?? 1 };
  });
}

export const quickPickFor = (picks: readonly SeasonQuickPick[], finish: Text): SeasonQuickPick | null =>
  picks.find(({ date }) => date === finish) ?? null;

export const defaultSeasonFinish = (firstVisit: Text): string | null =>
  isIsoDay(firstVisit) ? addMonths(firstVisit, DEFAULT_SEASON_MONTHS) : null;

export const latestSeasonFinish = (firstVisit: Text): string | null =>
  isIsoDay(firstVisit) ? getBusinessDateOffset(firstVisit, MAX_SEASON_DAYS) : null;

/** A bill on each billing day from the first visit to the last. If there is none, one bill on the next billing day. */
export function computeBillingSchedule(
  firstVisit: string,
  billingDay: BillingDay,
  visits: number,
  daysApart: number,
  visitPriceCents: number,
): BillingSchedule {
  const lastVisit = dayOfVisit(firstVisit, visits, daysApart);
  const inFirstMonth = Temporal.PlainDate.from(firstVisit).with({ day: billingDay }).toString();
  const firstBillingDate = inFirstMonth < firstVisit ? addMonths(inFirstMonth, 1) : inFirstMonth;
  const { months } = Temporal.PlainDate.from(firstBillingDate).until(lastVisit, { largestUnit: 'month' });
  const totalPayments = Math.max(months, 0) + 1;

  const seasonTotalCents = visitPriceCents * visits;
  const monthlyAmountCents = Math.ceil(seasonTotalCents / totalPayments);
  return {
    totalPayments,
    monthlyAmountCents,
    seasonTotalCents,
    firstBillingDate,
    lastBillingDate: addMonths(firstBillingDate, totalPayments - 1),
    lastBillCents: seasonTotalCents - monthlyAmountCents * (totalPayments - 1),
  };
}

/** Null without a valid `firstVisit` and `finish`. */
export function seasonReview(choices: SeasonChoices): SeasonReview | null {
  const { firstVisit, frequency, finish, visitPriceCents, billingDay } = choices;
  const season = deriveSeasonVisits(firstVisit, frequency, finish);
  if (!season) return null;
  const daysApart = cadenceDays(frequency);
  const bills = computeBillingSchedule(firstVisit, billingDay, season.visits, daysApart, visitPriceCents);
  return { ...bills, ...season, visitPriceCents };
}

/** Why a season can be neither offered nor booked. */
export function seasonProblem(
  review: SeasonVisits & Omit<BillingSchedule, 'monthlyAmountCents' | 'lastBillingDate'>,
  today: string,
  firstVisit: Text,
  finish?: Text,
): SeasonProblem | null {
  const latest = latestSeasonFinish(firstVisit);
  const endsTooLate = !!latest && (review.lastVisit > latest || (!!finish && finish > latest));
  if (review.visits > MAX_SEASON_VISITS || endsTooLate) return 'too_long';
  if (review.seasonTotalCents < review.totalPayments || review.lastBillCents <= 0) return 'too_small';
  // The bills of past months would all be sent and charged at once.
  return review.firstBillingDate < today ? 'billed_late' : null;
}

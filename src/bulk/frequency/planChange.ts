/*
 * Works out, without saving anything, where the next visits of the selected series should go. Two
 * workloads carry the calculation: `before` stays as booked, while the selected series are taken
 * out of `after` and put back one by one on their cheapest free date. Each placement changes what
 * the next series finds, so the order matters. A recheck then undoes placements that collide with
 * series left as booked, and the difference between the workloads gives the changed days.
 */
import { USUAL_DAY_MINUTES } from '@/scheduling/capacity';
import { dateOf, dayNumber, weekdayOf } from './dayNumbers';
import { compareTexts } from '@/core/compareTexts';
import { compareNames } from '../../../supabase/functions/_shared/names';
import { peopleOf } from '@/jobs/crewOf';
import { dateOptions, endsBefore, firstDate, type FirstDate } from './firstDate';
import { intervalDays } from './intervals';
import { crewAt, minutesAt } from './seriesVisits';
import type {
  DateRule,
  FrequencyChangeBook,
  FrequencyChangeCandidate,
  FrequencyChangeDayLoad,
  FrequencyChangePlan,
  FrequencyChangePlanItem,
} from './types';
import { lockedStart, Workload, type Visit } from './workload';

/**
 * Booked and planned visits must be cut off at the same day, or days beyond it would seem to
 * change.
 */
const PLAN_WINDOW_DAYS = 56;
/**
 * Stands in when the target has no known interval. The step must be above 0, or the loop in
 * `plannedVisits` wouldn't move on.
 */
const DEFAULT_STEP_DAYS = 14;
const RECHECK_PASSES = 5;
// Possible dates are compared by their cost: the work minutes on the series' fullest day, plus these extra costs.
const COST_OF_OVERFLOW_MINUTE = 100;
/**
 * Each option further from the first must save more than 30 minutes on the fullest day. With 120
 * minutes on the first date, a date with 60 wins at 60 + 30 = 90, but one with 90 only ties, and
 * the first date stays.
 */
const COST_OF_WEEK_AWAY = 30;

/** A series with the dates that its next visit may take. */
interface Choice {
  candidate: FrequencyChangeCandidate;
  first: FirstDate;
  /**
   * The order counts: the position in this list is charged as weeks away from the first date.
   */
  options: string[];
}

/**
 * Keeps the visits next to the item, so that the recheck can take exactly these out of the
 * workload again.
 */
interface Placed {
  item: FrequencyChangePlanItem;
  visits: Visit[];
}

const byClient = (a: Pick<Choice, 'candidate'>, b: Pick<Choice, 'candidate'>) =>
  compareNames(a.candidate.client_name ?? '', b.candidate.client_name ?? '');
/**
 * Series with few options go first, as a flexible one can still move aside later.
 */
const leastChoiceFirst = (a: Choice, b: Choice) =>
  a.options.length - b.options.length || compareTexts(a.first.date, b.first.date) || byClient(a, b);

/** Plans the selected series' next dates under the new frequency. `picks` are the user's dates, by head job id. */
export function planChange(
  book: FrequencyChangeBook,
  selected: readonly FrequencyChangeCandidate[],
  target: string,
  rule: DateRule,
  ownerId: string,
  picks: Readonly<Record<string, string>> = {},
): FrequencyChangePlan {
  // Visits outside any series are filed under null. No candidate has that key, so they stay in
  // both workloads.
  const booked = bookedBySeries(book, ownerId);
  const bookedOf = (series: FrequencyChangeCandidate) => booked.get(series.head_job_id) ?? [];
  const before = new Workload();
  const after = new Workload();
  for (const visits of booked.values()) {
    before.add(visits);
    after.add(visits);
  }

  const ends: FrequencyChangePlan['ends'] = [];
  const choices: Choice[] = [];
  for (const candidate of selected) {
    const first = firstDate(candidate, target, rule, book);
    // An ending series skips the removal below, so its booked visits still count in `after`.
    if (endsBefore(candidate, first.date)) {
      ends.push(candidate);
    } else {
      // Every series that may move is taken out before the first is placed. Otherwise the early
      // ones would avoid visits that are about to move away.
      after.remove(bookedOf(candidate));
      choices.push({ candidate, first, options: dateOptions(candidate, first, target) });
    }
  }

  const clashes: FrequencyChangePlan['clashes'] = [];
  // Expects that the series has no visits in `after` at this point, or its work would count twice.
  const leaveAsBooked = (candidate: FrequencyChangeCandidate, date: string) => {
    clashes.push({ candidate, date });
    after.add(bookedOf(candidate));
  };
  const placed = new Set<Placed>();
  for (const choice of choices.sort(leastChoiceFirst)) {
    const visitsFrom = (date: string) => plannedVisits(choice.candidate, date, target, book.today, ownerId);
    const best = bestPlace(choice, picks[choice.candidate.head_job_id], visitsFrom, after, book);
    if (best) {
      after.add(best.visits);
      placed.add(best);
    } else {
      leaveAsBooked(choice.candidate, choice.first.date);
    }
  }

  // A series without a free date keeps its booked visits, with their fixed times. Another series may already be planned
  // at one of these times. Then that other series must keep its booked visits too.
  for (let pass = 0; pass < RECHECK_PASSES; pass++) {
    // The list is complete before the first removal. Putting booked visits back can cause new
    // clashes with placed series, which is why there is more than one pass.
    for (const late of [...placed].filter(({ visits }) => after.clashes(visits))) {
      placed.delete(late);
      after.remove(late.visits);
      leaveAsBooked(late.item.candidate, late.item.plannedDate);
    }
  }

  const items = [...placed].map(({ item }) => item).sort(byClient);
  // Compares with -1, 0 and 1 exactly, so it relies on `compareTexts` returning just these.
  const moving = (direction: number) =>
    items.filter((item) => compareTexts(item.plannedDate, item.candidate.next_date) === direction).length;
  const days = changedDays(before, after, book);
  // A day that was already too full counts only if the plan adds to it: from 500 down to 450 with
  // a limit of 400 isn't listed.
  const overDays = days.filter((day) => day.after > day.max && day.after > day.before);
  return { items, earlier: moving(-1), same: moving(0), later: moving(1), days, overDays, clashes, ends };
}

/** The series on that person's day that could take another date. */
export const jobsOnDay = (
  plan: FrequencyChangePlan,
  { date, person }: FrequencyChangeDayLoad,
): FrequencyChangePlanItem[] =>
  plan.items.filter(
    (item) => item.options.length > 1 && item.dates.includes(date) && item.people.includes(person),
  );

function bookedBySeries(book: FrequencyChangeBook, ownerId: string): Map<string | null, Visit[]> {
  const lastDay = dayNumber(book.today) + PLAN_WINDOW_DAYS;
  const bySeries = new Map<string | null, Visit[]>();
  for (const visit of book.visits) {
    const day = dayNumber(visit.date);
    if (day > lastDay) continue;
    const { head_job_id: series, minutes } = visit;
    const visits = bySeries.get(series) ?? [];
    const start = lockedStart(visit.fixed_start_time);
    visits.push({ day, people: peopleOf(visit, ownerId), minutes, start, series });
    bySeries.set(series, visits);
  }
  return bySeries;
}

function plannedVisits(
  series: FrequencyChangeCandidate,
  from: string,
  target: string,
  today: string,
  ownerId: string,
): Visit[] {
  const step = intervalDays(target) ?? DEFAULT_STEP_DAYS;
  const { end_after_visits, end_on_date, visit_number } = series;
  // The next visit itself still counts: visit 4 of 5 gives 5 - 4 + 1 = 2. Without a visit number,
  // the series is taken to be at its first.
  const left = end_after_visits ? end_after_visits - (visit_number ?? 1) + 1 : Infinity;
  const lastDay = Math.min(
    dayNumber(today) + PLAN_WINDOW_DAYS,
    end_on_date ? dayNumber(end_on_date) : Infinity,
  );
  const start = lockedStart(series.fixed_start_time);
  const visits: Visit[] = [];
  // A `from` beyond the window gives no visits, so such a date costs only its distance and adds no
  // day to the plan.
  for (let k = 0, day = dayNumber(from); k < left && day <= lastDay; k++, day += step) {
    const people = crewAt(series, k, ownerId);
    visits.push({ day, people, minutes: minutesAt(series, k), start, series: series.head_job_id });
  }
  return visits;
}

/**
 * Skips the dates on which a visit would overlap another fixed appointment. Of the others, returns the user's `pick`,
 * or else the cheapest.
 */
function bestPlace(
  { candidate, first, options }: Choice,
  pick: string | undefined,
  visitsFrom: (date: string) => Visit[],
  load: Workload,
  book: FrequencyChangeBook,
): Placed | null {
  // The position is taken before clashing dates are dropped, so a date's distance doesn't shrink
  // when a nearer one falls away.
  const free = options
    .map((date, weeksAway) => {
      const visits = visitsFrom(date);
      return { date, visits, cost: costOf(visits, load, book) + weeksAway * COST_OF_WEEK_AWAY };
    })
    .filter(({ visits }) => !load.clashes(visits));
  if (free.length === 0) return null;

  // A pick that isn't free is passed over without an error. On equal cost, the earlier option in
  // the list stays.
  const { date, visits } =
    free.find((option) => option.date === pick) ??
    free.reduce((best, option) => (option.cost < best.cost ? option : best));
  const item: FrequencyChangePlanItem = {
    candidate,
    plannedDate: date,
    options: free.map((option) => option.date),
    people: [...new Set(visits.flatMap((visit) => visit.people))],
    basis: date === pick ? 'chosen' : date === first.date ? first.basis : 'evened',
    dates: visits.map((visit) => dateOf(visit.day)),
  };
  return { item, visits };
}

/**
 * `load` must not hold these visits yet. A total of 430 minutes against a limit of 400 costs 30 *
 * 100 + 430 = 3430. Each person of a crew is counted with the full minutes.
 */
function costOf(visits: Visit[], load: Workload, book: FrequencyChangeBook): number {
  let peak = 0;
  let overflow = 0;
  for (const { day, people, minutes } of visits) {
    for (const person of people) {
      const total = load.minutesOf(day, person) + minutes;
      peak = Math.max(peak, total);
      overflow += Math.max(0, total - maxFor(book, day));
    }
  }
  return overflow * COST_OF_OVERFLOW_MINUTE + peak;
}

/**
 * A weekday without a schedule gets the usual limit, but an inactive one gets 0, so all work on it
 * is overflow.
 */
function maxFor({ schedules }: FrequencyChangeBook, day: number): number {
  const schedule = schedules.find(({ dow }) => dow === weekdayOf(day));
  if (!schedule) return USUAL_DAY_MINUTES;
  return schedule.active ? schedule.max_minutes : 0;
}

/** `after` has all entries of `before`, as it began as a copy. */
function changedDays(before: Workload, after: Workload, book: FrequencyChangeBook): FrequencyChangeDayLoad[] {
  // A day that the plan empties is listed too, with 0 minutes after.
  return [...after.personDays.values()]
    .map(({ day, person, minutes }) => ({
      date: dateOf(day),
      person,
      before: before.minutesOf(day, person),
      after: minutes,
      max: maxFor(book, day),
    }))
    .filter((load) => load.date > book.today && load.after !== load.before)
    .sort((a, b) => b.after - a.after || compareTexts(a.date, b.date));
}

import { dateOf, dayNumber, weekdayOf } from './dayNumbers';
import { intervalDays } from './intervals';
import type { DateBasis, DateRule, FrequencyChangeBook, FrequencyChangeCandidate } from './types';

export interface FirstDate {
  date: string;
  basis: DateBasis;
}

const isWeeks = (days: number) => days % 7 === 0;

/**
 * When the next visit is due under the new frequency. `planChange` may still choose another week, to spread the work.
 */
export function firstDate(
  series: FrequencyChangeCandidate,
  target: string,
  rule: DateRule,
  { today, schedules }: Pick<FrequencyChangeBook, 'today' | 'schedules'>,
): FirstDate {
  const kept: FirstDate = { date: series.next_date, basis: 'kept' };
  const current = intervalDays(series.frequency);
  const step = intervalDays(target);
  if (rule === 'keep' || !current || !step || current === step || series.next_date <= today) return kept;

  const next = dayNumber(series.next_date);
  // After today, and after the last visit that was called off: nobody should come before that.
  const earliest = Math.max(dayNumber(today), dayNumber(series.last_off_date ?? today)) + 1;
  // A series that repeats in whole weeks keeps its weekday, even if that is a day off: the owner has left it there.
  const onWorkingDay = (day: number) =>
    isWeeks(step) || step === 1 ? day : nearestWorkingDay(day, earliest, schedules);
  if (!series.last_done_date) {
    const stepsBack = step < current ? Math.floor((next - earliest) / step) : 0;
    return stepsBack > 0
      ? { date: dateOf(onWorkingDay(next - stepsBack * step)), basis: 'next_booking' }
      : kept;
  }

  const usual = weekdayOf(isWeeks(current) && series.anchor_date ? dayNumber(series.anchor_date) : next);
  const onUsualWeekdayFrom = (day: number) => day + ((usual - weekdayOf(day) + 7) % 7);
  let due = dayNumber(series.last_done_date) + step;
  // The nearest usual weekday lies at most three days back or ahead.
  if (isWeeks(step)) due = onUsualWeekdayFrom(due - 3);
  if (step > current) {
    due = onWorkingDay(due);
    return due > next ? { date: dateOf(due), basis: 'last_done' } : kept;
  }

  const isOverdue = due < earliest;
  if (isOverdue) due = isWeeks(step) ? onUsualWeekdayFrom(earliest) : earliest;
  due = onWorkingDay(due);
  return due < next ? { date: dateOf(due), basis: isOverdue ? 'overdue' : 'last_done' } : kept;
}

/** Of two equally near days the later one. The backend places later visits by the same rule. */
function nearestWorkingDay(
  day: number,
  earliest: number,
  schedules: FrequencyChangeBook['schedules'],
): number {
  const isOff = (date: number) => schedules.some(({ dow, active }) => !active && dow === weekdayOf(date));
  const days = [0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5, 6, -6].map((distance) => day + distance);
  return days.find((date) => date >= earliest && !isOff(date)) ?? day;
}

/**
 * The dates that the next visit may take: `first`, and for some series also dates on the same weekday, between `first`
 * and the date that is booked now.
 */
export function dateOptions(series: FrequencyChangeCandidate, first: FirstDate, target: string): string[] {
  const options = [first.date];
  const step = intervalDays(target);
  if (step && isWeeks(step) && (first.basis === 'last_done' || first.basis === 'next_booking')) {
    const start = dayNumber(first.date);
    const distance = dayNumber(series.next_date) - start;
    for (let days = 7; days < step && days <= Math.abs(distance); days += 7) {
      options.push(dateOf(start + Math.sign(distance) * days));
    }
  }
  return options.filter((date) => !endsBefore(series, date));
}

export const endsBefore = (series: FrequencyChangeCandidate, date: string): boolean =>
  !!series.end_on_date && series.end_on_date < date;

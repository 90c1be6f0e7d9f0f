import { minutesOrUsual } from '../../../supabase/functions/_shared/minutesOrUsual';
import { t } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { hasInvoiceOrPayment } from '@/jobs/series/moveScope';
import { clockTime } from '@/i18n/dates';
import { parseFixedTime } from '@/core/clock';
import { compareRunOrder } from '@/scheduling/runOrder';
import { serviceNameKey } from '../../../supabase/functions/_shared/serviceNameKey';
import { jobsWith, peopleOf } from '@/jobs/crewOf';
import { dayLabel } from './dayLabel';
import { buildSwap, isReanchorable } from './moveRules';
import { leftJob } from './outcome';
import type { MovePlan, MoveScope, PlannedMove } from './types';

/** Whether the job has an invoice or a payment, even an unfinished one. */
const isMoneyCommitted = hasInvoiceOrPayment;

/** `every`: the user wants the following visits to move too. A billed visit always moves alone. */
export const scopeFor = (job: Job, every: boolean): MoveScope =>
  every && isReanchorable(job) && !isMoneyCommitted(job) ? 'all_following' : 'this_one';

function fixedSpan(job: Job): { start: number; end: number } | null {
  const start = parseFixedTime(job.fixed_start_time);
  return start === null ? null : { start, end: start + minutesOrUsual(job.duration_minutes) };
}

/** A text for the user if the job's fixed time overlaps that of another job of the same people on that day. */
function fixedClash(job: Job, others: readonly Job[], day: string, ownerId: string): string | null {
  const span = fixedSpan(job);
  if (!span) return null;
  const overlaps = jobsWith(peopleOf(job, ownerId), others, ownerId).some((other) => {
    const taken = other.id !== job.id && fixedSpan(other);
    return taken && span.start < taken.end && taken.start < span.end;
  });
  if (!overlaps) return null;
  return t('phaseM1.fixedClash', { time: clockTime(job.fixed_start_time!), date: dayLabel(day) });
}

/**
 * Puts the jobs, in the given order, after `dayMax`, the day's highest `sort_order`. A job stays if its fixed time
 * clashes with one of the day's `pending` jobs, or with one that came before it.
 */
export function planAppend(
  jobs: readonly Job[],
  day: string,
  dayMax: number,
  pending: readonly Job[],
  ownerId: string,
  every = false,
): MovePlan {
  const { moves, left }: MovePlan = { moves: [], left: [] };
  const onDay = [...pending];
  for (const job of jobs) {
    const clash = fixedClash(job, onDay, day, ownerId);
    if (clash) {
      left.push(leftJob(job, clash));
      continue;
    }
    onDay.push(job);
    moves.push({ job, toDate: day, sortOrder: dayMax + moves.length + 1, scope: scopeFor(job, every) });
  }
  return { moves, left };
}

export const planPickDay = (
  ticked: readonly Job[],
  day: string,
  dayMax: number,
  pending: readonly Job[],
  ownerId: string,
  every: boolean,
): MovePlan => planAppend([...ticked].sort(compareRunOrder), day, dayMax, pending, ownerId, every);

/**
 * Jobs that move to a day on which their client already has a visit at that address. Jobs that move with their series
 * are left out: the visit on that day usually belongs to the series, and moves too.
 */
export const doubleBooked = (moves: readonly PlannedMove[], pending: readonly Job[]): Job[] =>
  moves
    .filter(({ scope }) => scope === 'this_one')
    .map(({ job }) => job)
    .filter(({ clientId, property_id }) =>
      pending.some((there) => clientId && there.clientId === clientId && there.property_id === property_id),
    );

/** The reason if these moves can't be made: a season's later visits can't be moved in bulk. */
export const pickDayError = (moves: readonly PlannedMove[]): string | null =>
  moves.some(({ job, scope }) => scope === 'all_following' && job.seasonal_plan_id)
    ? t('seasonals.ongoingUseSingleVisit')
    : null;

export function planSwap(
  jobs: Job[],
  targetJobs: Job[],
  day: string,
  targetDay: string,
  dayMax: number,
  targetMax: number,
  every: boolean,
): { moves: PlannedMove[]; error?: string } {
  if (!targetJobs.length) return { moves: [], error: t('phaseM1.swapEmpty', { date: dayLabel(targetDay) }) };

  // One series can't follow two of its visits to two different days.
  const seriesOf = (side: Job[]) =>
    side.filter((job) => scopeFor(job, every) === 'all_following').map(seriesKey);
  const leaving = new Set(seriesOf(jobs));
  if (seriesOf(targetJobs).some((series) => leaving.has(series))) {
    return { moves: [], error: t('calendar.moveSeparatelyError') };
  }

  const byId = new Map([...jobs, ...targetJobs].map((job) => [job.id, job]));
  const moves = buildSwap(jobs, targetJobs, day, targetDay, dayMax, targetMax).moves.map((row) => {
    const job = byId.get(row.id)!;
    return { job, toDate: row.scheduled_date, sortOrder: row.sort_order, scope: scopeFor(job, every) };
  });
  const error = pickDayError(moves);
  return error ? { moves: [], error } : { moves };
}

const seriesKey = (job: Job): string =>
  `${job.clientId} ${job.property_id} ${serviceNameKey(job.service_type)}`;

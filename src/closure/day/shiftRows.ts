import type { Temporal } from 'temporal-polyfill';
import type { Row } from '@/core/database';
import type { MemberWithRate } from '@/core/teamDirectory';
import { mustClockIn, shiftDisplayEnd } from '@/hours/clockEntry';
import { t } from '@/i18n/messages';
import { sumOfPrices } from '@/jobs/prices';
import { payOfDay, rateOn, shiftOfJobs } from '../../../supabase/functions/_shared/hours/sections';

/** A member's shift on one day, and what their work has earned. */
export interface DayClosureShiftRow {
  userId: string;
  displayName: string;
  clockIn: string | null;
  /** Null until the shift is ended. */
  clockOut: string | null;
  durationMin: number | null;
  earned: number;
  /** Null when it isn't set, or the viewer may not see pay. */
  hourlyRate: number | null;
  crewCost: number | null;
  margin: number | null;
  /** The shift was ended automatically today, so its end may still change. */
  provisional: boolean;
  /** Taken from the times of the member's jobs, as they never clocked in. */
  derived: boolean;
}

/**
 * A job, or the time that a member spent at a job before its timer was restarted. Only jobs have a status and a price.
 */
type ShiftJob = Pick<Row<'jobs'>, 'assigned_to' | 'started_at' | 'completed_at'> &
  Partial<Pick<Row<'jobs'>, 'status' | 'price'>>;
type ShiftMember = Pick<MemberWithRate, 'user_id' | 'display_name' | 'hourly_rate' | 'past_rates'>;
type ClockEntry = Pick<Row<'time_entries'>, 'user_id' | 'clock_in' | 'clock_out' | 'auto_clock_out'>;

/**
 * The shifts of one day: first those that were clocked, then those of members who worked without the clock. `now` is
 * in the business's zone. A shift that still runs has no length here.
 */
export function closureShiftRows(
  date: string,
  jobs: readonly ShiftJob[],
  entries: readonly ClockEntry[],
  team: readonly ShiftMember[],
  now: Temporal.ZonedDateTime,
): DayClosureShiftRow[] {
  const isToday = now.toPlainDate().toString() === date;
  const clockedIds = new Set(entries.map(({ user_id }) => user_id));

  function shiftOf(userId: string, clockIn: string | null, clockOut: string | null) {
    const member = team.find(({ user_id }) => user_id === userId);
    const minutes = Math.floor((Date.parse(clockOut ?? '') - Date.parse(clockIn ?? '')) / 60_000);
    const durationMin = Number.isFinite(minutes) ? minutes : null;
    const hourlyRate = member ? rateOn(date, member) : null;
    const crewCost = payOfDay(durationMin && durationMin / 60, hourlyRate);
    // Helping on a visit earns nothing: its money is the assignee's.
    const earned = sumOfPrices(
      jobs.filter((job) => job.assigned_to === userId && job.status === 'completed'),
    );
    return {
      userId,
      displayName: member?.display_name || t('dayClosure.unknown'),
      clockIn,
      clockOut,
      durationMin,
      earned,
      hourlyRate,
      crewCost,
      margin: crewCost === null ? null : earned - crewCost,
    };
  }

  const clocked = entries.map((entry) => {
    const { kind, end } = shiftDisplayEnd(entry, isToday);
    const shift = shiftOf(entry.user_id, entry.clock_in, end);
    return { ...shift, provisional: kind === 'provisional', derived: false };
  });
  const derived = [...new Set(jobs.map((job) => job.assigned_to))].flatMap((userId) => {
    if (!userId || clockedIds.has(userId)) return [];
    const span = shiftOfJobs(jobs.filter((job) => job.assigned_to === userId));
    if (!span) return [];
    return { ...shiftOf(userId, isoText(span.start), isoText(span.end)), provisional: false, derived: true };
  });
  return [...clocked, ...derived];
}

const isoText = (moment: number): string => new Date(moment).toISOString();

/** Those of `assignedIds` who had to clock in, but have neither a clocked shift nor job times. */
export const missingClockIns = (
  assignedIds: readonly string[],
  shifts: readonly DayClosureShiftRow[],
  names: ReadonlyMap<string, string>,
): { opId: string; name: string }[] =>
  assignedIds
    .filter((id) => mustClockIn(id) && !shifts.some(({ userId }) => userId === id))
    .map((opId) => ({ opId, name: names.get(opId) || t('dayClosure.worker') }));

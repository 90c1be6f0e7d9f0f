import { getBusinessDateOffset, isValidTimeHHMM } from '@/core/businessDay';
import type { TextKey } from '@/i18n/messages';
import { instantOf, MINUTE_MS } from '@/jobs/times/timerRules';
import { businessDayOf } from '@/jobs/times/recordedVisits';
import type { ClockEntry } from '../../../supabase/functions/_shared/hours/types';
import { shiftDisplayEnd } from '../clockEntry';
import { resolveShiftInstant, type ShiftInstantResult, splitShiftInstant } from '../requests/shiftTime';
import { hoursSpan } from '../requests/words';
import type { ReportDay, ReportSection } from '../types';

type ShiftTimes = Pick<ClockEntry, 'clock_in' | 'clock_out'>;

/** A member's clock entry of one day, as it is typed. */
export interface EntryForm {
  userId: string;
  name: string;
  day: string;
  /** Null for a new entry. */
  entryId: string | null;
  /** The day's shift according to the job times. */
  jobTimes?: string;
  /** The days to choose from; empty if the day is fixed. */
  days: string[];
  clockIn: string;
  clockOut: string;
  endsNextDay: boolean;
  /** There was no end when the form opened, or one that the automatic clock may still move. */
  hadOpenEnd: boolean;
  /** The entry's times when the form opened. */
  recorded?: ShiftTimes;
  errors: FormErrors;
}

export interface FormErrors {
  clockIn?: TextKey;
  clockOut?: TextKey;
}

const BLANK = { clockIn: '', clockOut: '', endsNextDay: false, hadOpenEnd: true, errors: {} };

export function formForDay(
  { userId, displayName }: ReportSection,
  row: ReportDay,
  zone: string,
  today: string,
): EntryForm {
  const { date, entryId, shiftStart, shiftEnd, shiftDerived, entryAutoOut } = row;
  const jobTimes =
    shiftDerived && shiftStart && shiftEnd
      ? hoursSpan({ start: shiftStart, end: shiftEnd }, zone)
      : undefined;
  const form = { userId, name: displayName, day: date, entryId, jobTimes, days: [], ...BLANK };
  if (!entryId) return form;
  const clockOut = shiftDerived ? null : shiftEnd;
  const end = splitShiftInstant(clockOut, date, zone);
  const { kind } = shiftDisplayEnd({ clock_out: clockOut, auto_clock_out: entryAutoOut }, date === today);
  return {
    ...form,
    clockIn: splitShiftInstant(shiftStart, date, zone).hhmm,
    clockOut: end.hhmm,
    endsNextDay: end.nextDay,
    hadOpenEnd: kind !== 'final',
    recorded: { clock_in: shiftStart, clock_out: clockOut },
  };
}

/** The form for a new entry on one of the days without any record. The last one is chosen at first. */
export const formForMissingDays = ({ userId, displayName, missingDates }: ReportSection): EntryForm => ({
  userId,
  name: displayName,
  day: missingDates.at(-1)!,
  entryId: null,
  days: missingDates,
  ...BLANK,
});

/** Puts the colon into "0730". */
export function withColon(text: string): string {
  const digits = text.replace(/\D/g, '').slice(0, 4);
  return digits.length > 2 ? `${digits.slice(0, 2)}:${digits.slice(2)}` : digits;
}

/**
 * Returns the recorded instant, without its seconds, if the form still shows the recorded time. Reading the time anew
 * could give another instant: when the clocks go back, a time of day comes twice.
 */
function instantOnForm(
  hhmm: string,
  day: string,
  recorded: string | null | undefined,
  zone: string,
): ShiftInstantResult {
  const isAsRecorded =
    businessDayOf(recorded, zone) === day && splitShiftInstant(recorded, day, zone).hhmm === hhmm;
  if (!isAsRecorded) return resolveShiftInstant(day, hhmm, zone);
  const wholeMinute = Math.floor(instantOf(recorded) / MINUTE_MS) * MINUTE_MS;
  return { ok: true, iso: new Date(wholeMinute).toISOString() };
}

/** Returns the shift's times, or what is wrong with the form. An empty end is null. */
export function readShift(
  { day, clockIn, clockOut, endsNextDay, recorded }: EntryForm,
  zone: string,
): ShiftTimes | { errors: FormErrors } {
  const wrong = (errors: FormErrors) => ({ errors });
  if (!clockIn) return wrong({ clockIn: 'timesheets.clockInNeeded' });
  if (!isValidTimeHHMM(clockIn)) return wrong({ clockIn: 'timesheets.invalidClockInTime' });
  if (clockOut && !isValidTimeHHMM(clockOut)) return wrong({ clockOut: 'timesheets.invalidClockOutTime' });

  const start = instantOnForm(clockIn, day, recorded?.clock_in, zone);
  if (!start.ok) {
    const isGap = start.reason === 'gap';
    return wrong({ clockIn: isGap ? 'timesheets.timeInDstGap' : 'timesheets.couldNotReadClockIn' });
  }
  if (!clockOut) return { clock_in: start.iso, clock_out: null };

  const lastDay = getBusinessDateOffset(day, endsNextDay ? 1 : 0);
  const end = instantOnForm(clockOut, lastDay, recorded?.clock_out, zone);
  if (!end.ok) {
    const isGap = end.reason === 'gap';
    return wrong({ clockOut: isGap ? 'timesheets.timeInDstGap' : 'timesheets.invalidClockOutTime' });
  }
  if (end.iso > start.iso) return { clock_in: start.iso, clock_out: end.iso };
  return wrong({
    clockOut: endsNextDay ? 'timesheets.clockOutAfterClockIn' : 'timesheets.clockOutAfterClockInNextDay',
  });
}

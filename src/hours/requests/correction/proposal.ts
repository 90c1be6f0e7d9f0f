/*
 * Turns a line of hours into text fields and the typed text back into instants, and names what
 * keeps a proposal from being sent. `fieldsFor` and `proposalOf` are counterparts that both count
 * from the day on which the start falls, with the finish on that day or the next. `problemWith`
 * then compares the proposal with the line, which works because untouched times come back exactly
 * as recorded.
 */
import { getBusinessDateOffset } from '@/core/businessDay';
import type { TextKey } from '@/i18n/messages';
import { normalizeManualJobTime, validateManualJobTime } from '@/scheduling/locks/manualTime';
import { businessDayOf } from '@/jobs/times/recordedVisits';
import { validateHoursValues } from '../records';
import { resolveShiftInstant, splitShiftInstant } from '../shiftTime';
import type { HoursValues } from '../types';

export interface LineToCorrect extends HoursValues {
  key: string;
  /** The day in the business's time zone. */
  date: string;
  /** "job" is the timer of a job. */
  kind: 'shift' | 'job' | 'visit';
  label: string;
  source: string;
}

export interface HoursCorrection extends HoursValues {
  reason: string;
}

export interface TypedCorrection {
  start: string;
  finish: string;
  endsNextDay: boolean;
  breakMinutes: string;
  reason: string;
}

export function fieldsFor(
  line: LineToCorrect,
  draft: HoursCorrection | undefined,
  zone: string,
): TypedCorrection {
  const { start, end, breakMinutes } = draft ?? line;
  // A night shift's end is measured from the day of its start. The line's date steps in when there
  // is no start.
  const startDay = businessDayOf(start, zone) ?? line.date;
  const finish = splitShiftInstant(end, startDay, zone);
  return {
    start: splitShiftInstant(start, startDay, zone).hhmm,
    finish: finish.hhmm,
    endsNextDay: finish.nextDay,
    breakMinutes: String(breakMinutes),
    reason: draft?.reason ?? '',
  };
}

/** The typed values, ready to be sent; null if they are invalid. */
export function proposalOf(line: LineToCorrect, typed: TypedCorrection, zone: string): HoursValues | null {
  // The day comes from the recorded start, not from the typed time, so a correction can't move the
  // start to another day.
  const startDay = businessDayOf(line.start, zone) ?? line.date;
  const finishDay = getBusinessDateOffset(startDay, typed.endsNextDay ? 1 : 0);
  const start = instantAt(typed.start, startDay, line.start, zone);
  const end = instantAt(typed.finish, finishDay, line.end, zone);
  // Digits only: an empty field, a sign or a decimal point makes the whole proposal invalid.
  const isBreak = /^\d+$/.test(typed.breakMinutes);
  if (!start || !end || !isBreak) return null;

  const breakMinutes = line.kind === 'shift' ? line.breakMinutes : Number(typed.breakMinutes);
  const values = { start, end, breakMinutes };
  return validateHoursValues(line.kind === 'job' ? 'job_timer' : line.kind, values) ? values : null;
}

/**
 * An unchanged time keeps its recorded instant. As typed, it would lack the seconds, and could mean two instants when
 * the clocks go back.
 */
function instantAt(text: string, day: string, recorded: string | null, zone: string): string | null {
  // The day must match too. If 02:00 was recorded for the next day and `endsNextDay` is turned
  // off, the same text means another instant.
  const isRecorded =
    businessDayOf(recorded, zone) === day &&
    splitShiftInstant(recorded, day, zone).hhmm === normalizeManualJobTime(text);
  if (isRecorded) return recorded;
  const { time } = validateManualJobTime(text, day, zone);
  const found = time ? resolveShiftInstant(day, time, zone) : null;
  return found?.ok ? found.iso : null;
}

export function problemWith(
  line: LineToCorrect,
  proposal: HoursValues | null,
  reason: string,
): TextKey | null {
  if (!proposal) return 'crewHours.invalidTime';
  // The instants are compared as text, so the same moment written in another way would count as a
  // change.
  const isSame =
    proposal.start === line.start && proposal.end === line.end && proposal.breakMinutes === line.breakMinutes;
  if (isSame) return 'crewHours.noChanges';
  return reason.trim() ? null : 'crewHours.reasonRequired';
}

import { getBusinessDateOffset } from '@/core/businessDay';
import type { TextKey } from '@/i18n/messages';
import { normalizeManualJobTime, validateManualJobTime } from '@/scheduling/locks/manualTime';
import { businessDayOf } from '@/jobs/times/visits';
import { validateHoursValues } from '../records';
import { resolveShiftInstant, splitShiftInstant } from '../shiftTime';
import type { HoursValues } from '../types';

/** A recorded line as the sheet takes it. */
export interface CorrectedLine extends HoursValues {
  key: string;
  /** The business's day. */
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
  line: CorrectedLine,
  draft: HoursCorrection | undefined,
  zone: string,
): TypedCorrection {
  const { start, end, breakMinutes } = draft ?? line;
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

/** The typed values as they can be sent; null when they can't be. */
export function proposalOf(line: CorrectedLine, typed: TypedCorrection, zone: string): HoursValues | null {
  const startDay = businessDayOf(line.start, zone) ?? line.date;
  const finishDay = getBusinessDateOffset(startDay, typed.endsNextDay ? 1 : 0);
  const start = instantAt(typed.start, startDay, line.start, zone);
  const end = instantAt(typed.finish, finishDay, line.end, zone);
  const isBreak = /^\d+$/.test(typed.breakMinutes);
  if (!start || !end || !isBreak) return null;

  const breakMinutes = line.kind === 'shift' ? line.breakMinutes : Number(typed.breakMinutes);
  const values = { start, end, breakMinutes };
  return validateHoursValues(line.kind === 'job' ? 'job_timer' : line.kind, values) ? values : null;
}

/**
 * An unchanged time keeps its recorded instant: its seconds and, when the clocks went back, the right one of the two.
 */
function instantAt(text: string, day: string, recorded: string | null, zone: string): string | null {
  const isRecorded =
    businessDayOf(recorded, zone) === day &&
    splitShiftInstant(recorded, day, zone).hhmm === normalizeManualJobTime(text);
  if (isRecorded) return recorded;
  const { time } = validateManualJobTime(text, day, zone);
  const found = time ? resolveShiftInstant(day, time, zone) : null;
  return found?.ok ? found.iso : null;
}

export function problemWith(
  line: CorrectedLine,
  proposal: HoursValues | null,
  reason: string,
): TextKey | null {
  if (!proposal) return 'crewHours.invalidTime';
  const isSame =
    proposal.start === line.start && proposal.end === line.end && proposal.breakMinutes === line.breakMinutes;
  if (isSame) return 'crewHours.noChanges';
  return reason.trim() ? null : 'crewHours.reasonRequired';
}

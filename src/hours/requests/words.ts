/*
 * Turns the times, durations and codes of hours requests into display text, without keeping any
 * state. `requestSpan` is the longest path: each end goes through `requestTime`, which falls back
 * to `hoursClock`, and the length goes through `hoursDuration` to `hoursMinutes`. A missing value
 * comes out as a dash, so half-recorded hours can still be shown. Codes are turned into message
 * keys by lookup tables, and `t` makes the text.
 */
import { dateAndTime, localizedDay, timeOfDay } from '@/i18n/dates';
import { t, type TextKey } from '@/i18n/messages';
import { instantOf } from '@/jobs/times/timerRules';
import { businessDayOf } from '@/jobs/times/recordedVisits';
import { hoursWorkingMinutes } from './records';
import type { HoursRequest, HoursTargetKind, HoursValues } from './types';

/** "7:05 am" in this time zone, or a dash without a time */
export const hoursClock = (instant: string | null | undefined, zone: string): string =>
  instant && !Number.isNaN(instantOf(instant)) ? timeOfDay(instant, zone) : '—';

/** "7:05 am – 3:30 pm" */
export const hoursSpan = ({ start, end }: Pick<HoursValues, 'start' | 'end'>, zone: string): string =>
  `${hoursClock(start, zone)} – ${hoursClock(end, zone)}`;

/** In working minutes; null without a valid start and end. */
export const hoursDuration = (values: HoursValues): number | null => hoursWorkingMinutes(values);

/** "7h 30m", or a dash for null */
export function hoursMinutes(minutes: number | null): string {
  if (minutes === null) return '—';
  // Rounds before splitting, so that 59.6 minutes become 60 and read 1h 0m, never 0h 60m. A
  // negative length counts as 0.
  const whole = Math.max(Math.round(minutes), 0);
  return t('crewHours.duration', { hours: Math.floor(whole / 60), minutes: whole % 60 });
}

const SOURCES = new Map<string, TextKey>([
  ['auto', 'crewHours.sourceAuto'],
  ['manual', 'crewHours.sourceManual'],
  ['crew', 'crewHours.sourceCrew'],
  ['missing', 'crewHours.sourceMissing'],
]);

/**
 * `source` is a plain string, so a value outside the map, "recorded" among them, gets the general
 * wording.
 */
export const hoursSource = (source: string): string => t(SOURCES.get(source) ?? 'crewHours.sourceRecorded');

/**
 * `satisfies` makes the type check fail if a target kind is added without a text.
 */
const KINDS = {
  shift: 'crewHours.shift',
  job_timer: 'crewHours.jobTimer',
  visit: 'crewHours.visit',
} as const satisfies Record<HoursTargetKind, TextKey>;

export const hoursKind = (kind: HoursTargetKind): string => t(KINDS[kind]);

export const durationHeading = (kind: string): string =>
  t(kind === 'shift' ? 'crewHours.shiftHours' : 'crewHours.workingTime');

const STATUSES = {
  pending: 'crewHours.awaitingOwner',
  approved: 'crewHours.approved',
  rejected: 'crewHours.rejected',
  withdrawn: 'crewHours.withdrawn',
  conflict: 'crewHours.recordChanged',
} as const satisfies Record<HoursRequest['status'], TextKey>;

/**
 * A conflict hides the stored status: an approved request with `conflict` set reads as a changed
 * record.
 */
export const requestStatus = ({ status, conflict }: Pick<HoursRequest, 'status' | 'conflict'>): string =>
  t(STATUSES[conflict ? 'conflict' : status]);

/** A time of a request, with its date when that isn't the request's day. */
export function requestTime(instant: string | null, day: string, zone: string): string {
  const date = businessDayOf(instant, zone);
  // For a request of 7 April, an end at 00:30 on the 8th in `zone` is shown with its date. Without
  // the date it would seem to lie before the start.
  return instant && date && date !== day ? dateAndTime(instant, zone) : hoursClock(instant, zone);
}

/** "7:00 am – 3:00 pm · 8h 0m" */
export function requestSpan(values: HoursValues, day: string, zone: string): string {
  const { start, end } = values;
  // Only when both times are absent. With a start alone, the end and the duration are dashes.
  if (!start && !end) return t('crewHours.sourceMissing');
  const times = `${requestTime(start, day, zone)} – ${requestTime(end, day, zone)}`;
  return `${times} · ${hoursMinutes(hoursDuration(values))}`;
}

/** "Cora Hedge · Mon 7 Apr 2025" */
export function workerAndDay({ workerName, line }: Pick<HoursRequest, 'workerName' | 'line'>): string {
  const date = { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' } as const;
  return `${workerName} · ${localizedDay(line.day, date)}`;
}

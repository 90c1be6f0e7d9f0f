import { Temporal } from 'temporal-polyfill';
import { isIsoDay, normalizeClockInput } from '@/core/businessDay';
import { isNight, nextMorning } from '../../../supabase/functions/_shared/sendTime';

// When the backend sends a booking notice. `zone` is the business's.

type Moment = Temporal.ZonedDateTime;

export const SEND_LATER_OPTIONS = ['now', 'next8', 'before48', 'before24', 'pick'] as const;
export type SendLaterOption = (typeof SEND_LATER_OPTIONS)[number];

export type SendRefusal = 'bad_time' | 'past' | 'too_far' | 'after_visit';

/** `at` is null for a notice that is sent at once. */
export type SendPlan = { at: Moment | null } | { refused: SendRefusal };

export interface PickedTime {
  day: string;
  /** Typed by the user, so it may be invalid. */
  time: string;
}

const SEND_LATER_TEMPLATES = ['booking_confirmation', 'booking_reschedule'] as const;
const SEND_LATER_MAX_DAYS = 30;
export const HOURS_BEFORE = { before24: 24, before48: 48 };

const LEAST_LEAD = { minutes: 2 };
/** A send time that is closer than this counts as now. */
const LEAST_WAIT_MS = 30_000;
const START_WITHOUT_ETA = '08:00';

const isBefore = (a: Moment, b: Moment): boolean => Temporal.ZonedDateTime.compare(a, b) < 0;
const dayOf = (moment: Moment, zone: string) => moment.withTimeZone(zone).toPlainDate();

export const canSendLater = (template?: string | null): boolean =>
  SEND_LATER_TEMPLATES.some((name) => name === template);

export const next8am = (zone: string, now: Moment): Moment => nextMorning(now.withTimeZone(zone));

export const outsideSoftHours = (at: Moment, zone: string): boolean => isNight(at.withTimeZone(zone));

/** Null when the day or the typed time can't be read. */
function pickedTime(day: string, typed: string, zone: string): Moment | null {
  const time = normalizeClockInput(typed);
  return time && isIsoDay(day) ? Temporal.PlainDateTime.from(`${day}T${time}`).toZonedDateTime(zone) : null;
}

export function planSend(
  option: SendLaterOption,
  visit: { date: string; eta: string | null },
  picked: PickedTime | null,
  zone: string,
  now: Moment,
): SendPlan {
  if (option === 'now') return { at: null };
  const earliest = now.add(LEAST_LEAD);
  const latest = now.withTimeZone(zone).add({ days: SEND_LATER_MAX_DAYS });

  if (option === 'before24' || option === 'before48') {
    const start = pickedTime(visit.date, normalizeClockInput(visit.eta) ?? START_WITHOUT_ETA, zone);
    if (!start) return { refused: 'bad_time' };
    const time = start.subtract({ hours: HOURS_BEFORE[option] });
    // The user didn't choose this hour. If it is at night, the next morning is early enough.
    const at = isNight(time) ? nextMorning(time) : time;
    if (isBefore(latest, at)) return { refused: 'too_far' };
    if (isBefore(earliest, at)) return { at };
    const morning = next8am(zone, now);
    return { at: isNight(now.withTimeZone(zone)) && isBefore(morning, start) ? morning : null };
  }

  const at = option === 'next8' ? next8am(zone, now) : picked && pickedTime(picked.day, picked.time, zone);
  if (!at) return { refused: 'bad_time' };
  if (!isBefore(earliest, at)) return { refused: 'past' };
  if (isBefore(latest, at)) return { refused: 'too_far' };
  return dayOf(at, zone).toString() > visit.date ? { refused: 'after_visit' } : { at };
}

/** The days on which a notice may be sent, from today on. */
export function pickerDays(lastVisitDay: string | null, zone: string, now: Moment): string[] {
  const today = dayOf(now, zone);
  const ahead = isIsoDay(lastVisitDay) ? today.until(lastVisitDay).days : SEND_LATER_MAX_DAYS;
  const length = Math.min(Math.max(ahead, 0), SEND_LATER_MAX_DAYS) + 1;
  return Array.from({ length }, (_, days) => today.add({ days }).toString());
}

export function summarizePlans(plans: readonly SendPlan[]) {
  const refusals = plans.flatMap((plan) => ('refused' in plan ? [plan.refused] : []));
  const times = plans.flatMap((plan) => ('at' in plan ? [plan.at] : []));
  return {
    /** The notices' times; null for "at once". */
    times,
    firstLater: times.find((at) => at !== null) ?? null,
    leftOut: refusals.length,
    /** Why no notice can be sent. */
    problem: times.length ? null : (refusals[0] ?? null),
  };
}

export type PlanSummary = ReturnType<typeof summarizePlans>;

export const reasonOfRefusal = (refused: SendRefusal) =>
  refused === 'after_visit' ? refused : 'bad_send_time';

/**
 * The planned time for the backend, which refuses past times. Null for "now", or if the time has come while earlier
 * messages were sent.
 */
export const sendAfterOf = (at: Moment | null): string | null =>
  at && at.epochMilliseconds - Date.now() > LEAST_WAIT_MS
    ? new Date(at.epochMilliseconds).toISOString()
    : null;

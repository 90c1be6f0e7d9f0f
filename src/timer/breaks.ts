import { instantOf, MINUTE_MS, sameInstant } from '@/jobs/times/timerRules';

/** Minutes of break that were accepted for one exact span of time. */
export interface AcceptedBreak {
  /** Whether the span is the job's own timer or one visit. */
  target_kind: 'job_timer' | 'visit';
  target_id: string;
  business_id: string;
  request_id: string;
  job_id: string;
  worker_id: string;
  start_at: string;
  end_at: string;
  break_minutes: number;
  revision: number;
}

type Stamp = string | null | undefined;

const DAY_MINUTES = 24 * 60;

/** A span's minutes less its break; null when either makes no sense. */
export function acceptedWorkingMinutes(start: Stamp, end: Stamp, breakMinutes = 0): number | null {
  const minutes = (instantOf(end) - instantOf(start)) / MINUTE_MS;
  const isSpan = minutes > 0 && minutes <= DAY_MINUTES;
  const isBreak = Number.isInteger(breakMinutes) && breakMinutes >= 0 && breakMinutes <= minutes;
  return isSpan && isBreak ? Math.round(minutes) - breakMinutes : null;
}

/** A break applies only while the times that it was accepted for are unchanged. */
export const breakMatchesSpan = (
  { start_at, end_at }: Pick<AcceptedBreak, 'start_at' | 'end_at'>,
  start: Stamp,
  end: Stamp,
): boolean => sameInstant(start_at, start) && sameInstant(end_at, end);

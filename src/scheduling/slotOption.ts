import { USUAL_MINUTES } from '../../supabase/functions/_shared/minutesOrUsual';
import { t } from '@/i18n/messages';
import { nowIn } from '@/core/clock';
import { isProtectedWork, lastBegunIndex, readStop, type RunDay, type RunEntry, type Stop } from './runStops';
import type { RunDiagnostic } from './runTimes';
import type { MaybePlaced } from './travel';

/** The job to place in the run. */
export interface NewJob extends MaybePlaced {
  duration_minutes?: number | null;
  fixed_start_time?: string | null;
  clientName?: string | null;
}

/** A place in a day's run where the new job could go. */
export interface SlotOption {
  /** Such as "start", or "after_" and the id of the stop before it */
  key: string;
  label: string;
  /** "~ 08:10 - 08:40", or that the time isn't known yet */
  window: string;
  /** How many stops of the run come before the place */
  insertIndex: number;
  sort_order: number;
  /** Lower is better. */
  efficiency_score: number;
  travel_minutes: number;
  start_min: number | null;
  end_min: number | null;
  /** When the run ends with the job in it */
  day_end_min: number | null;
  flags: SlotFlag[];
  // Only on a day with locked times:
  /** The problems that this place brings */
  diagnostics?: RunDiagnostic[];
  fixed_start_time?: string | null;
  /** The stop right after the place, if its time is locked */
  beforeAnchor?: SlotAnchor;
  /** The stop right before the place, if its time is locked */
  afterAnchor?: SlotAnchor;
}

export interface SlotAnchor {
  id: string;
  name: string;
  /** "HH:MM" */
  time: string;
}

export type SlotFlag =
  | 'backtracking'
  | 'outbound_inefficiency'
  | 'uncertain_in'
  | 'better_return'
  | 'late'
  /** The user must settle the time. */
  | 'manual'
  /** The day's other jobs could not be checked. */
  | 'unchecked'
  | 'unknown_location';

export const CANDIDATE_ID = '__quick_add_candidate__';

export const candidateStop = (job: NewJob): Stop => readStop({ ...job, id: CANDIDATE_ID });

export const hasNoLength = ({ duration_minutes }: NewJob): boolean =>
  (duration_minutes ?? USUAL_MINUTES) <= 0;

/** How much of a day has passed. */
export function dayProgress({ date, tzid }: RunDay) {
  const now = nowIn(tzid);
  const today = now.toPlainDate().toString();
  return {
    isPast: !!date && date < today,
    /** The first whole minute to come; null on other days than today */
    nextMinute: date === today ? now.hour * 60 + now.minute + Number(now.second > 0) : null,
  };
}

/**
 * Continues today's run from `now`. Missed appointments lose their fixed time. Jobs that were passed over are done
 * before the next stop.
 */
export function resumeRunAt(now: number | null, stops: readonly Stop[], runStart: number) {
  if (now === null) return { stops, runStart };
  const last = lastBegunIndex(stops);
  const passedOverMinutes = stops
    .slice(0, Math.max(last, 0))
    .filter(({ entry, pin }) => !isProtectedWork(entry) && (pin ?? 0) < now)
    .reduce((sum, { duration }) => sum + duration, 0);
  return {
    runStart: last < 0 ? Math.max(runStart, now) : runStart,
    stops: stops.map((stop, index) => {
      if (index > last) return { ...stop, pin: (stop.pin ?? 0) < now ? null : stop.pin };
      const { actualStart, actualEnd, duration } = stop;
      if (index < last) return stop;
      const end = Math.max(now, actualEnd ?? (actualStart ?? -Infinity) + duration);
      return { ...stop, actualEnd: end + passedOverMinutes };
    }),
  };
}

/** A place's position in the run, and its name. */
export function describePlace(
  index: number,
  run: readonly RunEntry[],
): Pick<SlotOption, 'key' | 'label' | 'insertIndex' | 'sort_order'> {
  const before = run[index - 1];
  const place = { insertIndex: index, sort_order: index + 1 };
  if (!before) return { ...place, key: 'start', label: t('quickAdd.slotStartOfDay') };
  if (index === run.length) return { ...place, key: 'end', label: t('quickAdd.slotEndOfDay') };
  const label = t('quickAdd.slotAfter', { name: clientNameOf(before) });
  return { ...place, key: `after_${before.id}`, label };
}

export const clientNameOf = (stop: RunEntry): string => stop.clientName || t('term.job');

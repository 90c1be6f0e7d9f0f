import type { Row } from '@/core/database';
import { getCachedBusinessId } from '@/core/identity';
import { AUTOTIMER_RULES, instantOf, MINUTE_MS } from '@/jobs/times/timerRules';

type Source = NonNullable<Row<'time_entries'>['source']>;
const SOURCES: readonly unknown[] = ['auto', 'crew', 'manual'] satisfies Source[];

export const isTimeEntrySource = (value: unknown): value is Source => SOURCES.includes(value);

/** The owner, whose id is the business's, isn't paid by the hour. */
export const mustClockIn = (userId: string): boolean => userId !== getCachedBusinessId();

type ClockOut = Pick<Row<'time_entries'>, 'clock_out' | 'auto_clock_out'>;

/** True for an automatic end too: the member may still replace it by clocking out. */
export const isShiftOpen = (entry?: Partial<ClockOut> | null): boolean =>
  !!entry && (!entry.clock_out || entry.auto_clock_out === true);

/**
 * The automatic clock ends the shift at each departure, and reopens it at the next job. For this long, the member still
 * counts as at work: they may be on the way there.
 */
const LONGEST_WAY_MS = 4 * 60 * MINUTE_MS;

/** Whether the member can still be at work in this shift, also past midnight. */
export function isOnShift(entry?: Partial<ClockOut & Pick<Row<'time_entries'>, 'clock_in'>> | null): boolean {
  if (!entry || !isShiftOpen(entry)) return false;
  const { clock_in, clock_out } = entry;
  return clock_out
    ? Date.now() - instantOf(clock_out) <= LONGEST_WAY_MS
    : Date.now() - instantOf(clock_in) <= AUTOTIMER_RULES.maxRealVisitMs;
}

type ShiftEnd = { kind: 'running'; end: null } | { kind: 'provisional' | 'final'; end: string };

/** How a screen shows a shift's end. Today's automatic end is provisional: the member may go on working. */
export function shiftDisplayEnd(
  { clock_out, auto_clock_out }: Partial<ClockOut>,
  isToday: boolean,
): ShiftEnd {
  if (!clock_out) return { kind: 'running', end: null };
  return { kind: isToday && auto_clock_out ? 'provisional' : 'final', end: clock_out };
}

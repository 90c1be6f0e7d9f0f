import type { Row } from '@/core/database';
import { AUTOTIMER_RULES, instantOf } from '@/timer/rules';

type Source = NonNullable<Row<'time_entries'>['source']>;
const SOURCES: readonly unknown[] = ['auto', 'crew', 'manual'] satisfies Source[];

export const isTimeEntrySource = (value: unknown): value is Source => SOURCES.includes(value);

type ClockOut = Pick<Row<'time_entries'>, 'clock_out' | 'auto_clock_out'>;

/** An automatic end counts for nothing here: the member may still clock out over it. */
export const isShiftOpen = (entry?: Partial<ClockOut> | null): boolean =>
  !!entry && (!entry.clock_out || entry.auto_clock_out === true);

/** The day of a shift goes on past midnight, for as long as the member can still be at work. */
export const isOnShift = (
  entry?: Partial<Pick<Row<'time_entries'>, 'clock_in' | 'clock_out'>> | null,
): boolean =>
  !!entry && !entry.clock_out && Date.now() - instantOf(entry.clock_in) <= AUTOTIMER_RULES.maxRealVisitMs;

type ShiftEnd = { kind: 'running'; end: null } | { kind: 'provisional' | 'final'; end: string };

/** Where a screen says that a shift ends. An automatic end of today may still move, as the member goes on working. */
export function shiftDisplayEnd(
  { clock_out, auto_clock_out }: Partial<ClockOut>,
  isToday: boolean,
): ShiftEnd {
  if (!clock_out) return { kind: 'running', end: null };
  return { kind: isToday && auto_clock_out ? 'provisional' : 'final', end: clock_out };
}

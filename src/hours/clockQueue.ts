import { getWaitingClockChanges, type TimeEntry } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import type { QueuedAction } from '@/core/offline/queue';
import { clockInOffline, clockOutOffline } from '@/core/offline/writers';
import type { NewShift, Shift, ShiftEnd } from '@/crew/run/clock/shiftData';
import { storage } from '@/platform/storage';
import { isShiftOpen } from './clockEntry';

export type ClockWrite =
  | { kind: 'in'; shift: NewShift }
  | ({ kind: 'out'; shift: Pick<Shift, 'id' | 'scheduled_date'> } & ShiftEnd);

/** Fails if the phone can't store the write. */
export const queueClockWrite = (write: ClockWrite): Promise<void> =>
  write.kind === 'in'
    ? clockInOffline({ ...write.shift })
    : clockOutOffline(write.shift.id, write.at, write.shift.scheduled_date, write.isGuess);

// On a weak signal, a write may take many seconds to fail and be queued. Until then it is stored here, in case the app
// is killed or the member signs out. Each kind has its own key: a clock-out can follow before the clock-in has arrived.

const keyOf = (userId: string, kind: ClockWrite['kind']) => `@clock_under_way_${userId}_${kind}`;

export const noteClockWrite = (userId: string, write: ClockWrite): Promise<void> =>
  storage.set(keyOf(userId, write.kind), JSON.stringify(write)).catch(() => {});

export const forgetClockWrite = (userId: string, { kind }: ClockWrite): Promise<void> =>
  storage.remove(keyOf(userId, kind)).catch(() => {});

export async function getClockWritesUnderWay(userId: string): Promise<unknown[]> {
  const writes = await Promise.all([readCopy(keyOf(userId, 'in')), readCopy(keyOf(userId, 'out'))]);
  return writes.filter(Boolean);
}

/** Call it when the run opens. A write that had arrived does no harm: the backend applies it once. */
export async function queueInterruptedClockWrites(userId: string): Promise<void> {
  try {
    for (const kind of ['in', 'out'] as const) {
      const write = (await readCopy(keyOf(userId, kind))) as ClockWrite | null;
      if (!write) continue;
      await queueClockWrite(write);
      await forgetClockWrite(userId, write);
    }
  } catch {
    // The next opening tries again.
  }
}

export const waitingClockChangesOf = async (day: string): Promise<QueuedAction[]> =>
  (await getWaitingClockChanges()).filter(({ payload }) => payload.scheduled_date === day);

/**
 * The member's shift of a day: the backend's answer, with the changes that are still to be sent. The phone's `copy` may
 * lack changes by the owner. `answer` is undefined if it can't be read.
 */
export function shiftToShow(
  answer: TimeEntry | null | undefined,
  copy: TimeEntry | null,
  waiting: readonly QueuedAction[],
): TimeEntry | null {
  if (answer === undefined) return copy;
  if (!answer) return waiting.length ? copy : null;
  const end = waiting.findLast(({ payload }) => typeof payload.clock_out === 'string')?.payload;
  if (!end || !isShiftOpen(answer)) return answer;
  return { ...answer, clock_out: end.clock_out as string, auto_clock_out: end.auto_clock_out === true };
}

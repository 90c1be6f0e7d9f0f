import { isValidTimeHHMM } from '@/core/businessDay';
import { minutesToTimeStr } from '@/core/clock';
import type { SlotOption } from '@/scheduling/slotOption';

// The offer of a season may name a time of day, which its first visit should keep.

const AGREED_TIME_TOLERANCE_MIN = 15;

const DAY_MINUTES = 24 * 60;

type Minutes = number | null | undefined;

/** Whether a text is a time such as "07:30". */
export const isOfferTime = isValidTimeHHMM;

/** The minute of the day in a text such as "7:30" or "07:30:00". */
export function timeToMinutes(text: string | null | undefined): number | null {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})/.exec(text ?? '') ?? [];
  const total = Number(hours) * 60 + Number(minutes);
  return total < DAY_MINUTES ? total : null;
}

/** "07:30" for 450, and "00:30" for 1470. */
export const slotStartTime = (minutes: Minutes): string | null =>
  typeof minutes === 'number' && Number.isFinite(minutes) && minutes >= 0
    ? minutesToTimeStr(minutes % DAY_MINUTES)
    : null;

/** Ignores slots whose time the user must still set. If two are equally near, returns the first. */
export function nearestSlotByStart<Slot extends Pick<SlotOption, 'start_min' | 'flags'>>(
  slots: readonly Slot[],
  minutes: number,
): Slot | null {
  let nearest: Slot | null = null;
  let least = Infinity;
  for (const slot of slots) {
    if (slot.start_min === null || slot.flags.includes('manual')) continue;
    const distance = Math.abs(slot.start_min - minutes);
    if (distance < least) [nearest, least] = [slot, distance];
  }
  return nearest;
}

/** Whether a slot is too far from the agreed time, or has no start. */
export const agreedTimeMismatch = (agreedMinutes: Minutes, startMinutes: Minutes): boolean =>
  typeof agreedMinutes === 'number' &&
  (typeof startMinutes !== 'number' || Math.abs(startMinutes - agreedMinutes) > AGREED_TIME_TOLERANCE_MIN);

import { getCachedBusinessId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { fetchQuickAddWorkload } from '@/scheduling/quickAddWorkload';
import { dropDayRead } from '../day/dayContext';
import { dayFrom, slotsFor, uncheckedSlots } from '../day/daySlots';
import { bookingPreviewChanged } from '../records/preview';
import type { Wizard, WizardState } from '../types';
import type { Booking } from './booking';
import { stopWith, type Verdict } from './stage';

const DAY_MS = 10_000;

/** Reads the day again: another phone may have changed it since the owner chose the slot. */
export async function checkDay(w: Wizard, booking: Booking, isOnline: boolean): Promise<Verdict> {
  const { businessId, date } = booking;
  if (!isStillWanted(w, booking)) return 'stop';
  if (!isOnline || w.store.get().scheduleUnavailable) return 'go on';

  const shown = w.store.get();
  const workload = await withTimeout(fetchQuickAddWorkload(businessId, date, date), DAY_MS).catch(() => null);
  if (!isStillWanted(w, booking)) return 'stop';
  if (!workload) {
    w.store.set({ dayJobs: [], existingJobs: [] });
    return offerEndOfDayOnly(w, 'quickAdd.scheduleUnavailableWarning');
  }

  const day = dayFrom(w, workload);
  const isChosen = ({ key }: { key: string }) => key === shown.selectedSlot?.key;
  const slots = slotsFor(w, day, (options) => options.find(isChosen));
  const hasChanged = bookingPreviewChanged(
    shown.dayJobs,
    day.dayJobs,
    shown.selectedSlot,
    slots.slotOptions.find(isChosen),
    shown.dayCapacityMinutes,
    day.dayCapacityMinutes,
  );
  if (!hasChanged) return 'go on';
  replaceDay(w, { ...day, ...slots });
  return stopWith(w, 'quickAdd.scheduleChangedReview');
}

const isStillWanted = (w: Wizard, { businessId }: Booking): boolean =>
  w.isOpen() && getCachedBusinessId() === businessId && !w.store.get().orderReceipt;

/** The next confirm books the job at the end of the day, and leaves the day's order alone. */
export function offerEndOfDayOnly(w: Wizard, noticeKey: TextKey): 'stop' {
  replaceDay(w, { ...uncheckedSlots(w), scheduleUnavailable: true, bannerNotice: t(noticeKey) });
  return 'stop';
}

/** Cancels a read that is under way: it would overwrite what the owner is asked to review. */
function replaceDay(w: Wizard, day: Partial<WizardState>): void {
  dropDayRead(w);
  w.store.set({ ...day, dayReady: true });
}

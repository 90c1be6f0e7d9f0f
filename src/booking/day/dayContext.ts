import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { fetchQuickAddWorkload } from '@/scheduling/quickAddWorkload';
import type { SlotOption } from '@/scheduling/slotOption';
import { isOfferTime, nearestSlotByStart, timeToMinutes } from '@/seasonal/agreedTime';
import { seasonalTerms } from '../derived';
import { loadRoutePrefs } from '../opening/routePrefs';
import type { Wizard } from '../types';
import { dayFrom, slotsFor, uncheckedSlots } from './daySlots';

/** Answers to older reads are ignored. */
const newestRead = new WeakMap<Wizard, symbol>();

/** Makes the wizard ignore a read that is still under way. */
export const dropDayRead = (w: Wizard): void => void newestRead.delete(w);

/** Reads the chosen day and builds its slots. If the read fails, only the day's end is offered. */
export async function fetchDayContext(w: Wizard): Promise<void> {
  const { store } = w;
  if (!w.isOpen() || store.get().orderReceipt) return;
  const read = Symbol();
  newestRead.set(w, read);
  const isCurrent = () => w.isOpen() && newestRead.get(w) === read;
  store.set({
    dayReady: false,
    existingJobs: [],
    slotOptions: [],
    selectedSlot: null,
    suggestedSlotKey: null,
  });

  const businessId = getCachedBusinessId();
  if (!businessId) return store.set({ dayReady: true });

  const { date } = store.get();
  let workload;
  try {
    workload = await fetchQuickAddWorkload(businessId, date, date);
  } catch (failure) {
    if (!isCurrent()) return;
    const reason = failure instanceof Error ? failure.message : String(failure);
    logger.logEvent('quickadd_day_context_failed', { reason: reason.slice(0, 80) });
    return store.set({ dayReady: true, scheduleUnavailable: true, dayJobs: [], ...uncheckedSlots(w) });
  }
  if (!isCurrent()) return;
  store.set({ scheduleUnavailable: false });

  await loadRoutePrefs(w);
  if (!isCurrent()) return;
  const day = dayFrom(w, workload);
  store.set({ dayReady: true, ...day, ...slotsFor(w, day, (slots) => nearestToAgreedTime(w, slots)) });
}

function nearestToAgreedTime(w: Wizard, slots: SlotOption[]): SlotOption | null {
  const agreed = seasonalTerms(w)?.start_time;
  const minutes = isOfferTime(agreed) ? timeToMinutes(agreed) : null;
  return minutes === null ? null : nearestSlotByStart(slots, minutes);
}

/** Builds the slots anew from the day as it was read. The selected slot stays for as long as it fits. */
export function rebuildSlots(w: Wizard): void {
  const state = w.store.get();
  if (!w.isOpen() || !state.dayReady || state.orderReceipt) return;
  const stillFits = ({ key, flags }: SlotOption) =>
    key === state.selectedSlot?.key && !flags.includes('manual');
  w.store.set(
    state.scheduleUnavailable ? uncheckedSlots(w) : slotsFor(w, state, (slots) => slots.find(stillFits)),
  );
}

import { getCachedBusinessId } from '@/core/identity';
import { fetchDayOrder, saveDayOrder } from '@/scheduling/dayOrderData';
import {
  invalidReceipt,
  isQuickAddOrderReceipt,
  MissingSavedBookingError,
  type QuickAddOrderReceipt,
} from './orderReceipt';

/** The day's order: the planned one if it still fits, or else the present one. */
function reconcileBookingOrder(
  { jobId, orderedIds, seriesIds, preserveCurrentOrder }: QuickAddOrderReceipt,
  dayIds: string[],
): { ids: string[]; changed: boolean } {
  if (!dayIds.includes(jobId)) throw new MissingSavedBookingError();
  if (preserveCurrentOrder) return { ids: dayIds, changed: false };
  const ids = orderedIds.filter((id) => dayIds.includes(id) || !seriesIds?.includes(id));
  const planned = without(jobId, ids);
  const present = without(jobId, dayIds);
  const changed = planned.length !== present.length || planned.some((id, place) => id !== present[place]);
  return { ids: changed ? dayIds : ids, changed };
}

/** Gives the job its place, and closes the gap on the day that it left. It can be repeated. */
export async function applyQuickAddBookingOrder(
  receipt: QuickAddOrderReceipt,
  businessId: string,
): Promise<{ positionChanged: boolean }> {
  if (!isQuickAddOrderReceipt(receipt) || receipt.businessId !== businessId) throw invalidReceipt();
  const { jobId, date, sourceDate, preserveCurrentOrder } = receipt;

  const { ids, changed } = reconcileBookingOrder(receipt, await fetchDayIds(businessId, date));
  if (!preserveCurrentOrder && !changed) await saveDayOrder(date, ids);
  if (sourceDate && sourceDate !== date) {
    await saveDayOrder(sourceDate, without(jobId, await fetchDayIds(businessId, sourceDate)));
  }
  return { positionChanged: changed };
}

const without = (jobId: string, ids: string[]): string[] => ids.filter((id) => id !== jobId);

/** Throws if another business is signed in, before or after the read. */
export async function fetchDayIds(businessId: string, date: string): Promise<string[]> {
  requireSignedIn(businessId);
  const jobs = await fetchDayOrder(businessId, date);
  requireSignedIn(businessId);
  return jobs.map(({ id }) => id);
}

function requireSignedIn(businessId: string): void {
  if (getCachedBusinessId() !== businessId) throw invalidReceipt();
}

import { toast } from '@/core/dialogs';
import { getCachedClients } from '@/core/offline/caches';
import { syncOfflineActions } from '@/core/offline/replay';
import { keepUnansweredJob } from '@/core/offline/writers';
import { t, type TextKey } from '@/i18n/messages';
import { authoredBy, isStillSignedIn } from '@/jobs/writes/member';
import { UNCHECKED_APPEND_SORT_ORDER } from '@/scheduling/runOrder';
import { queueJobFromBooking } from '../outcomes';
import type { Wizard } from '../types';
import { type Booking, jobRow } from './booking';
import { offerEndOfDayOnly } from './dayCheck';
import { reportBooking, tellCrew } from './ending';
import { BookingError } from './failures';
import type { Placement } from './placement';

/** Whether the client or a change of theirs waits to be sent. The backend would refuse a new client's jobs. */
export async function isClientUnsynced({ client }: Booking): Promise<boolean> {
  const cached = await getCachedClients().catch(() => []);
  return cached.some(({ id, _dirty }) => id === client.id && _dirty);
}

/** Queues the job if there is no network, or if its client has to be sent first. */
export async function queueBooking(
  w: Wizard,
  booking: Booking,
  place: Placement,
  isOnline: boolean,
): Promise<'stop'> {
  const { seasonal, bookingId } = w.store.get();
  if (seasonal) {
    if (isOnline) void syncOfflineActions();
    throw new BookingError(t('firstRun.seasonalNeedsConnection'));
  }
  // Only the server can make room between two jobs.
  if (!place.isUnchecked && place.position < place.dayIds.length) {
    return offerEndOfDayOnly(w, 'quickAdd.offlineEndOfDayOnly');
  }
  await queueJobFromBooking(w, jobRow(booking, bookingId, UNCHECKED_APPEND_SORT_ORDER));
  if (isOnline) void syncOfflineActions();
  return reportQueued(w, booking, isOnline ? 'quickAdd.queuedBehindClient' : 'quickAdd.jobSavedOffline');
}

/**
 * Queues a job whose insert may still succeed. It keeps its id, so it can't be booked twice. If the member has signed
 * out, it is sent at their next sign-in.
 */
export async function queueUnanswered(w: Wizard, booking: Booking): Promise<'stop'> {
  const { bookingId, bushNoteId } = w.store.get();
  await keepUnansweredJob(jobRow(booking, bookingId, UNCHECKED_APPEND_SORT_ORDER), {
    ...authoredBy(booking),
    bushNoteId: bushNoteId ?? undefined,
  });
  if (!isStillSignedIn(booking)) return 'stop';
  // Otherwise the job would wait up to a minute for the next replay.
  void syncOfflineActions();
  return reportQueued(w, booking, 'quickAdd.jobSavedPositionUncertain');
}

function reportQueued(w: Wizard, booking: Booking, toastKey: TextKey): 'stop' {
  tellCrew(booking);
  toast(t(toastKey));
  reportBooking(w, w.store.get().bookingId, booking.date, 'queued');
  return 'stop';
}

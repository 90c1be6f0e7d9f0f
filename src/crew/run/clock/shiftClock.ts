import { getClientRevision } from '@/core/backend/state';
import { resolveBusinessTz } from '@/core/businessDay';
import { isPhoneDateAheadError } from '@/core/dbErrors';
import { toast, toastError } from '@/core/dialogs';
import { generateLocalUuid } from '@/core/net';
import { cacheLocalTimeEntry, type TimeEntry } from '@/core/offline/caches';
import { applyCrewClockOutForDay, beginShift } from '@/core/offline/replayHours';
import type { Sender } from '@/core/offline/sender';
import { isOnShift, isShiftOpen } from '@/hours/clockEntry';
import { type ClockWrite, forgetClockWrite, noteClockWrite, queueClockWrite } from '@/hours/clockQueue';
import { timeOfDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { formatElapsedSince } from '@/jobs/job';
import { workEndedAt } from '@/jobs/workEnd';
import { isStillSignedIn, senderFor, signedInMember } from '@/jobs/writes/member';
import { tellOwner } from '../../tellOwner';
import { progressOf } from '../crewJob';
import type { CrewStore } from '../crewStore';
import { fetchShift, type NewShift, type Shift, type ShiftEnd } from './shiftData';

const SHIFT_TOAST_MS = 4000;

/** Begins and ends the member's shift. The screen shows each clock-in and clock-out before it is sent or queued. */
export type ShiftClock = ReturnType<typeof createShiftClock>;

export function createShiftClock(store: CrewStore) {
  let [begun, ended] = [0, 0];
  let lastWrite: Promise<unknown> = Promise.resolve();

  async function setShift(userId: string, day: string, shift: TimeEntry | null): Promise<void> {
    if (store.get().day === day) store.set({ entry: shift });
    await cacheLocalTimeEntry(userId, day, shift);
  }

  /**
   * Shows the changed shift, then sends or queues the write. Returns the resulting shift, or null if the write failed
   * or the member has signed out.
   */
  function carryOut(
    write: ClockWrite,
    change: {
      before: TimeEntry | null;
      after: Shift;
      /** If it returns no shift, the write is queued as well. */
      send: (sender: Sender) => Promise<TimeEntry | null | undefined>;
    },
  ): Promise<TimeEntry | null> {
    const { before, after, send } = change;
    const { user_id: userId, scheduled_date: day } = after;
    const [member, revision] = [signedInMember(), getClientRevision()];
    const isCurrent = () => isStillSignedIn(member) && getClientRevision() === revision;

    begun += 1;
    const turn = begun;
    // The answer to a clock-in must not open a shift that the member has ended since.
    const isLatest = () => begun === turn;
    const shown = Promise.all([setShift(userId, day, after), noteClockWrite(userId, write)]);

    async function run(): Promise<TimeEntry | null> {
      await shown;
      // The stored write is queued when the member signs in again.
      if (!isCurrent()) return null;
      let refusal: string | undefined;
      const sending = senderFor(member).then(send);
      const sent = await sending.catch((failure) => {
        if (isPhoneDateAheadError(failure)) refusal = t('crew.phoneDateAhead');
        return null;
      });
      if (!isCurrent()) return null;
      const isKept = () =>
        queueClockWrite(write).then(
          () => true,
          () => false,
        );
      if (!sent && (refusal || !(await isKept()))) {
        await Promise.all([isLatest() && setShift(userId, day, before), forgetClockWrite(userId, write)]);
        toastError(refusal ?? t('common.offlineSaveFailed'));
        return null;
      }
      await Promise.all([sent && isLatest() && setShift(userId, day, sent), forgetClockWrite(userId, write)]);
      return isCurrent() ? (sent ?? after) : null;
    }

    const writing = lastWrite.then(run).finally(() => (ended += 1));
    lastWrite = writing.catch(() => {});
    return writing;
  }

  return {
    /** Call it when a load begins. The returned function tells whether the shift was being changed during the load. */
    watch(): () => boolean {
      const before = ended;
      return () => begun > before;
    },

    async clockIn(day: string): Promise<void> {
      const { userId, businessId } = signedInMember();
      if (!userId || !businessId || store.get().entry) return;
      const shift: NewShift = {
        id: generateLocalUuid(),
        business_id: businessId,
        user_id: userId,
        scheduled_date: day,
        clock_in: new Date().toISOString(),
        source: 'crew',
      };
      const after = { ...shift, clock_out: null };
      const send = async (sender: Sender) => (await beginShift(sender, { ...shift })) ?? fetchShift(shift);
      const kept = await carryOut({ kind: 'in', shift }, { before: null, after, send });
      // Tells the owner only of a new shift. If the day already had a shift, `kept` is that one.
      if (kept?.id === shift.id) {
        tellOwner({
          titleKey: 'crew.clockedInNotifTitle',
          bodyKey: 'crew.clockedInNotifBody',
          params: { time: timeOfDay(shift.clock_in, resolveBusinessTz()) },
        });
      }
    },

    async clockOut(day: string): Promise<void> {
      const { entry } = store.get();
      // A tapped notification may have changed the shown day while the member confirmed.
      if (entry?.scheduled_date !== day || !isShiftOpen(entry)) return;
      const shift = entry as Shift;
      const end = endOf(shift);
      const after = { ...shift, clock_out: end.at, auto_clock_out: end.isGuess };
      const send = (sender: Sender) =>
        applyCrewClockOutForDay(sender, shift.id, shift.scheduled_date, end.at, end.isGuess);
      // Read before the shift ends: after midnight, the run then turns to the new day.
      const { done, total, skipped } = progressOf(store.get().jobs);
      if (!(await carryOut({ kind: 'out', shift, ...end }, { before: shift, after, send }))) return;

      const duration = formatElapsedSince(shift.clock_in, Date.parse(end.at)) ?? '';
      tellOwner({
        titleKey: 'crew.clockedOutNotifTitle',
        bodyKey: 'crew.clockedOutNotifBody',
        params: { duration, done, total },
      });
      const skippedPart = skipped ? t('crew.shiftSkippedSuffix', { count: skipped }) : '';
      toast(t('crew.shiftCompleteBody', { time: duration, done, skippedPart }), {
        variant: 'success',
        duration: SHIFT_TOAST_MS,
      });
    },
  };
}

/** Estimates the end if the clock-out dialog was left open overnight. */
function endOf(shift: Shift): ShiftEnd {
  const now = new Date();
  const { scheduled_date, clock_in } = shift;
  const at = isOnShift(shift)
    ? now.toISOString()
    : workEndedAt({ scheduled_date, started_at: clock_in }, now);
  return { at, isGuess: at !== now.toISOString() };
}

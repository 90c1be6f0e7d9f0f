import { renewSession } from '@/app/sessionData';
import { trackFreshness } from '@/core/backend/freshness';
import { getCachedBusinessId, getCachedUserId, setCachedCountry } from '@/core/identity';
import { messageOf } from '@/core/net';
import {
  cacheLocalTimeEntry,
  type CachedJob,
  getCachedJobs,
  getDataCacheEpoch,
  getLocalTimeEntry,
  mergeServerJobs,
} from '@/core/offline/caches';
import { queueInterruptedClockWrites, shiftToShow, waitingClockChangesOf } from '@/hours/clockQueue';
import type { JobRow } from '@/jobs/job';
import { queueInterruptedTaps } from '@/jobs/writes/tapJournal';
import { isOnline } from '@/jobs/writes/turns';
import { refreshAutoTimer } from '@/timer/autoTimer';
import { noteBusinessProfileTz } from '@/timer/sync/clockDay';
import type { ShiftClock } from './clock/shiftClock';
import { isWorkedBy } from './crewJob';
import { keepPinHash, lastDayToRead, fetchMemberDay, readKeptPinHash, type CrewRunKey } from './crewRunData';
import type { CrewStore } from './crewStore';

/** Loads the shown day, one load at a time. Until the backend answers, the phone's copy is shown. */
export function createCrewLoader(store: CrewStore, clock: ShiftClock) {
  let isOpen = false;
  let isRunning = false;
  let isAskedAgain = false;
  let isFresh = () => false;
  /** The day whose jobs the backend has sent. */
  let loadedDay: string | null = null;
  /**
   * Resolves when the phone's copy can be shown. If the app was killed while it sent changes, these are added to the
   * copy first.
   */
  let prepared: Promise<unknown> = Promise.resolve();

  const isShown = (day: string) => isOpen && store.get().day === day;

  async function fetchData(): Promise<void> {
    isAskedAgain = isRunning;
    if (!isOpen || isRunning) return;
    isRunning = true;
    store.set({ isLoading: true });
    await prepared;
    isFresh = trackFreshness();
    const { day } = store.get();
    await load(day);
    // Loads again if another day is shown by now. If `fetchData` was called during the load, loads again only if the
    // loaded data may be outdated.
    const goesOn = isOpen && (!isShown(day) || (isAskedAgain && !isFresh()));
    isRunning = false;
    store.set({ isLoading: goesOn });
    if (goesOn) void fetchData();
  }

  async function load(day: string): Promise<void> {
    const which = whichRun(day);
    if (!which) return;
    store.forgetSettledChanges();
    try {
      if (await isOnline()) return await loadFromBackend(which);
    } catch (failure) {
      console.error('OperatorHomeScreen fetchData error:', messageOf(failure));
      // The member may have been deactivated, or deleted with the business. Else the phone would show the run until the
      // session ends.
      if (messageOf(failure) === 'Access denied') void renewSession();
    }
    await showPhonesCopy(which, false);
    if (isShown(day)) store.set({ isOffline: true });
  }

  /** Shows the phone's copy while a load runs, and after a failed load. */
  async function showPhonesCopy({ memberId, day }: CrewRunKey, isLoadComing: boolean): Promise<void> {
    const isShiftTouched = clock.watch();
    const [jobs, entry, pinHash] = await Promise.all([
      getCachedJobs(),
      getLocalTimeEntry(memberId, day),
      readKeptPinHash(memberId),
    ]);
    // A phone that never loaded a run doesn't know the member's PIN yet: they could clock in without it.
    if (!isShown(day) || (pinHash === undefined && isLoadComing)) return;
    store.showRead(jobs.filter(isOfRun(memberId, day)), {
      pinHash: pinHash === undefined ? store.get().pinHash : pinHash,
      ...(!isShiftTouched() && { entry }),
    });
  }

  async function loadFromBackend(which: CrewRunKey): Promise<void> {
    const { memberId, day } = which;
    const epoch = getDataCacheEpoch();
    const isShiftTouched = clock.watch();
    // A waiting clock-out may be sent during the load, and be missing in the loaded shift. So it is noted here.
    const waitingBefore = await waitingClockChangesOf(day);
    const answer = await fetchMemberDay(which);
    const covers = (job: CachedJob) => isWorkedBy(job, memberId);
    const jobs = await mergeServerJobs<CachedJob>(
      answer.rows,
      { start: day, end: lastDayToRead(day), covers },
      epoch,
    );
    const copy = await getLocalTimeEntry(memberId, day);
    const entry = shiftToShow(answer.entry, copy, [...waitingBefore, ...(await waitingClockChangesOf(day))]);
    // If the PIN couldn't be read, the stored one counts: without a PIN, anybody could clock in.
    const { pinHash = await readKeptPinHash(memberId) } = answer;
    if (getDataCacheEpoch() !== epoch) return;

    noteBusinessProfileTz(answer.place?.tzid);
    // For the dialling code in WhatsApp links, and for how dates are written.
    if (answer.place?.country) setCachedCountry(answer.place.country);
    void refreshAutoTimer('schedule-change');
    if (answer.pinHash !== undefined) void keepPinHash(memberId, answer.pinHash);
    if (!isShiftTouched()) void cacheLocalTimeEntry(memberId, day, entry);
    if (!isShown(day)) return;

    loadedDay = day;
    store.showRead(jobs.filter(isOfRun(memberId, day)), {
      isOffline: false,
      zone: answer.place?.tzid || store.get().zone,
      pinHash: pinHash === undefined ? store.get().pinHash : pinHash,
      othersDoneCount: answer.othersDoneCount,
      hasTeam: answer.team.filter(({ role }) => role === 'operator').length > 1,
      ...(!isShiftTouched() && { entry }),
    });
  }

  return {
    fetchData,
    fetchIfStale: (): void => {
      if (isRunning || !isFresh() || store.get().isOffline) void fetchData();
    },
    /** Returns the function that closes the run: loads that end later aren't shown. */
    open(): () => void {
      isOpen = true;
      const memberId = getCachedUserId();
      prepared = Promise.all([queueInterruptedTaps(), memberId && queueInterruptedClockWrites(memberId)]);
      return () => void (isOpen = false);
    },
    view(day: string): void {
      if (day !== store.get().day) store.showDay(day);
      loadedDay = null;
      const which = whichRun(day);
      void prepared.then(() => (which && loadedDay !== day ? showPhonesCopy(which, true) : undefined));
      void fetchData();
    },
  };
}

function whichRun(day: string): CrewRunKey | null {
  const [businessId, memberId] = [getCachedBusinessId(), getCachedUserId()];
  return businessId && memberId ? { businessId, memberId, day } : null;
}

/** Filters the jobs that were read: some may be of other days or members. */
const isOfRun = (memberId: string, day: string) => (row: JobRow) =>
  row.scheduled_date === day && !row.archived && isWorkedBy(row, memberId);

import { trackFreshness } from '@/core/backend/freshness';
import { queueInterruptedTaps } from '@/jobs/writes/tapJournal';
import type { OrderSaver } from '../actions/orderSaver';
import { cleanupStaleAnchorKeys, showAnchorTime } from './anchorTime';
import { loadDay } from './loadDay';
import { jobsShownOn } from './dayRules';
import type { DayStore } from './dayStore';
import { readCachedBusiness, readCachedJobs } from './deviceCopies';

/** Loads the viewed day, one load at a time. Before that, shows the phone's copy. */
export function createDayLoader(store: DayStore, orders: OrderSaver) {
  let isOpen = false;
  let isRunning = false;
  let isAskedAgain = false;
  let isAskedAgainIfStale = false;
  let isFresh = () => false;
  let hasRenewedSession = false;
  let sequence = 0;
  /**
   * Resolves after two steps: the phone's copy of the business is read, and changes that were being sent when the app
   * was killed are queued.
   */
  let prepared: Promise<unknown> = Promise.resolve();

  const isViewed = (day: string) => isOpen && store.get().day === day;
  const isStale = () => !isFresh() || store.get().isOffline;

  async function showCachedBusiness(): Promise<void> {
    const business = await readCachedBusiness();
    if (!store.get().profile) store.set(business);
  }

  /** Shows the phone's copy of the day. If it has no jobs, `jobsDay` is null: the backend may have some. */
  async function showCachedForDate(day: string): Promise<void> {
    await prepared;
    const jobs = await readCachedJobs();
    if (isViewed(day) && store.get().jobsDay !== day) {
      store.showJobs(jobs, jobsShownOn(jobs, day, store.today()).length ? day : null);
    }
    store.set({ isCopyRead: true });
  }

  async function reload(): Promise<void> {
    if (!isOpen) return;
    isAskedAgain = isRunning;
    if (isRunning) return;
    isRunning = true;
    const own = ++sequence;
    store.set({ isLoading: true });
    await prepared;

    isFresh = trackFreshness();
    const { day } = store.get();
    const later: Promise<void>[] = [];
    const result = await loadDay({
      store,
      orders,
      day,
      isWanted: () => isViewed(day),
      showLater: (facts) =>
        later.push(facts.then((next) => (own === sequence ? store.set(next) : undefined))),
    });

    // Only once: a backend that goes on refusing must not be asked without end.
    const triesAgain = result === 'session renewed' && !hasRenewedSession;
    hasRenewedSession = triesAgain;
    const goesOn = triesAgain || isAskedAgain || (isAskedAgainIfStale && isStale()) || !isViewed(day);
    isAskedAgainIfStale = false;
    isRunning = false;
    store.set({ isLoading: goesOn, loadCount: store.get().loadCount + 1 });
    if (goesOn) void reload();
    await Promise.all(later);
  }

  return {
    reload,
    /** Reloads if the last load is out of date. If a load is running, decides at its end. */
    reloadIfStale: (): void => {
      if (isRunning) isAskedAgainIfStale = true;
      else if (isStale()) void reload();
    },
    open(): () => void {
      isOpen = true;
      prepared = Promise.all([queueInterruptedTaps(), showCachedBusiness()]);
      void cleanupStaleAnchorKeys();
      return () => void (isOpen = false);
    },
    view(day: string): void {
      store.set({ day });
      void showAnchorTime(store, day);
      void showCachedForDate(day);
      void reload();
    },
  };
}

import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { isNetReachable } from '@/core/net';
import { getDataCacheEpoch, mergeServerJobs, readStoredRows } from '@/core/offline/caches';
import { authEvents, ensureValidSession } from '@/core/session';
import { withClients } from '@/jobs/cachedJobs';
import { billedAmount } from '@/invoicing/sheetEntries';
import { network } from '@/platform/network';
import { fetchAndCacheWeights } from '@/scheduling/weights';
import { refreshAutoTimer } from '@/timer/autoTimer';
import type { OrderSaver } from '../actions/orderSaver';
import type { HomeJob } from '../types';
import { cardFactsIn, factsIn, findBookedQuotes, rememberBusiness } from './dayFacts';
import { countArchivedDeclined, type DayAnswers, fetchDay } from './dayReads';
import { type CardFacts, toHomeJob, windowAround } from './dayRules';
import type { DayState, DayStore } from './dayStore';
import { readCachedJobs } from './deviceCopies';

export interface LoadRequest {
  store: DayStore;
  orders: OrderSaver;
  day: string;
  /** Whether its day is still the one on screen. Check it after each `await`. */
  isWanted: () => boolean;
  /** Takes values that are still being loaded, and shows them when they arrive. */
  showLater: (facts: Promise<Partial<DayState>>) => void;
}

/** "session renewed": the backend refused the reads, but another try may work. Never fails. */
export async function loadDay(load: LoadRequest): Promise<'over' | 'session renewed'> {
  const { store, orders } = load;
  void fetchAndCacheWeights();
  try {
    const isReachable = isNetReachable(await network.read());
    if (isReachable) await orders.retryUnsaved();
    // If a new order of the jobs isn't saved yet, shows the phone's copy, as when offline. Loading the jobs from the
    // backend would bring back their old order.
    const isOffline = !isReachable || orders.hasUnsaved();
    const businessId = getCachedUserId() && getCachedBusinessId();
    store.set({ isOffline, isAuthed: !!businessId });
    if (!businessId) return 'over';
    store.forgetSettledChanges();
    if (!isOffline) return await loadFromBackend(load, businessId);
    await showPhonesCopy(load);
  } catch (failure) {
    logFailure('home_fetch', failure instanceof Error ? failure.message : String(failure));
    await showPhonesCopy(load, await findUncached(load));
    store.set({ isOffline: true });
  }
  return 'over';
}

/** Jobs on screen that the phone's copy doesn't hold, such as those of a distant day. */
async function findUncached({ store, day }: LoadRequest): Promise<HomeJob[]> {
  const cached = new Set((await readStoredRows('JOB')).map(({ id }) => id));
  const { jobs, jobsDay } = store.get();
  return jobsDay === day ? jobs.filter(({ id, status }) => !cached.has(id) && status !== 'pending_sync') : [];
}

async function showPhonesCopy(
  { store, day, isWanted }: LoadRequest,
  uncached: HomeJob[] = [],
): Promise<void> {
  const jobs = await readCachedJobs();
  if (isWanted()) store.showJobs([...jobs, ...uncached], day);
}

async function loadFromBackend(load: LoadRequest, businessId: string) {
  const { store, day, isWanted, showLater } = load;
  const epoch = getDataCacheEpoch();
  const archivedDeclined = countArchivedDeclined(businessId);
  const answers = await fetchDay(businessId, day, store.today());
  if (answers === 'unauthorised') return checkSession(store);
  const isCurrent = () => isWanted() && getDataCacheEpoch() === epoch;
  if (!isCurrent()) return 'over';

  const cardFacts = cardFactsIn(answers, store.get());
  rememberBusiness(answers, cardFacts);
  store.set(factsIn(answers));
  showLater(findBookedQuotes(businessId, store.get().acceptedQuotes));

  if (answers.jobs.error) {
    logFailure('home_jobs_fetch', answers.jobs.error.message);
    await showPhonesCopy(load);
    // If the phone's copy has no jobs of this day, the backend may still have some. Null means that this isn't known.
    if (isWanted() && !store.get().jobs.length) store.set({ jobsDay: null });
    return 'over';
  }
  const rows = answers.jobs.data;
  const jobs = await mergeWithPhone(rows, cardFacts, day, epoch);
  if (!isCurrent()) return 'over';
  void refreshAutoTimer('schedule-change');
  store.showJobs(jobs, day);
  const declined = rows.filter(({ payment_status }) => payment_status === 'failed').length;
  showLater(archivedDeclined.then((archived) => ({ declinedCount: declined + archived })));
  return 'over';
}

async function mergeWithPhone(
  rows: NonNullable<DayAnswers['jobs']['data']>,
  facts: CardFacts,
  day: string,
  epoch: number,
): Promise<HomeJob[]> {
  const fetched = rows.map(({ invoice, drafted_work, ...row }) => ({
    ...row,
    // If the job was changed after its invoice draft was written, the draft's amount is out of date. Then the job's
    // price is shown.
    billed: drafted_work ? null : { price: row.price, amount: billedAmount({ ...row, invoice }) },
  }));
  const merged = await mergeServerJobs(fetched, windowAround(day), epoch).catch(() => fetched);
  return (await withClients(merged)).map((row) => toHomeJob(row, facts));
}

/** Without a network a dead session can't be told from a good one, so nobody is signed out then. */
async function checkSession(store: DayStore) {
  if (await ensureValidSession()) return 'session renewed';
  const { isConnected, isInternetReachable } = await network.read();
  if (isConnected && isInternetReachable) authEvents._emit();
  else store.set({ isOffline: true });
  return 'over';
}

const logFailure = (source: string, message: string): void =>
  logger.logEvent('api_fail', { source, message: message.slice(0, 200) });

import { getAppState, onAppStateChange } from '@/platform/appState';
import { cachedAcceptedWorkBreaks } from '../acceptedBreaks';
import type { AcceptedBreak } from '../breaks';
import { subscribeJobTimes } from '../jobTimeChanges';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import { getJobTimeVisits, refreshJobTimeVisits } from './jobVisits';
import { syncVisitCorrections } from './syncCorrections';

const REFRESH_EVERY_MS = 30_000;
/** New fences report up to 100 departures in a row. Changes within this time cause a single read. */
const BURST_MS = 200;

export interface FollowedVisits {
  visits: readonly JobTimeVisit[];
  breaks: readonly AcceptedBreak[];
  /** When the visits and breaks were last read, in milliseconds. */
  now: number;
  loading: boolean;
  error: boolean;
}

/**
 * Reads the jobs' visits and accepted breaks until it is stopped: from the backend twice a minute while the app is in
 * sight, and from the phone whenever they change there.
 */
export function followRecordedVisits(
  jobIds: readonly string[],
  onNews: (news: Partial<FollowedVisits>) => void,
) {
  let isStopped = false;
  let isRefreshing = false;
  let lastRead = 0;
  let burst: ReturnType<typeof setTimeout>;

  function tell(news: Partial<FollowedVisits>): void {
    if (!isStopped) onNews(news);
  }

  async function readHere(): Promise<void> {
    if (isStopped) return;
    clearTimeout(burst); // this reading shows those changes too
    const read = ++lastRead;
    const [visits, breaks] = await Promise.all([
      getJobTimeVisits(jobIds),
      cachedAcceptedWorkBreaks(jobIds).catch(() => []),
    ]);
    if (read === lastRead) tell({ visits, breaks, now: Date.now(), loading: false });
  }
  const readOrTell = () => readHere().catch(() => tell({ error: true }));

  async function refresh(): Promise<void> {
    if (isStopped || getAppState() === 'background') return;
    await readOrTell();
    if (isStopped || isRefreshing) return;
    isRefreshing = true;
    let error = false;
    try {
      await syncVisitCorrections();
      if (!isStopped) await refreshJobTimeVisits(jobIds);
    } catch {
      error = true;
    }
    await readHere().catch(() => {}); // the last good ones stay
    isRefreshing = false;
    tell({ loading: false, error });
  }

  tell({ loading: true, error: false });
  void refresh();
  const refreshing = setInterval(() => void refresh(), REFRESH_EVERY_MS);
  const stopListening = subscribeJobTimes(() => {
    clearTimeout(burst);
    burst = setTimeout(() => void readOrTell(), BURST_MS);
  });
  const stopWatchingApp = onAppStateChange((state) => {
    if (state === 'active') void refresh();
  });

  function stop(): void {
    isStopped = true;
    clearInterval(refreshing);
    clearTimeout(burst);
    stopListening();
    stopWatchingApp();
  }
  return { refresh, stop };
}

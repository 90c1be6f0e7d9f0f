import { listenersOf } from '../listeners';
import type { VisitLog } from '../rules';

const done = listenersOf<[]>();

/** The listener hears of jobs that were completed because the worker had left them. */
export const subscribeAutoDone = done.subscribe;

export interface AutoDoneCandidate {
  jobId: string;
  startedAt: string;
  completedAt: string;
  day: string;
}

export const autoDoneCandidates = (
  _visits: readonly VisitLog[],
  _zone: string,
  _now = Date.now(),
): AutoDoneCandidate[] => {
  throw new Error('not built yet');
};

/** Answers how many jobs the backend completed. `gate` is asked once, right before it is told to. */
export const autoCompleteVisitedJobs = async (
  _visits: readonly VisitLog[],
  _businessId: string,
  _workerId?: string | null,
  _gate?: () => Promise<boolean>,
): Promise<number> => {
  throw new Error('not built yet');
};

import type { CachedClient, CachedJob } from './caches';
import type { MoveGuard, TimerGuard } from './queue';
import type { ReanchorIntent } from './steps';

const notYet = async (): Promise<never> => {
  throw new Error('Changes without a network are not kept yet');
};

export const createJobOffline: (job: Partial<CachedJob>, noteId?: string) => Promise<CachedJob> = notYet;
export const updateJobOffline: (
  id: string,
  patch: Partial<CachedJob>,
  baseUpdatedAt?: string | null,
  reanchor?: ReanchorIntent,
  moveGuard?: MoveGuard,
  timerGuard?: TimerGuard,
) => Promise<void> = notYet;
export const deleteJobOffline: (id: string, sweepFuture?: boolean) => Promise<void> = notYet;
export const queueSeasonalCompletion: (id: string, completedAt?: string) => Promise<void> = notYet;
export const createClientOffline: (client: Partial<CachedClient>) => Promise<CachedClient> = notYet;
export const updateClientOffline: (
  id: string,
  patch: Partial<CachedClient> & { _restampJobs?: boolean },
  baseUpdatedAt?: string | null,
) => Promise<void> = notYet;
export const clockInOffline: (entry: { id: string } & Record<string, unknown>) => Promise<void> = notYet;
export const clockOutOffline: (entryId: string, clockOut: string, day?: string) => Promise<void> = notYet;

import type { Database } from '@/core/database';

type Tables = Database['public']['Tables'];

interface LocalMarks {
  /** A change of it waits to be sent. */
  _dirty?: boolean;
}
/** A job as the phone keeps it: the row, or what a screen made of it. "pending_sync" is not sent yet. */
export type CachedJob = Partial<Tables['jobs']['Row']> & LocalMarks & { id: string };
export type CachedClient = Partial<Tables['clients']['Row']> & LocalMarks & { id: string };
export type TimeEntry = Partial<Tables['time_entries']['Row']> & { id: string };

/** The days that were fetched, both included, and whether a job is one that the fetch looked for. */
export interface FetchedWindow {
  start: string;
  end: string;
  covers?: (job: CachedJob) => boolean;
}

export const getCachedJobs = async (): Promise<CachedJob[]> => [];
export const getCachedClients = async (): Promise<CachedClient[]> => [];
export async function cacheJobs(_jobs: CachedJob[]): Promise<void> {}
export async function cacheClients(_clients: CachedClient[]): Promise<void> {}
export async function changeCachedJobs(_change: (jobs: CachedJob[]) => CachedJob[]): Promise<void> {}
export const mergeServerJobs = async <Job extends CachedJob>(
  rows: Job[],
  _window?: FetchedWindow,
  _epoch?: number,
): Promise<Job[]> => rows;
export const mergeServerClients = async <Client extends CachedClient>(rows: Client[]): Promise<Client[]> =>
  rows;
export const claimDataCachesFor = async (_userId: string, _previousId?: string | null): Promise<boolean> =>
  false;
export async function clearDataCaches(): Promise<void> {}
export const getDataCacheEpoch = (): number => 0;
export async function cacheLocalTimeEntry(_userId: string, _day: string, _entry: TimeEntry): Promise<void> {}
export const getLocalTimeEntry = async (_userId: string, _day: string): Promise<TimeEntry | null> => null;

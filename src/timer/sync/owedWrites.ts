import { z } from 'zod';
import { readCopy } from '@/core/offline/readCopy';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';

// The jobs whose timers may still have to be started or stopped, as a background pass can run out of time.

const KEY = 'AUTOTIMER_TIMER_DUE_V1';
const MOST_JOBS = 50;

const OwedWrites = z.object({
  /** When jobs were last added, in milliseconds. */
  since: z.number(),
  /** When they were last tried again; 0 for never. */
  last: z.number(),
  /** The oldest first. */
  jobIds: z
    .array(z.unknown())
    .catch([])
    .transform((ids) => ids.filter((id) => typeof id === 'string')),
});
export type OwedWrites = z.infer<typeof OwedWrites>;

export const readOwedWrites = async (): Promise<OwedWrites | null> =>
  OwedWrites.safeParse(await readCopy(KEY)).data ?? null;

/** Ignores failures: `runBackgroundTimerMaintenance` also finds the jobs by their arrivals and departures. */
const changeOwed = (change: (owed: OwedWrites | null) => OwedWrites | null): Promise<void> =>
  exclusively(KEY, async () => {
    const owed = change(await readOwedWrites());
    await (owed ? storage.set(KEY, JSON.stringify(owed)) : storage.remove(KEY));
  }).catch(() => {});

export const oweTimerWrites = (jobIds: readonly string[]): Promise<void> =>
  changeOwed((owed) => ({
    since: Date.now(),
    last: owed?.last ?? 0,
    jobIds: [...new Set([...(owed?.jobIds ?? []), ...jobIds])].slice(-MOST_JOBS),
  }));

export const noteRetry = (): Promise<void> => changeOwed((owed) => owed && { ...owed, last: Date.now() });

/** Removes only the jobs in `settled`, as another pass may have added more meanwhile. */
export const removeOwedWrites = (settled: ReadonlySet<string>): Promise<void> =>
  changeOwed((owed) => {
    const jobIds = owed?.jobIds.filter((id) => !settled.has(id)) ?? [];
    return owed && jobIds.length ? { ...owed, jobIds } : null;
  });

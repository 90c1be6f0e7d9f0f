import { getBusinessDateOffset } from '@/core/businessDay';
import { emptyIfBroken, readKeptList } from '@/core/offline/keptList';
import { storage } from '@/platform/storage';
import { currentRecorderOwner, KEEP_DAYS, stillOwns, TOUCHED_DAYS_KEY } from './recorderKeys';

// The days on which the phone has crossed a job's fence, stored as "2025-04-10@" and the job's id

export interface TouchedFence {
  date: string;
  jobId: string | null;
}

const readEntries = () => readKeptList(TOUCHED_DAYS_KEY);

const keptFrom = (entries: readonly unknown[], cutoff: string): string[] =>
  entries.filter((entry): entry is string => typeof entry === 'string' && entry >= cutoff);

/** Call it in the recorder's lock. */
export async function markDayTouched(date: string, jobId: string): Promise<void> {
  const owner = currentRecorderOwner();
  try {
    if (!(await stillOwns(owner))) return;
    const entries = await readEntries().catch(emptyIfBroken);
    const kept = keptFrom(entries, getBusinessDateOffset(date, -KEEP_DAYS));
    const entry = `${date}@${jobId}`;
    if (kept.includes(entry) || !(await stillOwns(owner))) return;
    await storage.set(TOUCHED_DAYS_KEY, JSON.stringify([...kept, entry]));
  } catch {
    // The recording goes on without this entry.
  }
}

/** None when they aren't the signed-in owner's, or can't be read */
export async function readTouchedFences(): Promise<TouchedFence[]> {
  const owner = currentRecorderOwner();
  try {
    if (!(await stillOwns(owner))) return [];
    const entries = keptFrom(await readEntries(), '');
    if (!(await stillOwns(owner))) return [];
    return entries.map((entry) => {
      const [date = '', ...rest] = entry.split('@');
      return { date, jobId: rest.join('@') || null };
    });
  } catch {
    return [];
  }
}

export const readTouchedDays = async (): Promise<Set<string>> =>
  new Set((await readTouchedFences()).map(({ date }) => date));

/** Call it in the recorder's lock. */
export async function pruneTouchedDays(cutoff: string): Promise<void> {
  try {
    const entries = await readEntries();
    const kept = keptFrom(entries, cutoff);
    if (kept.length < entries.length) await storage.set(TOUCHED_DAYS_KEY, JSON.stringify(kept));
  } catch {
    // The next prune tries again.
  }
}

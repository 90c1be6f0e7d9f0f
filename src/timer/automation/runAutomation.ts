import { readCopy } from '@/core/offline/readCopy';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import { planTimerSteps, type TimedJob, type TimerStep } from '@/jobs/times/steps';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';

export interface TimerContext {
  business: string;
  user: string;
  /** Jobs with pending neighbours: their timers don't start by themselves. */
  neighbours?: ReadonlySet<string>;
}

const MOST_MARKS = 600;
/** The handled arrivals and departures are kept in memory too, as the phone may fail to store them. */
const marksInMemory = new Map<string, string[]>();

/**
 * Starts and stops timers by the user's visits, and returns the steps that were written. `onPlanned` gets all steps
 * before the first is written.
 */
export const runTimerAutomation = (
  jobs: readonly TimedJob[],
  visitsByJob: ReadonlyMap<string, readonly JobTimeVisit[]>,
  { business, user, neighbours }: TimerContext,
  zone: string,
  write: (step: TimerStep) => Promise<unknown>,
  now = Date.now(),
  onPlanned?: (steps: TimerStep[]) => void,
): Promise<TimerStep[]> =>
  exclusively('timer automation', async () => {
    const key = `ONE_TIMER_HANDLED:${business}:${user}`;
    const handled = marksInMemory.get(key) ?? (await readMarks(key));
    const { steps, marks } = planTimerSteps(jobs, visitsByJob, user, zone, new Set(handled), now, neighbours);
    if (!marks.length) return [];
    if (steps.length) onPlanned?.(steps);
    const written: TimerStep[] = [];
    for (const step of steps) {
      try {
        await write(step);
        written.push(step);
      } catch {
        // The other steps are still written.
      }
    }
    // If a step failed, nothing counts as handled, so the next run tries again. It doesn't repeat written steps.
    if (written.length === steps.length) {
      const next = [...handled, ...marks].slice(-MOST_MARKS);
      marksInMemory.set(key, next);
      await storage.set(key, JSON.stringify(next)).catch(() => {});
    }
    return written;
  });

async function readMarks(key: string): Promise<string[]> {
  const marks = await readCopy(key);
  return Array.isArray(marks) ? marks.filter((mark) => typeof mark === 'string') : [];
}

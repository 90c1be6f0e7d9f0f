import type { Job } from '@/jobs/job';
import { compareRunOrder } from '@/scheduling/runOrder';
import type { MoveChoice, MoveEntry } from './types';

const CHOICE_ORDER: Record<MoveEntry, readonly MoveChoice[]> = {
  rain: ['pushAlong', 'bestSpots', 'pickDay', 'swap'],
  moveDay: ['pickDay', 'swap', 'pushAlong', 'bestSpots'],
  selection: ['pickDay', 'pushAlong', 'bestSpots', 'swap'],
};

/** A swap always moves the whole day. */
export const visibleChoices = (entry: MoveEntry, allTicked: boolean): MoveChoice[] =>
  CHOICE_ORDER[entry].filter((choice) => choice !== 'swap' || allTicked);

export const listableJobs = <Each extends Job>(jobs: readonly Each[], day: string): Each[] =>
  jobs
    .filter((job) => job.status === 'pending' && !job.archived && job.scheduled_date === day)
    .sort(compareRunOrder);

/** Step 0 asks which jobs move, step 1 where to. */
export function openingState(
  entry: MoveEntry,
  jobs: readonly Job[],
  preselectedIds: readonly string[] = [],
): { step: 0 | 1; ticked: Set<string> } {
  const ids = jobs.map(({ id }) => id);
  if (entry !== 'selection') return { step: 0, ticked: new Set(ids) };
  const ticked = new Set(ids.filter((id) => preselectedIds.includes(id)));
  return { step: ticked.size ? 1 : 0, ticked };
}

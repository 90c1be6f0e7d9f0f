/** By job id. */
export type JobPatches<Job> = ReadonlyMap<string, Partial<Job>>;

/** A change that is shown before the backend has it. */
export interface ShownChange {
  /** Call when the change is sent or queued: loads that begin from now on will contain it. */
  settle: () => void;
  /** Call when the change was refused: the next list is shown without it. */
  withdraw: () => void;
}

/**
 * The changes that a screen merges into each list it shows. Otherwise, a list that was read before the backend had a
 * change would show the old values.
 */
export function createShownChanges<Job extends { id: string }>() {
  const changes = new Set<{ patches: JobPatches<Job>; isSettled: boolean }>();
  return {
    add(patches: JobPatches<Job>): ShownChange {
      const change = { patches, isSettled: false };
      changes.add(change);
      return { settle: () => void (change.isSettled = true), withdraw: () => void changes.delete(change) };
    },

    /** Call right before a load. */
    forgetSettled: (): void => {
      for (const change of changes) if (change.isSettled) changes.delete(change);
    },

    layOver: (read: Job[]): Job[] =>
      [...changes].reduce((jobs, { patches }) => withJobPatches(jobs, patches), read),
  };
}

/** Jobs without a patch stay the same objects, so their cards don't render again. */
export const withJobPatches = <Job extends { id: string }>(jobs: Job[], patches: JobPatches<Job>): Job[] =>
  jobs.map((job) => (patches.has(job.id) ? { ...job, ...patches.get(job.id) } : job));

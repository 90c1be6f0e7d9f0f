/** By job id. */
export type JobPatches<Job> = ReadonlyMap<string, Partial<Job>>;

/** A change that is shown before the backend has it. */
export interface ShownChange {
  /** The backend or the queue has it: a load that begins from now on will bring it. */
  settle: () => void;
  /** It will not be made: the next list that is shown is without it. */
  withdraw: () => void;
}

/** The changes that a screen lays over each list it shows: one read before a tap's write arrived would undo the tap. */
export function createShownChanges<Job extends { id: string }>() {
  const changes = new Set<{ patches: JobPatches<Job>; isSettled: boolean }>();
  return {
    add(patches: JobPatches<Job>): ShownChange {
      const change = { patches, isSettled: false };
      changes.add(change);
      return { settle: () => void (change.isSettled = true), withdraw: () => void changes.delete(change) };
    },

    /** For a load that is about to read. */
    forgetSettled: (): void => {
      for (const change of changes) if (change.isSettled) changes.delete(change);
    },

    layOver: (read: Job[]): Job[] =>
      [...changes].reduce((jobs, { patches }) => withJobPatches(jobs, patches), read),
  };
}

/** A job that no patch names stays the same object, so its card isn't drawn again. */
export const withJobPatches = <Job extends { id: string }>(jobs: Job[], patches: JobPatches<Job>): Job[] =>
  jobs.map((job) => (patches.has(job.id) ? { ...job, ...patches.get(job.id) } : job));

export interface Crewed {
  assigned_to?: string | null;
  helper_id?: string | null;
}

/** Lead and helper. A job without a lead is the owner's. */
export function peopleOf({ assigned_to, helper_id }: Crewed, ownerId: string): string[] {
  const lead = assigned_to ?? ownerId;
  return helper_id && helper_id !== lead ? [lead, helper_id] : [lead];
}

/** The jobs on which at least one of these people works. */
export const jobsWith = <Each extends Crewed>(
  people: readonly string[],
  jobs: readonly Each[],
  ownerId: string,
): Each[] => jobs.filter((job) => peopleOf(job, ownerId).some((person) => people.includes(person)));

export const crewOf = (job: Crewed, ownerId: string): string[] =>
  peopleOf(job, ownerId).filter((id) => id !== ownerId);

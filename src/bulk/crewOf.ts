/** Who works on the job beside the owner: lead and helper. */
export const crewOf = (
  job: { assigned_to?: string | null; helper_id?: string | null },
  ownerId: string,
): string[] =>
  [...new Set([job.assigned_to, job.helper_id])].filter((id): id is string => !!id && id !== ownerId);

import type { TeamMember } from '@/core/teamDirectory';
import { t } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { compareNames } from '../../../supabase/functions/_shared/names';
import type { AssignPerson } from './types';

export const canOpenAssignJobs = (hasCrew: boolean, isCrew: boolean): boolean => hasCrew && !isCrew;

/** Who can be given work. `names` and `crewIds` stand in when the directory couldn't be loaded. */
export function assignPeople(
  directory: readonly TeamMember[] | null,
  names: ReadonlyMap<string, string>,
  crewIds: Iterable<string>,
  ownerId: string | null,
  viewerId: string | null,
): AssignPerson[] {
  const workerIds = new Set([...crewIds, ownerId]);
  const workers = directory
    ? directory
        .filter(({ is_active, role }) => is_active && role !== 'office')
        .map(({ user_id, display_name, color }) => ({ id: user_id, name: display_name ?? '', color }))
    : [...names].filter(([id]) => workerIds.has(id)).map(([id, name]) => ({ id, name, color: null }));
  const people = workers
    .map((worker) => ({ ...worker, me: false }))
    .sort((a, b) => compareNames(a.name, b.name));
  if (!ownerId || ownerId !== viewerId) return people;

  const color = people.find(({ id }) => id === ownerId)?.color ?? null;
  const me = { id: ownerId, name: t('assignJobs.me'), color, me: true };
  return [me, ...people.filter(({ id }) => id !== ownerId)];
}

/** The ids of the worker's jobs. Null stands for the unassigned jobs, undefined for none. */
export const openingTicks = (jobs: readonly Job[], workerId?: string | null): Set<string> =>
  new Set(jobs.filter((job) => (job.assigned_to ?? null) === workerId).map(({ id }) => id));

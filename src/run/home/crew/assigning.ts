import { canOpenAssignJobs } from '@/bulk/assign/people';
import type { Worker } from '@/bulk/assign/types';
import { getCachedUserId, isOperator } from '@/core/identity';
import { t } from '@/i18n/messages';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';
import type { PersonFilter } from '@/scheduling/runLead';

export const canAssign = ({ data }: HomeScope): boolean =>
  canOpenAssignJobs(data.crewIds.size > 0, isOperator());

/** Whose jobs are shown; undefined while everyone's are. */
export function filteredWorker({ filter: id, data }: HomeScope, pickedName: string): Worker | undefined {
  if (id === undefined) return undefined;
  return { id, name: pickedName || (id === null ? t('home.unassigned') : (data.operatorMap.get(id) ?? '')) };
}

/**
 * Returns the member who gets a new helper; null is the owner. If one person's run is shown, it is that person.
 * Otherwise it is the signed-in member, if they have jobs.
 */
export function helpedMember(
  filter: PersonFilter,
  jobs: readonly Pick<HomeJob, 'assigned_to'>[],
): string | null {
  if (filter !== undefined) return filter;
  const userId = getCachedUserId();
  return jobs.some(({ assigned_to }) => assigned_to === userId) ? userId : null; // most of the office have no run
}

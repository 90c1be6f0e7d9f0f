import { canOpenAssignJobs } from '@/bulk/assign/people';
import type { Worker } from '@/bulk/assign/types';
import { isOperator } from '@/core/identity';
import { t } from '@/i18n/messages';
import type { HomeScope } from '../scope';

export const canAssign = ({ data }: HomeScope): boolean =>
  canOpenAssignJobs(data.crewIds.size > 0, isOperator());

/** Whose run is shown; nobody while it is everyone's. */
export function filteredWorker({ filter: id, data }: HomeScope, pickedName: string): Worker | undefined {
  if (id === undefined) return undefined;
  return { id, name: pickedName || (id === null ? t('home.unassigned') : (data.operatorMap.get(id) ?? '')) };
}

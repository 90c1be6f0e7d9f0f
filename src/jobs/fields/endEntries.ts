import { isIsoDay } from '@/core/businessDay';
import type { EndCondition } from './endCondition';

/** The end of a series as it is being entered. Both values are kept while the user switches between the two types. */
export interface EndEntries {
  hasEnd: boolean;
  endType: EndCondition['type'];
  endVisits: string;
  endDate: string;
}

export const NO_END = { hasEnd: false, endVisits: '', endDate: '' } satisfies Partial<EndEntries>;

export const entriesOfEnd = (end?: EndCondition | null): EndEntries => ({
  hasEnd: !!end,
  endType: end?.type ?? 'after_visits',
  endVisits: end?.type === 'after_visits' ? String(end.value) : '',
  endDate: end?.type === 'until_date' ? end.value : '',
});

/** Null if the user has entered no usable end. The series then runs until it is ended by hand. */
export function enteredEnd({ hasEnd, endType, endVisits, endDate }: EndEntries): EndCondition | null {
  if (!hasEnd) return null;
  if (endType === 'until_date') return isIsoDay(endDate) ? { type: endType, value: endDate } : null;
  const visits = parseInt(endVisits, 10);
  return visits > 0 ? { type: endType, value: visits } : null;
}

import { isBegun, type TimedJob } from '@/timer/steps';

/** Whether the visit is for a later day, and nobody is there already: what is invoiced or charged for it is still to do. */
export const isAhead = (visit: Omit<TimedJob, 'id'>, today: string): boolean =>
  (visit.scheduled_date ?? '') > today && !isBegun(visit);

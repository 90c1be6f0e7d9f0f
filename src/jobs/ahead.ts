import { isBegun, type TimedJob } from './times/steps';

/** Whether the visit is on a later day and nobody has begun it. An invoice or a charge for it is then in advance. */
export const isAhead = (visit: Omit<TimedJob, 'id'>, today: string): boolean =>
  (visit.scheduled_date ?? '') > today && !isBegun(visit);

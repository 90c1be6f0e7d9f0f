import { compareRunOrder } from '@/scheduling/runOrder';
import { isRouteStop } from '../day/dayRules';
import type { HomeScope } from '../scope';
import { type HomeJob, isInFilter } from '../types';

type Shown = Pick<HomeScope, 'day' | 'filter'> & {
  data: Pick<HomeScope['data'], 'rawJobs' | 'highVolumeServiceTypes'>;
};

/**
 * The shown day's short stops, of which a business does many, in run order. `pending` has none that was booked
 * offline: what is done to many stops at once is done by the backend, which doesn't have those yet.
 */
export function routeStopsOf({ data, day, filter }: Shown) {
  const all = data.rawJobs
    .filter((job) => job.scheduled_date === day && isInFilter(job, filter))
    .filter((job) => isRouteStop(job, data.highVolumeServiceTypes))
    .sort(compareRunOrder);
  const thatAre = (status: HomeJob['status']) => all.filter((job) => job.status === status);
  return { all, pending: thatAre('pending'), completed: thatAre('completed'), skipped: thatAre('skipped') };
}

import { compareRunOrder, isRouteStop } from '@/scheduling/runOrder';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';
import { isInFilter } from '@/scheduling/runLead';

type Shown = Pick<HomeScope, 'day' | 'filter'> & {
  data: Pick<HomeScope['data'], 'rawJobs' | 'highVolumeServiceTypes'>;
};

/**
 * The route stops of the shown run, in order. `pending` leaves out stops that were booked offline: the backend changes
 * many stops at once, and doesn't have those yet.
 */
export function routeStopsOf({ data, day, filter }: Shown) {
  const all = data.rawJobs
    .filter((job) => job.scheduled_date === day && isInFilter(job, filter))
    .filter((job) => isRouteStop(job, data.highVolumeServiceTypes))
    .sort(compareRunOrder);
  const thatAre = (status: HomeJob['status']) => all.filter((job) => job.status === status);
  return { all, pending: thatAre('pending'), completed: thatAre('completed'), skipped: thatAre('skipped') };
}

import { isToDo } from '@/jobs/status';
import { validMapPoint } from '@/scheduling/mapPoint';
import type { MapMarker } from '@/run/map/itinerary';
import type { HomeJob } from '../types';

/**
 * The open stops in the run's order, then the finished ones. If an open one has no location, the route is incomplete.
 */
export function runMapMarkers(run: readonly HomeJob[], completed: readonly HomeJob[]) {
  const open = run.filter(isToDo);
  const markers = [...open, ...completed].flatMap((job): MapMarker[] => {
    const { id, clientName: label, fixed_start_time: fixedStartTime } = job;
    if (!validMapPoint(job)) return [];
    return [
      { id, label, lat: job.lat, lng: job.lng, ...(isToDo(job) ? { fixedStartTime } : { done: true }) },
    ];
  });
  return { markers, routeIncomplete: !open.every(validMapPoint) };
}

import { type Embedded, embeddedRow } from '@/core/embedded';
import type { MapPoint } from '@/scheduling/mapPoint';
import { haversineM } from '@/scheduling/route';
import { isPlaced, type MaybePlaced } from '@/scheduling/travel';
import { AUTOTIMER_RULES } from '@/jobs/times/timerRules';
import { runsJob, type TimedJob } from '@/jobs/times/steps';

// If an owner parks once for several neighbouring jobs, the phone records a single long stay, at one of them. So the
// timers of such jobs don't start by themselves. The stay is divided once all are done, or the day is over.

/** Jobs within this distance are neighbours: one fence can't tell them apart. */
export const NEIGHBOUR_SPLIT_RADIUS_M = AUTOTIMER_RULES.geofenceRadiusM + 25;

export interface PlacedJob extends TimedJob, MaybePlaced {
  helper_id?: string | null;
  clients?: Embedded<MaybePlaced>;
}

/** The job's own position, or else its client's. */
export function pinOf(job: PlacedJob): MapPoint | null {
  const place = [job, embeddedRow(job.clients)].find(isPlaced);
  return place ? { lat: place.lat, lng: place.lng } : null;
}

/** Whether a fence at `place` might reach the business's own address: a worker inside may just have lunch at home. */
export const isNextToHome = (place: MaybePlaced | null, home: MaybePlaced | null): boolean =>
  isPlaced(place) && isPlaced(home) && haversineM(place, home) <= NEIGHBOUR_SPLIT_RADIUS_M;

export const workedBy = (job: PlacedJob, workerId: string, businessId: string): boolean =>
  job.helper_id === workerId || runsJob(job, workerId, businessId);

/**
 * The job, followed by the worker's neighbouring jobs of that day. Empty if the job isn't the worker's or has no
 * position.
 */
export function neighbourGroup<Job extends PlacedJob>(
  jobs: readonly Job[],
  jobId: string,
  workerId: string,
  businessId: string,
  { pendingOnly = false } = {},
): Job[] {
  const usablePinOf = (job: Job) =>
    !job.archived && (!pendingOnly || job.status === 'pending') && workedBy(job, workerId, businessId)
      ? pinOf(job)
      : null;
  const first = jobs.find(({ id }) => id === jobId);
  const centre = first && usablePinOf(first);
  if (!centre) return [];
  const others = jobs.filter((job) => {
    if (job.id === jobId || job.scheduled_date !== first.scheduled_date) return false;
    const pin = usablePinOf(job);
    return pin && haversineM(centre, pin) <= NEIGHBOUR_SPLIT_RADIUS_M;
  });
  return [first, ...others];
}

/** The owner's jobs with pending neighbours. Empty for crew members: their stays aren't divided. */
export function jobsWithNeighbours(
  jobs: readonly PlacedJob[],
  workerId: string,
  businessId: string,
): Set<string> {
  if (workerId !== businessId) return new Set();
  const hasNeighbours = ({ id }: PlacedJob) =>
    neighbourGroup(jobs, id, workerId, businessId, { pendingOnly: true }).length > 1;
  return new Set(jobs.filter(hasNeighbours).map(({ id }) => id));
}

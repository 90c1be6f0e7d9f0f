import type { MapPoint } from '@/scheduling/mapPoint';
import type { Embedded } from '@/core/embedded';
import type { MaybePlaced } from '@/scheduling/travel';
import type { TimedJob } from '../steps';

export interface PlacedJob extends TimedJob, MaybePlaced {
  helper_id?: string | null;
  clients?: Embedded<MaybePlaced>;
}

const notBuilt = (): never => {
  throw new Error('not built yet');
};

export const distanceM = (_a: MapPoint, _b: MapPoint): number => notBuilt();
export const pinOf = (_job: PlacedJob): MapPoint | null => notBuilt();
export const workedBy = (_job: PlacedJob, _workerId: string, _businessId: string): boolean => notBuilt();
export const neighbourGroup = <Job extends PlacedJob>(
  _jobs: readonly Job[],
  _jobId: string,
  _workerId: string,
  _businessId: string,
  _options: { pendingOnly?: boolean } = {},
): Job[] => notBuilt();
export const jobsWithNeighbours = (
  _jobs: readonly PlacedJob[],
  _workerId: string,
  _businessId: string,
): Set<string> => notBuilt();

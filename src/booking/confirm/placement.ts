import { UNCHECKED_APPEND_SORT_ORDER } from '@/scheduling/runOrder';
import type { WizardState } from '../types';

export interface Placement {
  /** The ids of the day's other jobs, in run order. */
  dayIds: string[];
  /** How many of `dayIds` come before the job. */
  position: number;
  sortOrder: number;
  /** The day can't be checked: the job goes last, and the order stays as the server has it. */
  isUnchecked: boolean;
}

type ShownDay = Pick<WizardState, 'dayJobs' | 'existingJobs' | 'selectedSlot' | 'scheduleUnavailable'>;

export function placementIn({
  dayJobs,
  existingJobs,
  selectedSlot,
  scheduleUnavailable,
}: ShownDay): Placement {
  const runIds = existingJobs.map(({ id }) => id);
  const dayIds = dayJobs.length ? dayJobs.map(({ id }) => id) : runIds;
  const position = positionInDay(dayIds, runIds, selectedSlot?.insertIndex ?? runIds.length);
  const sortOrder = scheduleUnavailable ? UNCHECKED_APPEND_SORT_ORDER : position + 1;
  return { dayIds, position, sortOrder, isUnchecked: scheduleUnavailable };
}

/** The job's index among all jobs of the day. `insertIndex` only counts the jobs of one run. */
function positionInDay(dayIds: string[], runIds: string[], insertIndex: number): number {
  if (insertIndex >= runIds.length) return dayIds.length;
  const isFirst = insertIndex <= 0;
  const neighbour = dayIds.findIndex((id) => id === runIds[isFirst ? 0 : insertIndex - 1]);
  if (neighbour < 0) return dayIds.length;
  return isFirst ? neighbour : neighbour + 1;
}

export const plannedOrder = ({ dayIds, position }: Placement, jobId: string): string[] => [
  ...dayIds.slice(0, position),
  jobId,
  ...dayIds.slice(position),
];

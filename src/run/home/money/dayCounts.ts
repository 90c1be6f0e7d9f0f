import { sumOfPrices } from '@/jobs/prices';
import { isNotSkipped, isToDo } from '@/jobs/status';
import { getRunWorkload, type RunWorkload } from '@/scheduling/runWorkload';
import type { MaybePlaced } from '@/scheduling/travel';
import type { HomeJob } from '../types';
import { isInFilter, type PersonFilter } from '@/scheduling/runLead';

export interface DayCounts {
  pendingJobs: HomeJob[];
  completedTodayJobs: HomeJob[];
  /** Without prepaid visits. */
  earnedToday: number;
  prepaidToday: number;
  /** Done or still to do. */
  bookedToday: number;
  bookedCount: number;
  workload: RunWorkload;
  endOfDayStats: { earned: number; completedCount: number; totalCount: number };
}

/**
 * Adds up a day's jobs for the chosen `filter`. For the workload, each person's run starts at `home`, and unassigned
 * jobs are the owner's, whose id is `businessId`.
 */
export function dayCounts(
  jobs: readonly HomeJob[],
  filter: PersonFilter,
  home?: MaybePlaced | null,
  businessId?: string | null,
): DayCounts {
  const shown = jobs.filter((job) => isInFilter(job, filter));
  const booked = shown.filter(isNotSkipped);
  const completed = shown.filter(({ status }) => status === 'completed');
  // Earnings count for the assignee, not for the helper too.
  const earning = completed.filter((job) => !filter || job.assigned_to === filter);
  const earnedToday = priceOf(earning.filter((job) => job.payment_status !== 'prepaid'));
  const runs = filter ? booked.map((job) => ({ ...job, assigned_to: filter })) : booked;
  return {
    pendingJobs: shown.filter(isToDo),
    completedTodayJobs: completed,
    earnedToday,
    prepaidToday: priceOf(earning.filter((job) => job.payment_status === 'prepaid')),
    bookedToday: priceOf(booked),
    bookedCount: booked.length,
    workload: getRunWorkload(runs, home, businessId),
    endOfDayStats: { earned: earnedToday, completedCount: completed.length, totalCount: shown.length },
  };
}

/** A visit to write a quote brings no money. */
const priceOf = (jobs: HomeJob[]): number => sumOfPrices(jobs.filter((job) => !job.quote_visit_id));

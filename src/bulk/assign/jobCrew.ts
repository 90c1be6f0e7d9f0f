import { isOneOf, type PaymentStatus, SETTLED_OR_SETTLING_STATES } from '@/core/states';
import type { Job } from '@/jobs/job';
import { isBegun } from '@/jobs/times/steps';
import type { CrewChange, JobCrew } from './types';

export const crewOfJob = (job: Partial<JobCrew>): JobCrew => ({
  assigned_to: job.assigned_to ?? null,
  helper_id: job.helper_id ?? null,
});

export const membersOf = ({ assigned_to, helper_id }: JobCrew): string[] =>
  [...new Set([assigned_to, helper_id])].filter((id) => id !== null);

export const sameCrew = (a: JobCrew, b: JobCrew): boolean =>
  a.assigned_to === b.assigned_to && a.helper_id === b.helper_id;

export const changesMainWorker = ({ from, to }: CrewChange): boolean => from.assigned_to !== to.assigned_to;

export const reversed = <Change extends CrewChange>(change: Change): Change => ({
  ...change,
  from: change.to,
  to: change.from,
});

/** A job in one of these states keeps its helper, unless its main worker changes. */
const HELPER_SKIP_PAY = SETTLED_OR_SETTLING_STATES;

export const isHelperLocked = (job: { payment_status?: PaymentStatus }): boolean =>
  isOneOf<PaymentStatus>(HELPER_SKIP_PAY, job.payment_status);

/** `openVisits` are the jobs at which a worker's phone has arrived and not left. */
export const isOnSite = (
  job: Pick<Job, 'id' | 'started_at' | 'completed_at' | 'scheduled_date'>,
  openVisits?: ReadonlySet<string>,
): boolean => (isBegun(job) && !job.completed_at) || !!openVisits?.has(job.id);

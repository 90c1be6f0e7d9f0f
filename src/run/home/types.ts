import type { ShownJob } from '@/jobs/cachedJobs';
import type { Job } from '@/jobs/job';
import type { RunJob } from '../cards/workItem';

/** A job of the day's run, with what its card says of the client's money and of who does it. */
export interface HomeJob extends ShownJob {
  /** The client's saved card or bank account can be charged. */
  has_authority: boolean;
  /** The client has paid ahead for visits like this one. */
  has_prepaid: boolean;
  assigned_to_name: string | null;
  assigned_to_color: string | null;
  helper_name: string | null;
  helper_color: string | null;
  billed?: RunJob['billed'];
}

/** Whose jobs are shown: a member's by user id, the unassigned ones (null), or everyone's (undefined). */
export type PersonFilter = string | null | undefined;

export type StatusTab = 'pending' | 'completed' | 'skipped';

export type HomeView = 'run' | 'crew';

export const isInFilter = (job: Pick<Job, 'assigned_to' | 'helper_id'>, filter: PersonFilter): boolean =>
  filter === undefined ||
  (filter === null ? !job.assigned_to : [job.assigned_to, job.helper_id].includes(filter));

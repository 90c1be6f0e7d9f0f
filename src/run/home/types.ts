import type { ShownJob } from '@/jobs/cachedJobs';
import type { WorkRunJob } from '../cards/workItem';

/** A job of the day's run, with what its card shows about payment and crew. */
export interface HomeJob extends ShownJob {
  /** The client's saved card or bank account can be charged. */
  has_authority: boolean;
  /** The client has paid ahead for visits like this one. */
  has_prepaid: boolean;
  assigned_to_name: string | null;
  assigned_to_color: string | null;
  helper_name: string | null;
  helper_color: string | null;
  billed?: WorkRunJob['billed'];
}

export type StatusTab = 'pending' | 'completed' | 'skipped';

export type HomeView = 'run' | 'crew';

import type { WorkloadJob } from '@/scheduling/quickAddWorkload';
import type { CrewOption } from '../../types';
import type { DaySearch } from '../workload/jobToPlace';

export interface StepDateProps extends DaySearch {
  date?: string | null;
  /** Agreed with the client: nothing can be chosen. */
  lockedDate?: string | null;
  setDate: (day: string) => void;
  onNext: () => void;
  onBack: () => void;
  /** The job's start, if the user has set one. */
  fixedStartTime?: string | null;
  /** Only when the job is booked for a chosen member: the days are judged by their run. */
  operators?: readonly CrewOption[];
  /** Hears whom the day suits that the step chose by itself. */
  onOperatorRecommended?: (userId: string) => void;

  /** The chosen day's jobs, which the host loads. */
  existingJobs: readonly WorkloadJob[];
  loadingSchedule?: boolean;
  scheduleError?: boolean;
  onRetrySchedule?: () => void;
}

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
  /** Given only if a member is chosen: the days are then scored by that member's run. */
  operators?: readonly CrewOption[];
  /** Called when the step itself selects a day, with the best member for that day. */
  onOperatorRecommended?: (userId: string) => void;

  /** The chosen day's run, which the host loads. */
  existingJobs: readonly WorkloadJob[];
  loadingSchedule?: boolean;
  scheduleError?: boolean;
  onRetrySchedule?: () => void;
}

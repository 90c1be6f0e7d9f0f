import { type TimedWork, workEndedAt } from './workEnd';

/** The change that marks the job as done. It also stops the timer, if that runs. */
export const doneChange = (job: TimedWork & { id: string; updated_at?: string | null }) => ({
  id: job.id,
  patch: { status: 'completed' as const, completed_at: workEndedAt(job) },
  known: job.updated_at,
});

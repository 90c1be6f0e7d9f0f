import { type TimedWork, workEndedAt } from './workEnd';

/** Marks the job as done. If its timer runs, the timer stops. */
export const doneChange = (job: TimedWork & { id: string; updated_at?: string | null }) => ({
  id: job.id,
  patch: { status: 'completed' as const, completed_at: workEndedAt(job) },
  known: job.updated_at,
});

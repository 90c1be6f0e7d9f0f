import { noteStopBeforeDone, type TimedWork, workEndedAt } from './workEnd';

/** The change that marks the open job as done. It also stops the timer, if that runs. */
export function doneChange(job: TimedWork & { id: string; updated_at?: string | null }) {
  const completed_at = workEndedAt(job);
  if (completed_at === job.completed_at) noteStopBeforeDone(completed_at);
  return { id: job.id, patch: { status: 'completed' as const, completed_at }, known: job.updated_at };
}

import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import type { ShownJob } from '@/jobs/cachedJobs';
import { doneChange } from '@/jobs/doneChange';
import { isToDo } from '@/jobs/status';
import { workEndedAt } from '@/jobs/workEnd';
import { notifyJobTimerWrite } from '@/timer/jobTimerWrites';
import { applyTimerSteps, isBegun, runsJob, type TimerStep } from '@/jobs/times/steps';
import { changeJob, showAndWrite } from './taps';
import type { JobPatch, Run } from './types';

/** Shows the new start time at once. It is sent after the write that ends the previous job. */
export async function startJob(run: Run, id: string): Promise<void> {
  if (!getCachedBusinessId()) return;
  const closing = autoCloseOnNavigate(run, id);
  const job = run.store.findJob(id);
  const isStopped = job?.completed_at && isToDo(job);
  const patch: JobPatch = { started_at: new Date().toISOString(), ...(isStopped && { completed_at: null }) };
  // If two members start the job, the first start counts.
  const change = { id, patch, whilePending: true, seen: { started_at: job?.started_at } };
  const starting = showAndWrite(run, change, { after: closing });
  const [written] = await Promise.all([starting, closing]);
  if (written !== 'refused') {
    return logger.logEvent('job_started', { job_id: id, online: written === 'sent' });
  }
  await run.reload();
  const now = run.store.findJob(id);
  if (!now || !isToDo(now) || !isBegun(now)) toastError(t('phase3.bookingChanged'));
}

/** The job stays pending: it is stopped, not done. */
export async function stopJob(run: Run, id: string): Promise<void> {
  if (!getCachedBusinessId()) return;
  const patch = { completed_at: workEndedAt(run.store.findJob(id)) };
  const written = await changeJob(run, { id, patch, whilePending: true });
  if (written !== 'refused') logger.logEvent('job_stopped', { job_id: id, online: written === 'sent' });
}

export async function autoCloseOnNavigate(run: Run, nextId: string): Promise<void> {
  if (!getCachedBusinessId()) return;
  const job = run.store.get().jobs.find((other) => other.id !== nextId && isOwnRunning(other));
  if (!job) return;
  if (job.seasonal_plan_id) {
    await run.completeSeasonal(job);
    return;
  }

  const written = await showAndWrite(run, doneChange(job));
  // The member didn't ask for this completion, so there is nothing to tell them.
  if (written === 'refused') return void run.reload();
  logger.logEvent('job_completed_via_autoclose', {
    job_id: job.id,
    ...(written === 'queued' && { offline: true }),
  });
}

const isOwnRunning = (job: ShownJob): boolean =>
  isToDo(job) && !job.completed_at && isBegun(job) && runsJob(job, getCachedUserId(), getCachedBusinessId());

export function publishTimerSteps({ store }: Run, steps: TimerStep[]): void {
  const { jobs } = store.get();
  const stepped = applyTimerSteps(jobs, steps).filter((job, place) => job !== jobs[place]);
  const times = stepped.map(
    ({ id, started_at, completed_at }) => [id, { started_at, completed_at }] as const,
  );
  if (times.length) store.showChange(new Map(times)).settle();
}

/**
 * Writes an automatic start or stop of a job's timer. If the backend's job isn't as expected, the step is queued: an
 * earlier step may not have arrived yet. Throws if the job is no longer on screen, so that the step is planned again.
 */
export async function applyTimerStep(run: Run, step: TimerStep): Promise<void> {
  const businessId = getCachedBusinessId();
  if (!businessId) return;
  const job = run.store.findJob(step.jobId);
  if (!job) throw new Error('timer_job_not_listed');
  if (job.status !== 'pending') return;
  const isShown = applyTimerSteps([job], [step])[0] !== job;
  try {
    await showAndWrite(run, { id: job.id, patch: step.patch, timerGuard: step.guard, isHidden: !isShown });
  } finally {
    notifyJobTimerWrite(businessId);
  }
}

interface TimeEdit {
  started_at: string | null;
  completed_at: string | null;
  edit_reason: string;
}

export async function overrideJobTime(
  run: Run,
  id: string,
  edit: TimeEdit,
  edited_by_role: 'admin' | 'crew',
): Promise<void> {
  if (!getCachedBusinessId()) return;
  const before = run.store.findJob(id);
  const patch = { ...edit, edited_by: getCachedUserId() };
  if ((await changeJob(run, { id, patch })) === 'refused') throw new Error('job_changed');
  logger.logEvent('job_time_overridden', {
    job_id: id,
    original_started_at: before?.started_at ?? null,
    original_completed_at: before?.completed_at ?? null,
    new_started_at: edit.started_at,
    new_completed_at: edit.completed_at,
    edited_by_role,
  });
}

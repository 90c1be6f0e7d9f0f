import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { isToDo } from '@/jobs/status';
import { notifyJobTimerWrite } from '@/timer/jobTimerWrites';
import { applyTimerSteps, runsJob, type TimerStep } from '@/timer/steps';
import type { HomeJob } from '../types';
import { completeSeasonal } from './seasonalVisit';
import { changeJob, showAndWrite } from './taps';
import type { HomeDay, JobPatch } from './types';

const now = () => new Date().toISOString();

/** The start is stamped and shown at the tap; only its write waits for the previous job's. */
export async function startJob(home: HomeDay, id: string): Promise<void> {
  if (!getCachedBusinessId()) return;
  const closing = autoCloseOnNavigate(home, id);
  const job = home.store.findJob(id);
  const isStopped = job?.completed_at && isToDo(job);
  const patch: JobPatch = { started_at: now(), ...(isStopped && { completed_at: null }) };
  const [written] = await Promise.all([changeJob(home, { id, patch }, closing), closing]);
  if (written !== 'refused') logger.logEvent('job_started', { job_id: id, online: written === 'sent' });
}

/** The job stays pending: it is stopped, not done. */
export async function stopJob(home: HomeDay, id: string): Promise<void> {
  if (!getCachedBusinessId()) return;
  const written = await changeJob(home, { id, patch: { completed_at: now() } });
  if (written !== 'refused') logger.logEvent('job_stopped', { job_id: id, online: written === 'sent' });
}

export async function autoCloseOnNavigate({ store, reload }: HomeDay, nextId: string): Promise<void> {
  if (!getCachedBusinessId()) return;
  const job = store.get().jobs.find((other) => other.id !== nextId && isOwnRunning(other));
  if (!job) return;
  if (job.seasonal_plan_id) {
    await completeSeasonal(store, job);
    return;
  }

  const written = await showAndWrite(store, {
    id: job.id,
    patch: { status: 'completed', completed_at: now() },
  });
  // The member didn't ask for this completion, so there is nothing to tell them.
  if (written === 'refused') return void reload();
  logger.logEvent('job_completed_via_autoclose', {
    job_id: job.id,
    ...(written === 'queued' && { offline: true }),
  });
}

const isOwnRunning = (job: HomeJob): boolean =>
  isToDo(job) &&
  !!job.started_at &&
  !job.completed_at &&
  runsJob(job, getCachedUserId(), getCachedBusinessId());

export function publishTimerSteps({ store }: HomeDay, steps: TimerStep[]): void {
  const { jobs } = store.get();
  const stepped = applyTimerSteps(jobs, steps).filter((job, place) => job !== jobs[place]);
  const times = stepped.map(
    ({ id, started_at, completed_at }) => [id, { started_at, completed_at }] as const,
  );
  if (times.length) store.showChange(new Map(times)).settle();
}

/** A step that the backend's row doesn't fit is queued too: what it builds on may still be on its way. */
export async function applyTimerStep({ store }: HomeDay, step: TimerStep): Promise<void> {
  const businessId = getCachedBusinessId();
  const job = store.findJob(step.jobId);
  if (!businessId || job?.status !== 'pending') return;
  const isShown = applyTimerSteps([job], [step])[0] !== job;
  try {
    await showAndWrite(store, { id: job.id, patch: step.patch, timerGuard: step.guard, isHidden: !isShown });
  } finally {
    notifyJobTimerWrite(businessId);
  }
}

export async function overrideJobTime(
  home: HomeDay,
  id: string,
  started_at: string | null,
  completed_at: string | null,
): Promise<void> {
  if (!getCachedBusinessId()) return;
  const before = home.store.findJob(id);
  const edit = { edited_by: getCachedUserId(), edit_reason: t('dayClosure.editReasonTimeAdjusted') };
  if ((await changeJob(home, { id, patch: { started_at, completed_at, ...edit } })) === 'refused') return;
  logger.logEvent('job_time_overridden', {
    job_id: id,
    original_started_at: before?.started_at ?? null,
    original_completed_at: before?.completed_at ?? null,
    new_started_at: started_at,
    new_completed_at: completed_at,
    edited_by_role: 'admin',
  });
}

import { getBusinessDateOffset, getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import { initRegionalClient } from '@/core/backend/client';
import { getCachedUserId, hydrateAuthCache } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { messageOf, withTimeout } from '@/core/net';
import { type CachedJob, getCachedJobs } from '@/core/offline/caches';
import { writeJob } from '@/jobs/writes/writeJob';
import { exclusively } from '@/platform/lock';
import { fetchJobsOfDays } from '../automation/automationData';
import { jobsWithNeighbours } from '../automation/neighbours';
import { runTimerAutomation } from '../automation/runAutomation';
import { automationAllowed, readOwnEvents } from '../eventQueue';
import { onJobDeparture } from '../jobEndingNotice';
import { notifyJobTimerWrite } from '../jobTimerWrites';
import { instantOf, MINUTE_MS } from '@/jobs/times/timerRules';
import { runsJob, type TimerStep } from '@/jobs/times/steps';
import { getJobTimeVisits } from '../store/jobVisits';
import { currentScope } from '../store/lists';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import { noteRetry, oweTimerWrites, readOwedWrites, removeOwedWrites } from './owedWrites';
import { fetchTimedJobs } from './syncData';
import { syncTimeLogs } from './syncTimeLogs';

// When the worker reaches or leaves a job, the system wakes the app for a few seconds, without any screen. The job's
// timer is started or stopped in this time. In case the time is too short, the phone keeps a list of the jobs, to try
// again when mileage recording wakes the app.

const PASS_MS = 9000;
const CALL_MS = 8000;

interface Pass {
  jobIds: readonly string[];
  workerId: string;
  businessId: string;
  /** In milliseconds. */
  deadline: number;
  /** If true, a successful pass removes its jobs from the list of those to be tried again. */
  settles?: boolean;
}

/** Starts and stops the timer of a job that the worker has reached or left. Ends at the deadline, and never throws. */
export const runBackgroundPassWithin = (
  { jobId, workerId, businessId }: { jobId: string; workerId: string; businessId: string },
  deadline = Date.now() + PASS_MS,
): Promise<void> => until(deadline, runPass({ jobIds: [jobId], workerId, businessId, deadline }));

/** Catches up on what earlier passes had no time for. Ends at the deadline, and never throws. */
export const runBackgroundTimerMaintenance = (deadline: number): Promise<void> =>
  until(deadline, maintain(deadline));

/** Stops waiting at the deadline. The work itself ends at its next step. */
const until = (deadline: number, work: Promise<void>): Promise<void> =>
  withTimeout(work.catch(logFailure), Math.max(deadline - Date.now(), 0)).catch(() => {});

const logFailure = (failure: unknown): void =>
  logger.logEvent('autotimer_background_fail', { error: messageOf(failure).slice(0, 80) || 'unknown' });

const runPass = (pass: Pass): Promise<void> =>
  exclusively('background timer pass', async () => {
    if (Date.now() < pass.deadline) await workTimers(pass);
  });

/** Loads the backend's client and the sign-in, in case no screen has done so. */
async function wake(): Promise<void> {
  await initRegionalClient();
  if (!getCachedUserId()) await hydrateAuthCache();
}

async function isAllowed({ workerId, businessId }: Pick<Pass, 'workerId' | 'businessId'>): Promise<boolean> {
  if (!(await automationAllowed())) return false;
  const scope = currentScope();
  return scope?.user === workerId && scope.business === businessId;
}

async function workTimers(pass: Pass): Promise<void> {
  const { deadline } = pass;
  const allowed = () => isAllowed(pass);
  const mayGoOn = async () => Date.now() < deadline && (await allowed()) && Date.now() < deadline;

  await wake();
  if (!(await mayGoOn())) return;
  await oweTimerWrites(pass.jobIds);
  const synced = await syncTimeLogs({ allowed, deadline });
  if (synced.jobIds.length) await oweTimerWrites(synced.jobIds);
  const jobIds = [...new Set([...synced.jobIds, ...pass.jobIds])];

  const visits = await getJobTimeVisits(jobIds);
  if (!(await mayGoOn())) return;
  if (visits.length) await followVisits(pass, jobIds, visits, mayGoOn);
  if (pass.settles && !synced.failed && (await mayGoOn())) await removeOwedWrites(new Set(jobIds));
}

async function followVisits(
  { workerId, businessId }: Pass,
  jobIds: readonly string[],
  visits: readonly JobTimeVisit[],
  mayGoOn: () => Promise<boolean>,
): Promise<void> {
  const jobs = await fetchTimedJobs(businessId, jobIds, CALL_MS);
  // Neighbouring jobs matter only for an owner.
  const days = workerId === businessId ? jobs.flatMap(({ scheduled_date }) => scheduled_date ?? []) : [];
  const dayJobs = days.length ? await fetchJobsOfDays(businessId, [...new Set(days)], CALL_MS) : [];
  const neighbours = jobsWithNeighbours(dayJobs, workerId, businessId);
  if (!(await mayGoOn())) return;

  const visitsByJob = new Map(jobIds.map((id) => [id, visits.filter(({ job_id }) => job_id === id)]));
  const context = { business: businessId, user: workerId, neighbours };
  const steps = await runTimerAutomation(jobs, visitsByJob, context, resolveBusinessTz(), async (step) => {
    if (!(await mayGoOn())) throw new Error('autotimer_cancelled');
    await writeStep(step, businessId);
  });
  for (const { jobId, kind, inferred, patch } of steps) {
    logger.logEvent('autotimer_timer_step', { kind, inferred, background: true });
    if (patch.completed_at) await onJobDeparture(jobId);
  }
}

async function writeStep({ jobId: id, patch, guard }: TimerStep, businessId: string): Promise<void> {
  try {
    await writeJob({ id, patch, timerGuard: guard }, { ms: CALL_MS, keepsAnyFailure: true });
  } finally {
    notifyJobTimerWrite(businessId);
  }
}

/** For this long after an arrival or a departure, a timer may have to be started or stopped. */
const RECENT_MS = 20 * MINUTE_MS;
const RETRY_MS = 5 * MINUTE_MS;
const OWED_FOR_MS = 12 * 60 * MINUTE_MS;
const DAYS_BACK = 2;

async function maintain(deadline: number): Promise<void> {
  const isOver = () => Date.now() >= deadline;
  if (isOver()) return;
  await wake();
  const scope = currentScope();
  if (!scope || isOver()) return;
  const member = { workerId: scope.user, businessId: scope.business };
  if (!(await isAllowed(member)) || isOver()) return;

  const events = await readOwnEvents(scope.user, scope.business);
  const owed = await readOwedWrites();
  const now = Date.now();
  const isRecent = events.some(({ at }) => now - instantOf(at) <= RECENT_MS);
  const isRetry = !isRecent && !!owed && now - owed.since <= OWED_FOR_MS && now - owed.last >= RETRY_MS;
  if (!(isRecent || isRetry) || isOver()) return;
  if (isRetry) await noteRetry();

  const today = getBusinessToday();
  const isDue = (job: CachedJob) =>
    job.status === 'pending' &&
    !job.archived &&
    runsJob(job, member.workerId, member.businessId) &&
    ((job.started_at && !job.completed_at) || isWithin(job.scheduled_date, today));
  const jobIds = new Set([
    ...events.map(({ jobId }) => jobId),
    ...(owed?.jobIds ?? []),
    ...(await getCachedJobs()).filter(isDue).map(({ id }) => id),
  ]);
  if (!jobIds.size) return removeOwedWrites(jobIds);
  await runPass({ ...member, jobIds: [...jobIds], deadline, settles: true });
}

const isWithin = (day: string | null | undefined, today: string): boolean =>
  !!day && day <= today && day >= getBusinessDateOffset(today, -DAYS_BACK);

import { getIsoDateInTz, resolveBusinessTz } from '@/core/businessDay';
import { isMissingFunctionError } from '@/core/dbErrors';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { canWait } from '@/core/offline/canWait';
import { readCopy } from '@/core/offline/readCopy';
import { createListeners } from '@/core/store';
import { fetchJobRows } from '@/jobs/writes/writeData';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';
import { storage } from '@/platform/storage';
import { haversineM } from '@/scheduling/route';
import type { MaybePlaced } from '@/scheduling/travel';
import { onJobDeparture } from '../jobEndingNotice';
import { AUTOTIMER_RULES, instantOf, MINUTE_MS, type VisitLog } from '@/jobs/times/timerRules';
import { runsJob } from '@/jobs/times/steps';
import { autoCompleteJobs, fetchJobsOfDays, fetchBusinessPlace } from './automationData';
import { isNextToHome, NEIGHBOUR_SPLIT_RADIUS_M, pinOf, workedBy } from './neighbours';

const AUTO_DONE_MIN_MS = 5 * MINUTE_MS;
/** A pending job this close may be the one that the visit was for. */
const NEIGHBOUR_RADIUS_M = 300;
const MOST_TRIES = 5;
const TRIES_KEY = 'AUTO_DONE_RETRIES';
const MOST_REMEMBERED = 300;
/** The jobs that this phone has sent as completed. It doesn't send them again if they are reopened. */
const HANDED_IN_KEY = 'AUTO_DONE_JOB_IDS';

const { subscribe, notify } = createListeners();

/** Calls the listener when jobs were completed because the worker had left them. */
export const subscribeAutoDone = subscribe;

export interface AutoDoneCandidate {
  jobId: string;
  startedAt: string;
  completedAt: string;
  day: string;
}

/** The jobs that were visited for long enough and left for good, each with its first arrival and last departure. */
export function autoDoneCandidates(
  visits: readonly VisitLog[],
  zone: string,
  now = Date.now(),
): AutoDoneCandidate[] {
  const candidates = new Map<string, AutoDoneCandidate>();
  for (const visit of visits) {
    const { jobId, arrivedAt, departedAt, source, overlap, provenExit } = visit;
    const isUnseen = visit.inferredArrival || visit.inferredExit || visit.wasThere;
    if (source !== 'auto' || !departedAt || overlap || isUnseen) continue;
    const departed = instantOf(departedAt);
    if (!(departed - instantOf(arrivedAt) >= AUTO_DONE_MIN_MS)) continue;
    if (!provenExit && now - departed <= AUTOTIMER_RULES.rejoinWindowMs) continue;
    const day = getIsoDateInTz(zone, departedAt);
    if (getIsoDateInTz(zone, arrivedAt) !== day) continue;
    const known = candidates.get(jobId);
    const isFirst = !known || instantOf(arrivedAt) < instantOf(known.startedAt);
    const isLast = !known || departed > instantOf(known.completedAt);
    candidates.set(jobId, {
      jobId,
      startedAt: isFirst ? arrivedAt : known.startedAt,
      completedAt: isLast ? departedAt : known.completedAt,
      day,
    });
  }
  return [...candidates.values()];
}

/**
 * Completes the jobs that these visits were clearly for, if `gate` still allows it, and returns how many. Throws only
 * if the same visits should be tried again.
 */
export async function autoCompleteVisitedJobs(
  visits: readonly VisitLog[],
  businessId: string,
  workerId = visits.find((visit) => visit.workerId)?.workerId,
  gate: () => Promise<boolean> = async () => true,
): Promise<number> {
  try {
    return workerId ? await complete(visits, businessId, workerId, gate) : 0;
  } catch (failure) {
    const message = messageOf(failure);
    logger.logEvent('autotimer_auto_done_fail', { error: message.slice(0, 80) || 'unknown' });
    const isStopped = ['autotimer_deadline', 'time_account_changed'].includes(message);
    if (isStopped || (canWait(failure) && (await hasTriesLeft(failure)))) throw failure;
    return 0;
  }
}

async function complete(
  visits: readonly VisitLog[],
  businessId: string,
  workerId: string,
  gate: () => Promise<boolean>,
): Promise<number> {
  const handedIn = await readHandedIn();
  const candidates = autoDoneCandidates(visits, resolveBusinessTz()).filter(
    ({ jobId }) => !handedIn.includes(jobId),
  );
  if (!candidates.length) return 0;
  const [jobs, home] = await Promise.all([
    fetchJobsOfDays(businessId, [...new Set(candidates.map(({ day }) => day))]),
    fetchBusinessPlace(businessId),
  ]);
  const known = { jobs, home, workerId, businessId };
  const eligible = candidates.filter((candidate) => isClear(candidate, known));
  if (!eligible.length) return 0;

  const ids = eligible.map(({ jobId }) => jobId);
  const handIn = async () => {
    const isAllowed = await gate();
    if (isAllowed) await autoCompleteJobs(eligible);
    return isAllowed;
  };
  try {
    if (!(await writeJobsOnline(ids, handIn, Boolean))) return 0;
  } catch (failure) {
    if (!isMissingFunctionError(failure, 'auto_complete_jobs')) throw failure;
    logger.logEvent('autotimer_auto_done_unavailable', { eligible: eligible.length });
    return 0;
  }
  // If the phone can't store these ids, a job that is reopened may be completed again.
  await storage.remove(TRIES_KEY).catch(() => {});
  const remembered = [...handedIn, ...ids].slice(-MOST_REMEMBERED);
  await storage.set(HANDED_IN_KEY, JSON.stringify(remembered)).catch(() => {});

  const done = (await fetchJobRows(ids)).filter(({ status }) => status === 'completed');
  if (done.length) notify();
  for (const { id } of done) await onJobDeparture(id);
  const counts = { candidates: candidates.length, eligible: eligible.length, done: done.length };
  logger.logEvent('autotimer_auto_done', counts);
  return done.length;
}

interface Known {
  jobs: Awaited<ReturnType<typeof fetchJobsOfDays>>;
  home: MaybePlaced | null;
  workerId: string;
  businessId: string;
}

/** Whether the visit can only have been for this job. */
function isClear({ jobId, day }: AutoDoneCandidate, { jobs, home, workerId, businessId }: Known): boolean {
  const job = jobs.find(({ id }) => id === jobId);
  const pin = job && pinOf(job);
  if (!pin || job.status !== 'pending' || job.seasonal_plan_id || job.scheduled_date !== day) return false;
  if (!runsJob(job, workerId, businessId) || isNextToHome(pin, home)) return false;
  return !jobs.some((other) => {
    const otherPin = other.id !== jobId && pinOf(other);
    if (!otherPin) return false;
    const metres = haversineM(pin, otherPin);
    if (other.status === 'pending') return metres <= NEIGHBOUR_RADIUS_M;
    // The worker may have come only for `other`, which is done, or for both jobs.
    const isOwnWork = other.status === 'completed' && workedBy(other, workerId, businessId);
    return isOwnWork && metres <= NEIGHBOUR_SPLIT_RADIUS_M;
  });
}

async function readHandedIn(): Promise<string[]> {
  const ids = await readCopy(HANDED_IN_KEY);
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [];
}

async function hasTriesLeft(failure: unknown): Promise<boolean> {
  const tries = (Number(await readCopy(TRIES_KEY)) || 0) + 1;
  if (tries < MOST_TRIES) {
    await storage.set(TRIES_KEY, String(tries)).catch(() => {});
    return true;
  }
  await storage.remove(TRIES_KEY).catch(() => {});
  logger.logEvent('autotimer_auto_done_gave_up', { tries, code: String(Object(failure).code ?? '') });
  return false;
}

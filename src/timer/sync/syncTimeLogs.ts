import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { autoCompleteVisitedJobs } from '../automation/autoDone';
import { automationAllowed, drainAndReconcile } from '../eventQueue';
import { notifyJobTimes } from '../jobTimeChanges';
import { AUTOTIMER_RULES, instantOf, isConfirmedVisit, type VisitLog } from '@/jobs/times/timerRules';
import { refreshJobTimeVisits } from '../store/jobVisits';
import { currentScope, requireCurrent } from '../store/lists';
import { type JobTimeVisit, visitKey } from '@/jobs/times/recordedVisits';
import { applyAutoClock, backfillAutoClock } from './autoClock';
import { saveRecordedVisits } from './syncData';

export interface SyncResult {
  /** How many visits were found in the phone's events. */
  synced: number;
  /** How many stays didn't count as visits. */
  discarded: number;
  /** The jobs whose visits were saved. */
  jobIds: string[];
  failed?: true;
}

interface Options {
  /** Whether the timer may still act by itself. */
  allowed?: () => Promise<boolean>;
  /** In milliseconds. */
  deadline?: number;
}

/**
 * Saves the signed-in worker's visits, and uses them to clock the worker on and off and to complete jobs. It never
 * throws: after a failure, or if the app is killed, the next call does the same again.
 */
export async function syncTimeLogs({
  allowed = automationAllowed,
  deadline,
}: Options = {}): Promise<SyncResult> {
  const nothing = { synced: 0, discarded: 0, jobIds: [] };
  const scope = currentScope();
  if (!scope) return nothing;
  const { user, business } = scope;
  let jobIds: string[] = [];

  function requireGoing(): void {
    if (deadline !== undefined && Date.now() >= deadline) throw new Error('autotimer_deadline');
    requireCurrent(scope!);
  }
  async function gate(): Promise<boolean> {
    requireGoing();
    const isAllowed = await allowed();
    requireGoing();
    return isAllowed;
  }
  async function save(visits: readonly VisitLog[]): Promise<void> {
    requireGoing();
    const now = Date.now();
    const confirmed = visits
      .filter((visit) => isConfirmedVisit(visit, now))
      .map((visit) => asOfNow(visit, now));
    const saved = confirmed.length ? await saveAcceptable(business, confirmed, requireGoing) : [];
    if (!saved.length) return;
    jobIds = [...new Set(saved.map(({ jobId }) => jobId))];
    requireGoing();
    const rows = await refreshJobTimeVisits(jobIds);
    if (await gate()) await applyAutoClock(user, withTimesInForce(saved, rows), business, gate);
    if (await gate()) await autoCompleteVisitedJobs(saved, business, user, gate);
  }

  try {
    const { logs, discarded } = await drainAndReconcile(user, save, business);
    notifyJobTimes();
    if (deadline === undefined) void backfillAutoClock();
    if (logs.length || discarded) {
      const inferred = logs.filter(({ inferredExit }) => inferredExit).length;
      logger.logEvent('autotimer_reconcile', { logs: logs.length, discarded, inferred });
    }
    return { synced: logs.length, discarded, jobIds };
  } catch (failure) {
    const error = messageOf(failure).slice(0, 80) || 'unknown';
    const isLate = error === 'autotimer_deadline';
    logger.logEvent(isLate ? 'autotimer_sync_deadline' : 'autotimer_sync_fail', { error });
    return { ...nothing, failed: true };
  }
}

/** A worker who has just left may come back, so their visit is saved as still open. */
function asOfNow(visit: VisitLog, now: number): VisitLog {
  const isSure = visit.inferredExit || visit.provenExit;
  const isFresh = now - instantOf(visit.departedAt) < AUTOTIMER_RULES.rejoinWindowMs;
  return isFresh && !isSure ? { ...visit, departedAt: null } : visit;
}

/** Whether the backend has refused a visit for good. The other visits must not wait for it. */
export const isRefusedVisit = (failure: unknown): boolean =>
  /\b(hours_approval_required|hours_invalid_range|time_visit_identity_locked)\b/.test(messageOf(failure));

/** Returns the visits that the backend accepted. */
async function saveAcceptable(
  businessId: string,
  visits: readonly VisitLog[],
  requireGoing: () => void,
): Promise<readonly VisitLog[]> {
  try {
    await saveRecordedVisits(businessId, visits);
    return visits;
  } catch (failure) {
    if (!isRefusedVisit(failure)) throw failure;
    const saved: VisitLog[] = [];
    for (const visit of visits) {
      requireGoing();
      try {
        await saveRecordedVisits(businessId, [visit]);
        saved.push(visit);
      } catch (refusal) {
        if (!isRefusedVisit(refusal)) throw refusal;
      }
    }
    const counts = { refused: visits.length - saved.length, kept: saved.length };
    logger.logEvent('autotimer_visit_refused', { ...counts, code: Object(failure).code ?? '' });
    return saved;
  }
}

/** The visits with their corrected times, without those that somebody has removed or marked as ignored. */
function withTimesInForce(visits: readonly VisitLog[], rows: readonly JobTimeVisit[]): VisitLog[] {
  const byKey = new Map(rows.map((row) => [visitKey(row), row]));
  return visits.flatMap((visit) => {
    const { jobId: job_id, workerId: worker_id, arrivedAt: raw_arrived_at } = visit;
    const row = byKey.get(visitKey({ job_id, worker_id, raw_arrived_at }));
    if (!row || row.ignored) return [];
    const { inferredExit: _recorded, leftBy, ...others } = visit;
    return {
      ...others,
      arrivedAt: row.arrived_at,
      departedAt: row.departed_at,
      ...(row.inferred_exit && { inferredExit: true, leftBy }),
    };
  });
}

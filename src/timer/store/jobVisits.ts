import { getCachedDisplayName, getCachedRole } from '@/core/identity';
import { breakMatchesSpan } from '../breaks';
import { type GeofenceEvent, readEventQueue, visitsFromEvents } from '../eventQueue';
import { notifyJobTimes } from '../jobTimeChanges';
import { instantOf, isConfirmedVisit, type VisitLog } from '@/jobs/times/timerRules';
import { type JobTimeVisit, visitKey } from '@/jobs/times/recordedVisits';
import {
  changeList,
  type RecordedVisitCorrection,
  CORRECTIONS,
  currentScope,
  isCurrent,
  readList,
  readListOrNone,
  REMOVALS,
  type Scope,
  VISITS,
} from './lists';
import { fetchRecordedVisits } from './visitData';

const MOST_CACHED = 2000;

let refreshes = 0;
/** The refresh that read each job's cached visits. A late answer to an earlier refresh must not replace them. */
const newestOf = new Map<string, number>();

/** Reads the jobs' visits from the backend, and keeps them on the phone. */
export async function refreshJobTimeVisits(jobIds: readonly string[]): Promise<JobTimeVisit[]> {
  const scope = currentScope();
  if (!scope || !jobIds.length) return [];
  const refresh = ++refreshes;
  const visits = await fetchRecordedVisits(jobIds, scope);
  await changeList(VISITS, scope, (cached) => {
    const refreshed = new Set(jobIds.filter((id) => refresh > (newestOf.get(id) ?? 0)));
    for (const id of refreshed) newestOf.set(id, refresh);
    const fresh = visits.filter(({ job_id }) => refreshed.has(job_id));
    const others = cached
      .filter(({ job_id }) => !refreshed.has(job_id))
      .sort((a, b) => instantOf(b.raw_arrived_at) - instantOf(a.raw_arrived_at));
    const room = Math.max(MOST_CACHED - fresh.length, 0);
    return [...fresh, ...others.slice(0, room)];
  });
  notifyJobTimes();
  return visits;
}

/**
 * The jobs' visits as the phone knows them, the newest arrival first. They include the user's changes, and visits that
 * the phone has only just recorded.
 */
export async function getJobTimeVisits(jobIds: readonly string[]): Promise<JobTimeVisit[]> {
  const scope = currentScope();
  if (!scope || !jobIds.length) return [];
  const [cached, corrections, events, removals] = await Promise.all([
    readList(VISITS, scope),
    readList(CORRECTIONS, scope),
    readEventQueue(),
    readListOrNone(REMOVALS, scope),
  ]);
  const recorded = await recordedHere(events, scope);
  if (!isCurrent(scope)) return [];

  const wanted = new Set(jobIds);
  const isWanted = ({ job_id }: JobTimeVisit) => wanted.has(job_id);
  const visits = new Map(cached.filter(isWanted).map((visit) => [visitKey(visit), visit]));
  for (const visit of recorded.filter(isWanted)) {
    const key = visitKey(visit);
    visits.set(key, withRecorded(visits.get(key), visit));
  }
  for (const correction of corrections.filter(({ visit }) => isWanted(visit))) {
    const key = visitKey(correction.visit);
    visits.set(key, corrected(visits.get(key) ?? correction.visit, correction, scope));
  }
  for (const { visit } of removals) visits.delete(visitKey(visit));
  return [...visits.values()].sort((a, b) => instantOf(b.arrived_at) - instantOf(a.arrived_at));
}

/** The visits whose arrivals and departures still wait on this phone. */
async function recordedHere(events: readonly GeofenceEvent[], scope: Scope): Promise<JobTimeVisit[]> {
  const { user, business } = scope;
  const now = Date.now();
  const own = events.filter(
    ({ workerId, businessId }) => workerId === user && (!businessId || businessId === business),
  );
  const { logs } = await visitsFromEvents(own, user, now);
  return logs.filter((log) => isConfirmedVisit(log, now)).map((log) => visitOf(log, scope));
}

function visitOf(log: VisitLog, { user, business }: Scope): JobTimeVisit {
  const { jobId, arrivedAt, departedAt, inferredArrival, inferredExit, provenExit } = log;
  return {
    id: '',
    user_id: business,
    job_id: jobId,
    worker_id: user,
    worker_name: getCachedDisplayName() ?? '',
    raw_arrived_at: arrivedAt,
    raw_departed_at: departedAt,
    arrived_at: arrivedAt,
    departed_at: departedAt,
    inferred_arrival: !!inferredArrival,
    inferred_exit: !!inferredExit,
    correction_revision: 0,
    corrected_by: null,
    corrected_by_name: null,
    corrected_at: null,
    owner_adjusted: false,
    ignored: false,
    can_edit: getCachedRole() === 'admin',
    local_only: true,
    ...(provenExit && { exit_proven: true }),
  };
}

/** The phone's own record of a visit is newer than the backend's row, until somebody has corrected the row. */
function withRecorded(row: JobTimeVisit | undefined, recorded: JobTimeVisit): JobTimeVisit {
  if (!row) return recorded;
  if (row.correction_revision > 0) return row;
  const isSameSpan = breakMatchesSpan(
    { start_at: row.arrived_at, end_at: row.departed_at ?? '' },
    recorded.arrived_at,
    recorded.departed_at,
  );
  const accepted_break_minutes = isSameSpan ? row.accepted_break_minutes : 0;
  return { ...recorded, id: row.id, local_only: false, accepted_break_minutes };
}

function corrected(
  visit: JobTimeVisit,
  correction: RecordedVisitCorrection,
  { user, business }: Scope,
): JobTimeVisit {
  const { start, end, ignored, issue } = correction;
  if (issue) return { ...visit, sync_issue: issue };
  return {
    ...visit,
    arrived_at: start,
    departed_at: end,
    ignored,
    inferred_arrival: false,
    inferred_exit: false,
    pending: true,
    corrected_by: user,
    corrected_by_name: getCachedDisplayName(),
    owner_adjusted: user === business,
  };
}

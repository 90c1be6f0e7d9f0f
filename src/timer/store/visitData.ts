import { getClient } from '@/core/backend/state';
import { isMissingFunctionError } from '@/core/dbErrors';
import { isOperator } from '@/core/identity';
import { dataOf, messageOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { randomUuid } from '@/platform/uuid';
import { cachedAcceptedWorkBreaks, readAcceptedWorkBreaks } from '../acceptedBreaks';
import { type AcceptedBreak, breakMatchesSpan } from '../breaks';
import { type JobTimeVisit, visitKey } from '@/jobs/times/recordedVisits';
import { type RecordedVisitCorrection, requireCurrent, type Scope } from './lists';

export const IDS_A_CALL = 50;
const PAGE_SIZE = 50;
const CALL_MS = 12_000;

export async function fetchRecordedVisits(jobIds: readonly string[], scope: Scope): Promise<JobTimeVisit[]> {
  const [visits, breaks] = await Promise.all([fetchRows(jobIds, scope), breaksOf(jobIds)]);
  requireCurrent(scope);
  return visits.map((visit) => ({ ...visit, accepted_break_minutes: acceptedMinutes(visit, breaks) }));
}

export async function findRecordedVisit(
  visit: JobTimeVisit,
  scope: Scope,
): Promise<JobTimeVisit | undefined> {
  const rows = await fetchRows([visit.job_id], scope);
  requireCurrent(scope);
  return rows.find((row) => visitKey(row) === visitKey(visit));
}

async function fetchRows(jobIds: readonly string[], scope: Scope): Promise<JobTimeVisit[]> {
  const pieces = piecesOf([...new Set(jobIds)], IDS_A_CALL);
  const requireScope = () => requireCurrent(scope);
  const rows = (await Promise.all(pieces.map((ids) => fetchVisitPages(ids, CALL_MS, requireScope)))).flat();
  return rows
    .filter(({ user_id }) => user_id === scope.business)
    .map((row) => ({ ...row, can_edit: row.can_edit && !isOperator() }));
}

/** Every visit of up to 50 jobs, the newest first. `beforePage` may throw to end the read. */
export async function fetchVisitPages(
  p_job_ids: string[],
  pageMs: number,
  beforePage = () => {},
): Promise<JobTimeVisit[]> {
  const rows: JobTimeVisit[] = [];
  for (let isLast = false; !isLast;) {
    beforePage();
    const last = rows.at(-1);
    const after = last && { p_before_arrival: last.raw_arrived_at, p_before_id: last.id };
    const call = getClient().rpc('get_job_time_visits', { p_job_ids, p_limit: PAGE_SIZE, ...after });
    const page = (await dataOf(call, pageMs)) as JobTimeVisit[];
    rows.push(...page);
    isLast = page.length < PAGE_SIZE;
  }
  return rows;
}

/** If the breaks can't be loaded, the phone's copy is used. */
const breaksOf = (jobIds: readonly string[]): Promise<AcceptedBreak[]> =>
  readAcceptedWorkBreaks(jobIds).catch((failure) => {
    if (messageOf(failure) === 'time_account_changed') throw failure;
    return cachedAcceptedWorkBreaks(jobIds).catch(() => []);
  });

const acceptedMinutes = (visit: JobTimeVisit, breaks: readonly AcceptedBreak[]): number =>
  breaks.find(
    (accepted) =>
      accepted.target_kind === 'visit' &&
      accepted.target_id === visit.id &&
      accepted.worker_id === visit.worker_id &&
      breakMatchesSpan(accepted, visit.arrived_at, visit.departed_at),
  )?.break_minutes ?? 0;

export async function correctRecordedVisit(
  visitId: string,
  correction: RecordedVisitCorrection,
): Promise<void> {
  const { requestId, start, end, ignored, expectedRevision } = correction;
  const times = { p_request_id: requestId, p_visit_id: visitId, p_arrived_at: start, p_departed_at: end };
  if (end && !ignored) {
    try {
      await dataOf(getClient().rpc('save_job_time_visit', times), CALL_MS);
      return;
    } catch (failure) {
      if (!isMissingFunctionError(failure, 'save_job_time_visit')) throw failure;
    }
  }
  const call = { ...times, p_expected_revision: expectedRevision, p_ignored: ignored };
  await dataOf(getClient().rpc('correct_job_time_visit', call), CALL_MS);
}

/** Where the backend is too old to remove a visit, marks it as ignored instead. */
export async function removeRecordedVisit(visit: JobTimeVisit): Promise<void> {
  try {
    await dataOf(getClient().rpc('remove_job_time_visit', { p_visit_id: visit.id }), CALL_MS);
  } catch (failure) {
    if (!isMissingFunctionError(failure, 'remove_job_time_visit')) throw failure;
    if (visit.ignored || !visit.can_edit || visit.source === 'manual') return;
    const { arrived_at: start, departed_at: end, correction_revision: expectedRevision } = visit;
    const leavingOut = { requestId: randomUuid(), visit, start, end, ignored: true, expectedRevision };
    await correctRecordedVisit(visit.id, leavingOut);
  }
}

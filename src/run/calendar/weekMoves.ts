import { toast, toastError } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import type { ShownJob } from '@/jobs/cachedJobs';
import type { Job } from '@/jobs/job';
import { moveJob } from '@/jobs/series/moveJob';
import { askMoveScope } from '@/jobs/series/moveScope';
import type { MoveJobResult } from '@/jobs/types';
import { fetchDayOrder, saveDayOrder } from '@/scheduling/dayOrderData';
import { orderAfterDrop, withJobAt } from './dropOrder';
import { type DayMap, type DayWindow, isInWindow, isOfMember, type MemberFilter } from './weekSchedule';

/** With `canTellClient` the caller may offer to tell the client of the new day. */
export type DropResult = { ok: false } | { ok: true; canTellClient: boolean };

interface Drop {
  jobId: string;
  day: string;
  /** The place among the day's other jobs. */
  index: number;
  /** The job as the caller shows it. */
  job?: ShownJob;
}

/** The view on which the job was dropped. */
interface Week {
  businessId: string;
  member: MemberFilter;
  days: DayMap;
  loaded: DayWindow | null;
  changeDays: (change: (days: DayMap) => DayMap) => void;
  refresh: () => Promise<void>;
}

/** Shows the move at once, saves it, tells the user what went wrong, and loads what is stored. */
export async function moveDroppedJob(drop: Drop, week: Week): Promise<DropResult> {
  const { jobId, day } = drop;
  const job = findJob(drop, week);
  if (!job?.scheduled_date || !isOnBackend(job)) return { ok: false };
  const from = job.scheduled_date;
  const scope = day === from || !job.frequency ? 'this_one' : await askMoveScope(job);
  if (scope === 'cancel') return { ok: false };

  const toIndex = Math.min(Math.max(drop.index, 0), othersOn(drop, week).length);
  week.changeDays((days) => withJobAt(days, job, day, toIndex));
  logger.logEvent('week_view_plop_move', { jobId, fromDate: from, toDate: day, toIndex });

  const saveOrder = () => saveOrderOf(drop, week);
  const result = await moveJob({ job, toDate: day, scope, businessId: week.businessId, saveOrder }).then(
    report,
    reportFailure,
  );
  // Puts the job back on screen at once, before the load below.
  if (!result.ok) week.changeDays((days) => withJobAt(days, job, from, week.days[from]?.indexOf(job) ?? 0));
  await week.refresh();
  return result;
}

const findJob = ({ jobId, job }: Drop, { days, member }: Week): ShownJob | undefined =>
  Object.values(days)
    .flat()
    .find(({ id }) => id === jobId) ?? (job?.id === jobId && isOfMember(job, member) ? job : undefined);

const isOnBackend = (job: ShownJob): job is Job => job.status !== 'pending_sync';

const othersOn = ({ day, jobId }: Drop, { days }: Week) => days[day]?.filter(({ id }) => id !== jobId) ?? [];

async function saveOrderOf(drop: Drop, week: Week): Promise<void> {
  const { jobId, day, index } = drop;
  const stored = (await fetchDayOrder(week.businessId, day)).filter(({ id }) => id !== jobId);
  const known = week.loaded && isInWindow(day, week.loaded) ? othersOn(drop, week) : stored;
  const shown = known.filter((job) => isOfMember(job, week.member));
  await saveDayOrder(day, orderAfterDrop(stored, shown, jobId, index));
}

function report(result: MoveJobResult): DropResult {
  const { dateSaved, orderSaved, queuedOffline, refusedReason, canTellClient } = result;
  if (queuedOffline) toast(t('phase3.offlineOrderReview'));
  if (refusedReason) toastError(refusedReason);
  if (!dateSaved) return { ok: false };
  if (!orderSaved && !queuedOffline) toastError(t('calendar.moveCommittedOrderFailed'));
  return { ok: true, canTellClient };
}

function reportFailure(failure: unknown): DropResult {
  toastError(humanizeDbError(failure, t('calendar.moveFailedFallback')));
  return { ok: false };
}

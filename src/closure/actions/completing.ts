import { isIsoDay } from '@/core/businessDay';
import { confirmDialog } from '@/core/dialogs';
import { embeddedRow } from '@/core/embedded';
import { logger } from '@/core/logging/logger';
import { canWait } from '@/core/offline/canWait';
import { queueSeasonalCompletion } from '@/core/offline/writers';
import { shortDay } from '@/i18n/dates';
import { getDateLocale, getPhoneLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import { doneChange } from '@/jobs/doneChange';
import { completeJobs, completeSeasonalVisit, seasonalCompletionFailureCopy } from '@/jobs/visitWrites';
import { workEndedAt } from '@/jobs/workEnd';
import { authoredBy, isStillSignedIn, signedInMember } from '@/jobs/writes/member';
import type { JobChange, ChangeAuthor } from '@/jobs/writes/types';
import { queueJobChange, writeJob } from '@/jobs/writes/writeJob';
import { NotSentError } from '@/jobs/writes/writeOnline';
import { pulseSuccess } from '@/platform/haptics';
import { whileTakenOut } from './rows';
import type { Closure, ClosureJob } from './types';

// Marks visits of past days as done. Changes that can't be sent now wait on the phone.

const ONE_MS = 8000;
const MANY_MS = 12_000;

export async function completeVisit(closure: Closure, visit: ClosureJob): Promise<void> {
  const { setNotice, setPendingJobs, onRefresh } = closure;
  setNotice(null);
  logger.logEvent('closure_job_completed', { jobId: visit.id });
  pulseSuccess();
  const done = doneChange(visit);

  async function write() {
    if (visit.seasonal_plan_id) return completeSeasonal(visit.id, done.patch.completed_at, signedInMember());
    const written = await writeJob(done, { ms: ONE_MS });
    // Somebody else has changed the visit. It leaves the list all the same.
    if (written === 'refused') setNotice(t('phase3.bookingChanged'));
  }
  if (await whileTakenOut(closure, setPendingJobs, visit, write, 'dayClosure.completeJobFailed')) {
    onRefresh?.();
  }
}

/** Only the backend can count a season's visit, so a completion that doesn't reach it is repeated later. */
async function completeSeasonal(id: string, completedAt: string, member: ChangeAuthor): Promise<void> {
  try {
    if (!isStillSignedIn(member)) throw new NotSentError();
    await completeSeasonalVisit(id, member.businessId, completedAt);
  } catch (failure) {
    // If the member has signed out meanwhile, the call fails for that reason, not because of the visit. So the
    // completion is kept, and sent later.
    const isRefused = isStillSignedIn(member) && !canWait(failure);
    if (isRefused) throw new Error(seasonalCompletionFailureCopy(failure));
    await queueSeasonalCompletion(id, completedAt, authoredBy(member));
  }
}

/** Marks visits done after a confirmation. Without ids, all pending ones. */
export async function completeAll(closure: Closure, ids?: string[]): Promise<void> {
  const { pendingJobs, setPendingJobs, setNotice, onRefresh } = closure;
  const visits = ids ? pendingJobs.filter(({ id }) => ids.includes(id)) : pendingJobs;
  if (!visits.length || !(await confirmDone(visits, !!ids, closure.businessCountry))) return;
  setNotice(null);
  logger.logEvent('closure_complete_all', { count: visits.length });

  const failed = await complete(visits);
  const done = visits.flatMap(({ id }) => (failed.has(id) ? [] : id));
  setPendingJobs((rows) => rows.filter(({ id }) => !done.includes(id)));
  if (failed.size) {
    setNotice(tPlural('alerts.catchupPartialSuccess', done.length, { failed: failed.size }));
  }
  pulseSuccess();
  onRefresh?.();
}

function confirmDone(visits: ClosureJob[], areChosen: boolean, country?: string | null): Promise<boolean> {
  return confirmDialog({
    title: tPlural('dayClosure.confirmMarkAllDone', visits.length),
    message: areChosen
      ? t('dayClosure.confirmReviewedJobsBody', {
          jobs: visits.map((visit) => lineOf(visit, getDateLocale(country))).join('\n'),
        })
      : t('dayClosure.confirmMarkAllDoneBody', { from: dayText(firstDayOf(visits), getPhoneLocale()) }),
    confirmText: t('common.done'),
  });
}

function lineOf({ clientName, clients, service_type, scheduled_date }: ClosureJob, locale: string): string {
  const name = clientName || embeddedRow(clients)?.name || service_type || t('term.job');
  return `${name} · ${dayText(scheduled_date, locale)}`;
}

const dayText = (day: string | null | undefined, locale: string): string =>
  isIsoDay(day) ? shortDay(day, locale) : t('dayClosure.olderLabel');

const firstDayOf = (visits: ClosureJob[]): string | undefined =>
  visits.flatMap(({ scheduled_date }) => (isIsoDay(scheduled_date) ? scheduled_date : [])).sort()[0];

/** Returns the ids of the visits whose completion failed. */
async function complete(visits: ClosureJob[]): Promise<Set<string>> {
  const seasonal = visits.filter(({ seasonal_plan_id }) => seasonal_plan_id);
  const others = visits.filter(({ seasonal_plan_id }) => !seasonal_plan_id);
  const failed = await Promise.all([completeSeasonals(seasonal), completeOrdinary(others.map(doneChange))]);
  return new Set(failed.flat());
}

async function completeSeasonals(visits: ClosureJob[]): Promise<string[]> {
  const member = signedInMember();
  const failed: string[] = [];
  for (const visit of visits) {
    await completeSeasonal(visit.id, workEndedAt(visit), member).catch(() => failed.push(visit.id));
  }
  return failed;
}

async function completeOrdinary(changes: JobChange[]): Promise<string[]> {
  const failed: string[] = [];
  if (!changes.length) return failed;
  try {
    await completeJobs(changes, MANY_MS);
  } catch {
    // The phone couldn't store all of the changes, so each is queued on its own. Stored ones aren't queued twice.
    for (const change of changes) await queueJobChange(change).catch(() => failed.push(change.id));
  }
  return failed;
}

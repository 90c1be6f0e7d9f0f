import { chooseDialog, longToast, toast, toastError } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { where } from '@/core/edits';
import { dataOf, isOfflineFailure, messageOf } from '@/core/net';
import {
  BILLED_PLAN_STATES,
  isOneOf,
  type PaymentStatus,
  SETTLED_OR_SETTLING_STATES,
  type ShownStatus,
} from '@/core/states';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { updateJobsOnline } from '../writes/writeOnline';
import { confirmEndSeason, endSeason } from './endSeason';

// While a season is billed, its visits can't be deleted: they are skipped, or removed with the whole season.

const READ_MS = 8000;

/**
 * The id of the visit's season if it is still billed, else null. `seasonal_plan_id` is looked up if it is missing. A
 * season whose state can't be read counts as billed.
 */
export async function billingSeasonForJob(job: {
  id: string;
  seasonal_plan_id?: string | null;
}): Promise<string | null> {
  let planId = job.seasonal_plan_id;
  try {
    if (planId === undefined) {
      const read = getClient().from('jobs').select('seasonal_plan_id').eq('id', job.id).maybeSingle();
      planId = (await dataOf(read, READ_MS))?.seasonal_plan_id;
    }
    if (!planId) return null;
    const read = getClient().from('seasonal_plans').select('billing_status').eq('id', planId).maybeSingle();
    const plan = await dataOf(read, READ_MS);
    return isOneOf(BILLED_PLAN_STATES, plan?.billing_status) ? planId : null;
  } catch {
    return planId ?? null;
  }
}

/** Whether this job is the first visit of a season that is still billed. */
export async function anchorsActivePlan(jobId: string): Promise<boolean> {
  const read = getClient()
    .from('seasonal_plans')
    .select('id')
    .eq('root_job_id', jobId)
    .in('billing_status', BILLED_PLAN_STATES)
    .limit(1);
  const plans = await dataOf(read).catch(() => []);
  return plans.length > 0;
}

export const alertPlanAnchor = (): void => longToast(t('home.jobAnchorsPlan'));

/** Throws a message for the user if the visit can no longer be skipped. */
export async function skipSeasonalVisitOnline(
  { id, scheduled_date }: { id: string; scheduled_date?: string | null },
  businessId: string,
  reason = 'Not Needed',
): Promise<void> {
  const skipped = await updateJobsOnline(
    [id],
    { status: 'skipped', skip_reason: reason },
    (update) =>
      where(update, { user_id: businessId, status: 'pending', scheduled_date, invoice_id: null }).or(
        'payment_status.is.null,payment_status.in.(unpaid,failed)',
      ),
    READ_MS,
  );
  if (!skipped.length) throw new Error(t('seasonals.skipNotPending'));
}

const BILLED: PaymentStatus[] = [...SETTLED_OR_SETTLING_STATES, 'invoiced'];

/** Whether a season's visit can be skipped: it is open, and nobody was billed for it. */
const canSkipVisit = (job: {
  status?: ShownStatus | null;
  payment_status?: PaymentStatus | null;
  invoice_id?: string | null;
}): boolean =>
  job.status === 'pending' && !job.invoice_id && !BILLED.includes(job.payment_status || 'unpaid');

/** The client's first name. Names such as "12 Elm Rd" and "the nurse" are used in full. */
export const clientFirstName = (name?: string | null): string =>
  firstNameOf(name) || name?.trim() || t('term.client');

interface SeasonalVisitDelete {
  planId: string;
  clientFirstName: string;
  canSkip?: boolean;
  skip: () => Promise<void>;
  notify?: (message: string, isError: boolean) => unknown;
}

/** Instead of deleting a season's visit, offers to skip it or end the season. Null if the season isn't billed. */
export async function offerSkipOrEndSeason(
  job: Parameters<typeof billingSeasonForJob>[0] &
    Parameters<typeof canSkipVisit>[0] &
    Parameters<typeof skipSeasonalVisitOnline>[0],
  businessId: string,
  clientName?: string | null,
  notify?: SeasonalVisitDelete['notify'],
) {
  const planId = await billingSeasonForJob(job);
  if (!planId) return null;
  const outcome = await resolveSeasonalVisitDelete({
    planId,
    clientFirstName: clientFirstName(clientName),
    canSkip: canSkipVisit(job),
    skip: () => skipSeasonalVisitOnline(job, businessId),
    notify,
  });
  return { planId, outcome };
}

/**
 * Lets the user skip the visit or end the season. "cancelled" can also mean that the season can't be ended now; the
 * user is then told why.
 */
export async function resolveSeasonalVisitDelete({
  planId,
  clientFirstName: name,
  canSkip = true,
  skip,
  notify = (message, isError) => (isError ? toastError : toast)(message),
}: SeasonalVisitDelete): Promise<'skipped' | 'ended' | 'failed' | 'cancelled'> {
  const chosen = await chooseDialog({
    title: t('seasonals.deleteChoiceTitle'),
    items: [
      { label: t('seasonals.skipThisVisit'), disabled: !canSkip },
      { label: t('seasonals.endTheSeason'), destructive: true },
    ],
  });
  if (chosen === 0 && canSkip) return skipAndTell({ skip, notify });
  if (chosen !== 1) return 'cancelled';

  const summary = await confirmEndSeason(planId, name, (message) => notify(message, true));
  if (!summary) return 'cancelled';
  const result = await endSeason(planId, summary);
  await notify(t(result.ok ? 'seasonals.ended' : result.messageKey), !result.ok);
  return result.ok ? 'ended' : 'failed';
}

async function skipAndTell({ skip, notify }: Required<Pick<SeasonalVisitDelete, 'skip' | 'notify'>>) {
  try {
    await skip();
  } catch (failure) {
    await notify((!isOfflineFailure(failure) && messageOf(failure)) || t('common.connectionRetry'), true);
    return 'failed';
  }
  await notify(t('seasonals.visitSkippedToast'), false);
  return 'skipped';
}

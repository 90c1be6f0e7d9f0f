import { minutesOrUsual } from '../../../supabase/functions/_shared/minutesOrUsual';
import { piecesOf } from '@/core/piecesOf';
import { normalizeFrequency } from '@/jobs/frequencies';
import { isMoneyCommitted, type Job } from '@/jobs/job';
import { reanchorNow, queueReanchor, sendChangesOfSeries } from '@/jobs/series/reanchor';
import type { ReanchorIntent } from '@/jobs/types';
import { serviceNameKey } from '../../../supabase/functions/_shared/serviceNameKey';
import { loadVisitStates, type VisitState } from './moveData';
import type { MovedVisit, MoveOutcome, MoveRunOptions } from './types';

/** The server rebuilds a business's series one by one. Several calls at once only save the network's delay. */
const AT_ONCE = 5;

export interface SeriesMove {
  job: Job;
  /** The very object that the outcome lists, not a copy: `seriesChanged` is set on it. */
  visit: MovedVisit;
}

const COUNTS = { done: 'seriesDone', queued: 'seriesQueued', refused: 'seriesRefused' } as const;

/** Lets each series follow its moved visit, and counts in `outcome` how that went. */
export async function rebuildSeries(
  businessId: string,
  series: SeriesMove[],
  outcome: MoveOutcome,
  onProgress: MoveRunOptions['onProgress'],
): Promise<void> {
  if (!series.length) return;
  const ids = series.map(({ visit }) => visit.id);
  const states = await loadVisitStates(businessId, ids).catch(() => null);
  if (!states) {
    outcome.seriesSkipped += series.length;
    return;
  }
  const all = series.map(({ job, visit }) => {
    const state = states.find(({ id }) => id === visit.id);
    const intent = state && canLead(state, visit) ? intentOf(businessId, job, visit) : null;
    return { job, visit, intent, dueOn: state?.recurrence_anchor_date ?? '' };
  });
  // If two visits of a series have moved, only the later one leads the series. Two leaders would move it twice.
  const following = all.filter(
    ({ job, intent, dueOn }) =>
      !intent || !all.some((other) => other.intent && other.dueOn > dueOn && isSameWork(other.job, job)),
  );
  // All are queued first: the app may be killed while one of them is rebuilt.
  for (const { intent } of following) if (intent) await queueReanchor(intent).catch(() => {});
  await sendChangesOfSeries(...following.map(({ visit }) => visit.id));
  let done = 0;
  for (const some of piecesOf(following, AT_ONCE)) {
    onProgress?.(done, following.length);
    await Promise.all(
      some.map(async ({ visit, intent }) => {
        try {
          const result = intent ? await reanchorNow(intent) : 'refused';
          outcome[COUNTS[result]] += 1;
          visit.seriesChanged = result !== 'refused';
        } catch {
          // The request didn't finish, and the phone couldn't store it for another try. Later visits may have moved
          // already, so the move can't be undone.
          outcome.seriesSkipped += 1;
          visit.seriesChanged = true;
        }
      }),
    );
    done += some.length;
  }
}

const isSameWork = (one: Job, other: Job): boolean =>
  one.clientId === other.clientId &&
  serviceNameKey(one.service_type) === serviceNameKey(other.service_type) &&
  one.property_id === other.property_id &&
  one.frequency === other.frequency;

/** Another device may have finished, billed or moved the visit since. */
const canLead = (state: VisitState, visit: MovedVisit): boolean =>
  state.status === 'pending' &&
  !state.archived &&
  state.scheduled_date === visit.toDate &&
  !(state.invoice_id || state.paid_at || state.stripe_payment_intent_id) &&
  !isMoneyCommitted(state.payment_status);

function intentOf(businessId: string, job: Job, visit: MovedVisit): ReanchorIntent | null {
  const frequency = normalizeFrequency(job.frequency);
  if (!frequency || !job.clientId) return null;
  return {
    businessId,
    jobId: job.id,
    clientId: job.clientId,
    serviceType: job.service_type,
    price: job.price,
    durationMinutes: minutesOrUsual(job.duration_minutes),
    frequency,
    newDate: visit.toDate,
    originalDate: visit.fromDate,
    inheritTemplate: true,
    changed: ['scheduled_date'],
    silent: true,
  };
}

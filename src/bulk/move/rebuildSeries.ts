import { jobMinutes } from '../../../supabase/functions/_shared/jobMinutes';
import { piecesOf } from '@/core/piecesOf';
import type { Job } from '@/jobs/job';
import { followNow, keepReanchors, type PendingReanchor, sendChangesOfSeries } from '@/jobs/series/reanchor';
import type { ReanchorIntent } from '@/jobs/types';
import { serviceKey } from '../../../supabase/functions/_shared/serviceKey';
import type { MovedVisit, MoveOutcome, MoveRunOptions, PlannedMove } from './types';

/** The server takes one series of a business after the other; this spares the ways there and back. */
const AT_ONCE = 5;

export interface SeriesMove extends PlannedMove {
  /** The very object that the outcome lists, not a copy: `seriesChanged` is set on it. */
  visit: MovedVisit;
}

const COUNTS = { done: 'seriesDone', queued: 'seriesQueued', refused: 'seriesRefused' } as const;

/**
 * Notes on the phone which series are to follow, before their visits move: the app may be ended right after. Whoever
 * carries that out later drops it for visits that have not moved.
 */
export async function keepSeriesToFollow(
  businessId: string,
  moves: readonly PlannedMove[],
): Promise<PendingReanchor[]> {
  const leading = leadersOf(moves.filter(({ scope }) => scope === 'all_following'));
  if (!leading.length) return [];
  return keepReanchors(leading.map((move) => ({ ...intentOf(businessId, move), isAhead: true }))).catch(
    () => [],
  );
}

/** Lets each series follow its moved visit, and counts in `outcome` how that went. Those kept for `stay` fall away. */
export async function rebuildSeries(
  businessId: string,
  moved: SeriesMove[],
  stay: PendingReanchor[],
  outcome: MoveOutcome,
  onProgress: MoveRunOptions['onProgress'],
): Promise<void> {
  if (!moved.length && !stay.length) return;
  const following = leadersOf(moved);
  const intents = following.map((move) => intentOf(businessId, move));
  // Kept anew: they may have been dropped while the move was still on its way.
  const requests = await keepReanchors(intents, stay).catch(() => intents);
  await sendChangesOfSeries(...intents.map(({ jobId }) => jobId));
  let done = 0;
  for (const some of piecesOf(requests, AT_ONCE)) {
    onProgress?.(done, requests.length);
    await Promise.all(
      some.map(async (request) => {
        const { visit } = following.find(({ job }) => job.id === request.jobId)!;
        try {
          const result = await followNow(request);
          outcome[COUNTS[result]] += 1;
          visit.seriesChanged = result !== 'refused';
        } catch {
          // The phone could not store the rest of the work. Later visits may be gone already, which rules out an undo.
          outcome.seriesSkipped += 1;
          visit.seriesChanged = true;
        }
      }),
    );
    done += some.length;
  }
}

/**
 * A postponed visit may move together with the next one of its series. Only the later one can lead the series: with two
 * leaders it would move twice.
 */
const leadersOf = <Move extends PlannedMove>(moves: readonly Move[]): Move[] =>
  moves.filter(
    ({ job }) => !moves.some((other) => dueOn(other.job) > dueOn(job) && isSameWork(other.job, job)),
  );

const dueOn = (job: Job): string => job.recurrence_anchor_date ?? '';

const isSameWork = (one: Job, other: Job): boolean =>
  one.clientId === other.clientId &&
  serviceKey(one.service_type) === serviceKey(other.service_type) &&
  one.property_id === other.property_id &&
  one.frequency === other.frequency;

const intentOf = (businessId: string, { job, toDate }: PlannedMove): ReanchorIntent => ({
  businessId,
  jobId: job.id,
  clientId: job.clientId!,
  serviceType: job.service_type,
  price: job.price,
  durationMinutes: jobMinutes(job.duration_minutes),
  frequency: job.frequency,
  newDate: toDate,
  originalDate: job.scheduled_date!,
  inheritTemplate: true,
  changed: ['scheduled_date'],
  silent: true,
});

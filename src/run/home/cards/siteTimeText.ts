import { formatActualDuration } from '@/jobs/job';
import { cardTimerOf, workedAfterBreakText } from '../../cards/cardTimer';
import type { AcceptedBreak } from '@/timer/breaks';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import type { HomeJob } from '../types';

export interface SiteTimeInputs {
  visits?: readonly JobTimeVisit[];
  breaks?: readonly AcceptedBreak[];
  /** The business's id is also its owner's user id. Unassigned work counts as the owner's. */
  businessId: string | null;
  zone: string;
  now?: number;
}

/** A stop's time on site in one line: by its own timer, else by the visits that were recorded. */
export function siteTimeText(
  job: HomeJob,
  { visits, breaks, businessId, zone, now }: SiteTimeInputs,
): string | null {
  // Read as pending, so that a closed stop shows the same time as an open job's card.
  const { pill } = cardTimerOf(
    { ...job, status: 'pending' },
    { zone, crew: false, viewerId: null, nowTick: now, automaticVisits: visits },
  );
  if (pill?.kind !== 'stopped') return pill?.text ?? null;
  return (
    workedAfterBreakText(job, job.assigned_to || businessId, breaks) ??
    formatActualDuration(job.started_at, job.completed_at)
  );
}

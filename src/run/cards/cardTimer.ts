import { t } from '@/i18n/messages';
import { formatActualDuration, formatElapsedSince, runningTimerNeedsCheck } from '@/jobs/job';
import { acceptedWorkingMinutes, breakMatchesSpan } from '@/timer/breaks';
import { isCurrentTimer } from '@/jobs/times/steps';
import {
  isGuessed,
  isHistoryTime,
  type JobTimeVisit,
  visitSummary,
  type VisitSummary,
} from '@/jobs/times/recordedVisits';
import { instantOf, MINUTE_MS, sameInstant } from '@/jobs/times/timerRules';
import { isClosed } from './jobAction';
import type { JobCardProps, RunJob } from './jobCard/types';

interface TimerInputs extends Pick<JobCardProps, 'nowTick' | 'automaticVisits' | 'acceptedTimerBreaks'> {
  zone: string;
  crew: boolean;
  viewerId: string | null;
}

/** What a timer shows. "automatic": the time that a phone has recorded without a tap. */
export interface TimerFace {
  kind: 'running' | 'stopped' | 'automatic' | 'start';
  text: string;
}

export interface CardTimer {
  /** On the card. */
  pill: TimerFace | null;
  /** Under the card of an open job. */
  panel: TimerFace;
  /** How long a closed job took. */
  spentText: string | null;
}

export function cardTimerOf(job: RunJob, inputs: TimerInputs): CardTimer {
  const { zone, crew, viewerId, nowTick, automaticVisits = [] } = inputs;
  const isTimed = isCurrentTimer(job.started_at, job.completed_at, job.scheduled_date, zone, nowTick);
  const visits = automaticVisits.filter(
    ({ arrived_at }) => !isHistoryTime(arrived_at, job.scheduled_date, zone),
  );
  const summary = visitSummary(visits, job.assigned_to, crew ? viewerId : null, nowTick);
  const automatic: TimerFace | null = summary && { kind: 'automatic', text: automaticText(summary) };
  const manual = isTimed && !isClosed(job) ? manualFace(job, nowTick) : null;
  // While a phone records somebody's time on site, the panel shows that time, unless the job's own timer runs too.
  const panel = summary?.running && manual?.kind !== 'running' ? automatic : manual;
  return {
    pill: isTimed ? manual : automatic,
    panel: panel ?? { kind: 'start', text: t('jobCard.start') },
    spentText: isTimed ? spentText(job, inputs) : null,
  };
}

function manualFace({ started_at, completed_at, duration_minutes }: RunJob, now?: number): TimerFace {
  if (completed_at) {
    return { kind: 'stopped', text: formatActualDuration(started_at, completed_at) ?? t('jobCard.timed') };
  }
  const elapsed = formatElapsedSince(started_at, now) ?? t('jobCard.stop');
  const isForgotten = runningTimerNeedsCheck(started_at, duration_minutes, now);
  return { kind: 'running', text: isForgotten ? `${elapsed} · ${t('autoTime.checkFinish')}` : elapsed };
}

function automaticText(summary: VisitSummary): string {
  const { minutes, workingMinutes } = summary;
  if (summary.needsReview) return t('autoTime.checkTime');
  if (summary.running) return t('autoTime.running', { minutes });
  if (summary.breakMinutes > 0)
    return t('crewHours.presenceAndWork', { presence: minutes, worked: workingMinutes });
  return t(summary.corrected ? 'autoTime.correctedDuration' : 'autoTime.recordedDuration', { minutes });
}

function spentText(job: RunJob, inputs: TimerInputs): string | null {
  const { crew, viewerId, acceptedTimerBreaks, automaticVisits = [] } = inputs;
  const { started_at, completed_at } = job;
  const duration = formatActualDuration(started_at, completed_at);
  if (!duration || !isClosed(job)) return null;
  if (job.status === 'skipped') return t('jobCard.leftAfter', { duration });

  const workerId = crew ? viewerId : (job.assigned_to ?? viewerId);
  const rested = workedAfterBreakText(job, workerId, acceptedTimerBreaks);
  if (rested) return rested;
  const later = minutesAfterReturn(job, automaticVisits, job.assigned_to ?? viewerId);
  const end = new Date(instantOf(completed_at) + later * MINUTE_MS).toISOString();
  return t('jobCard.took', { duration: formatActualDuration(started_at, end) ?? duration });
}

/**
 * How long the worker was on site after the departure that stopped the timer. Returns 0 if somebody has tapped "Done"
 * instead: then who comes back may only chat.
 */
function minutesAfterReturn(
  { completed_at }: RunJob,
  visits: readonly JobTimeVisit[],
  workerId: string | null,
): number {
  const isStoppedByLeaving = visits.some(
    ({ departed_at, raw_departed_at }) =>
      sameInstant(departed_at, completed_at) || sameInstant(raw_departed_at, completed_at),
  );
  if (!isStoppedByLeaving) return 0;
  const returns = visits.filter(
    (visit) =>
      visit.worker_id === workerId &&
      visit.departed_at &&
      !isGuessed(visit) &&
      instantOf(visit.arrived_at) >= instantOf(completed_at),
  );
  return visitSummary(returns)?.minutes ?? 0;
}

/** The time on site and the time worked. Null without an accepted break. */
export function workedAfterBreakText(
  { started_at, completed_at }: RunJob,
  workerId: string | null,
  breaks: TimerInputs['acceptedTimerBreaks'] = [],
): string | null {
  const rest = breaks.find(
    (accepted) => accepted.worker_id === workerId && breakMatchesSpan(accepted, started_at, completed_at),
  )?.break_minutes;
  const worked = rest ? acceptedWorkingMinutes(started_at, completed_at, rest) : null;
  if (!rest || worked === null) return null;
  return t('crewHours.presenceAndWork', { presence: worked + rest, worked });
}

import { t } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import type { LeftJob, MovedVisitNotice, MoveOutcome } from './types';

export const leftJob = ({ id, clientName }: Job, reason: string): LeftJob => ({
  id,
  name: clientName,
  reason,
});

/** Puts the `refusedReason` of `moveJob` into words. */
export function refusalText(reason?: string): string {
  if (reason === 'missing_business') return t('rain.stillWakingUp');
  return !reason || reason === 'cancelled' ? t('phase3.bookingChanged') : reason;
}

export const emptyOutcome = (): MoveOutcome => ({
  moved: [],
  left: [],
  queuedOffline: false,
  stopped: false,
  seriesDone: 0,
  seriesQueued: 0,
  seriesRefused: 0,
  seriesSkipped: 0,
  unknown: 0,
});

export const mergeOutcome = (a: MoveOutcome, b: MoveOutcome): MoveOutcome => ({
  moved: [...a.moved, ...b.moved],
  left: [...a.left, ...b.left],
  queuedOffline: a.queuedOffline || b.queuedOffline,
  stopped: a.stopped || b.stopped,
  seriesDone: a.seriesDone + b.seriesDone,
  seriesQueued: a.seriesQueued + b.seriesQueued,
  seriesRefused: a.seriesRefused + b.seriesRefused,
  seriesSkipped: a.seriesSkipped + b.seriesSkipped,
  unknown: a.unknown + b.unknown,
});

/** A rebuilt series can't be put back, nor can a move that the backend doesn't have yet. */
export const canUndoOutcome = ({ moved, queuedOffline }: MoveOutcome): boolean =>
  moved.length > 0 && !queuedOffline && !moved.some((visit) => visit.seriesChanged);

export const notifyHandoff = ({ moved }: MoveOutcome): MovedVisitNotice[] =>
  moved.filter((visit) => visit.canTellClient).map(({ id, fromDate }) => ({ id, previousDate: fromDate }));

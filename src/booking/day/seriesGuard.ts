import { logger } from '@/core/logging/logger';
import { pause } from '@/core/net';
import { t } from '@/i18n/messages';
import type { SeriesGuard } from '../steps/time/types';
import type { Wizard } from '../types';
import { checkExistingSeries, describeSeries } from './existingSeries';

const WAITS_BEFORE_TRIES_MS = [0, 600, 1500];

/** Whether the time step is about to begin a new series. */
export function seriesGuardApplies(w: Wizard): boolean {
  const { step, orderReceipt, frequency, isOneOff, isQuote, client } = w.store.get();
  const isNewSeries =
    !!frequency && !isOneOff && !isQuote && !w.props.jobToReschedule && !w.props.extraForInvoice;
  return w.isOpen() && step === 'time' && !orderReceipt && isNewSeries && !!client?.id;
}

/** Call when the booking changes: the check and the choice were about the old one. */
export const forgetSeries = (w: Wizard): void =>
  w.store.set({ seriesCheck: 'loading', seriesCandidate: null, seriesChoice: null });

/** Tries the check up to three times. Offline, the first answer is final. */
export async function runSeriesCheck(w: Wizard, isCurrent: () => boolean): Promise<void> {
  for (const wait of WAITS_BEFORE_TRIES_MS) {
    if (wait) await pause(wait);
    if (!isCurrent()) return;
    const check = await checkExistingSeries(w).catch(() => null);
    if (!isCurrent()) return;
    if (check?.state === 'ready' || check?.offline)
      return w.store.set({ seriesCheck: check.state, seriesCandidate: check.candidate, seriesChoice: null });
  }
  logger.logEvent('quickadd_series_check_failed', { tries: WAITS_BEFORE_TRIES_MS.length });
  w.store.set({ seriesCheck: 'unknown', seriesCandidate: null, seriesChoice: null });
}

/** What the time step shows about an existing series. Undefined if there is nothing to show. */
export function seriesGuardOf(w: Wizard): SeriesGuard | undefined {
  const { store } = w;
  const { seriesCheck: state, seriesCandidate, seriesChoice: choice, seasonal } = store.get();
  const notice = describeSeries(w, seriesCandidate);
  if (!seriesGuardApplies(w) || (state === 'ready' && !notice)) return undefined;
  return {
    state,
    notice,
    choice,
    allowMove: !seasonal && !!seriesCandidate?.movable,
    moveEffect: t('quickAdd.seriesMoveEffect'),
    onMove: () => store.set({ seriesChoice: 'move' }),
    onAdd: () => store.set({ seriesChoice: 'add' }),
    onKeep: () => w.props.onClose(),
    onRetry: () => store.set({ seriesRetries: store.get().seriesRetries + 1 }),
  };
}

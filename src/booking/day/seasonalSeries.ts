import type { SeriesCheck } from '@/jobs/series/clientSeries';
import type { Wizard } from '../types';
import { checkExistingSeries, describeSeries } from './existingSeries';

// The review step of a new season warns the owner if the client already has a series of this service.

export function isAtSeasonReview(w: Wizard): boolean {
  const { step, frequency, client } = w.store.get();
  return w.isOpen() && !!w.props.seasonalMode && step === 'review' && !!frequency && !!client?.id;
}

function show(
  w: Wizard,
  state: SeriesCheck['state'] | 'loading',
  candidate: SeriesCheck['candidate'] = null,
) {
  w.store.set({
    seasonalSeriesCheck: state,
    seasonalCheckedVisitId: candidate?.visit.id ?? null,
    seasonalSeriesNotice: describeSeries(w, candidate),
    seasonalSeriesChoice: null,
  });
}

export const forgetSeasonalSeries = (w: Wizard): void => show(w, 'loading');

export async function runSeasonalSeriesCheck(w: Wizard, isCurrent: () => boolean): Promise<void> {
  const check = await checkExistingSeries(w).catch(() => null);
  if (isCurrent()) show(w, check?.state ?? 'unknown', check?.candidate);
}

/** Returns whether the season can be sent or booked. A series that the owner hasn't seen is shown first. */
export async function approveSeasonalSeries(w: Wizard): Promise<boolean> {
  const { step } = w.store.get();
  const check = await checkExistingSeries(w).catch(() => null);
  const state = w.store.get();
  // The owner has closed the wizard or gone back meanwhile.
  if (!w.isOpen() || state.step !== step) return false;
  if (check?.state !== 'ready') {
    w.store.set({ seasonalSeriesCheck: 'unknown' });
    return false;
  }
  if ((check.candidate?.visit.id ?? null) !== state.seasonalCheckedVisitId) {
    show(w, 'ready', check.candidate);
    return false;
  }
  return !check.candidate || state.seasonalSeriesChoice === 'add';
}

import { t } from '@/i18n/messages';
import { checkExistingSeries, UNKNOWN } from '../day/existingSeries';
import type { Wizard } from '../types';
import type { Booking } from './booking';
import type { Placement } from './placement';
import { moveExistingSeries } from './seriesMove';
import type { Verdict } from './stage';

/**
 * Checks again whether the client already has this series. A second one is booked only if the owner has chosen that.
 */
export async function checkOrMoveSeries(w: Wizard, { series }: Booking, place: Placement): Promise<Verdict> {
  if (!series) return 'go on';
  const { shown, choice } = series;
  const check = await checkExistingSeries(w).catch(() => UNKNOWN);
  if (check.state === 'unknown' && choice !== 'add') {
    w.store.set({ seriesCheck: 'unknown', bannerNotice: t('quickAdd.seriesCheckUnavailable') });
    return 'stop';
  }

  const found = check.candidate;
  if (!found) return 'go on';
  if (found.visit.id !== shown?.visit.id || found.reason !== shown.reason) {
    w.store.set({ seriesCandidate: found, seriesCheck: 'ready', seriesChoice: null });
    return 'stop';
  }
  if (choice === 'add') return 'go on';
  if (choice === 'move' && !w.store.get().seasonal) await moveExistingSeries(w, place, check);
  else w.store.set({ seriesCandidate: found, seriesCheck: 'ready' });
  return 'stop';
}

import { confirmDialog } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import type { CrewActionInputs } from '../run/crewStore';

/**
 * Explains the timer at the member's first Start on a phone. Later, offers a clock-in at most once a day, if the member
 * has no shift yet.
 */
export async function adviseAtStart(day: CrewActionInputs, showTip: () => void): Promise<void> {
  const userId = getCachedUserId();
  if (!userId) return;
  if (await isNewOn(`@job_time_tip_shown_${userId}`, '1')) return showTip();

  const today = day.getToday();
  const { day: shownDay, entry } = day.store.get();
  if (shownDay !== today || entry) return;
  if (!(await isNewOn(`@clock_nudge_${userId}`, today))) return;
  const clocksIn = await confirmDialog({
    title: t('crew.clockInTooTitle'),
    message: t('crew.clockInTooBody'),
    confirmText: t('crew.clockInAction'),
    cancelText: t('crew.justTheJob'),
  });
  if (clocksIn) day.requestClockIn();
}

/** Stores `mark`. Returns false if the phone had it already. */
async function isNewOn(key: string, mark: string): Promise<boolean> {
  if ((await storage.get(key)) === mark) return false;
  await storage.set(key, mark);
  return true;
}

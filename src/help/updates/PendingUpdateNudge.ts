/*
 * Shows a toast for a downloaded update on offer and stores the update's id, so that a later mount
 * stays quiet about it. The effect tries at once and again whenever the app becomes active, until
 * one try finds the app in front and the toast host ready.
 */
import { useEffect } from 'react';
import { isToastHostReady, toast } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { storage } from '@/platform/storage';
import { usePendingAppUpdate } from '@/app/help/usePendingAppUpdate';

const OTA_NUDGE_SHOWN_KEY = 'OTA_NUDGE_SHOWN_V1';
const SHOWN_MS = 5000;

/** Tells the member once of each update that is ready, and where in the settings they can restart the app. */
export function PendingUpdateNudge() {
  const { state, downloadedId, runningId, channel } = usePendingAppUpdate();

  useEffect(() => {
    if (state !== 'offer' || !downloadedId) return;
    const updateId = downloadedId;
    let isCurrent = true;
    let hasBegun = false;

    async function nudge(): Promise<void> {
      const isInFront = !['background', 'inactive'].includes(getAppState());
      if (hasBegun || !isInFront || !isToastHostReady()) return;
      // Set before the first await, so that an "active" event during the storage read can't begin
      // a second toast.
      hasBegun = true;
      const toldOf = await storage.get(OTA_NUDGE_SHOWN_KEY).catch(() => null);
      // A failed read gives null, which matches no id, so the member is told.
      if (!isCurrent || toldOf === updateId) return;
      await storage.set(OTA_NUDGE_SHOWN_KEY, updateId).catch(() => {});
      if (!isCurrent) return;
      toast(t('settings.updateReadyNudge'), { duration: SHOWN_MS });
      logger.logEvent('ota_nudge_shown', { running_id: runningId, downloaded_id: updateId, channel });
    }

    void nudge();
    const stopFollowing = onAppStateChange((next) => void (next === 'active' && nudge()));
    return () => {
      isCurrent = false;
      stopFollowing();
    };
  }, [state, downloadedId, runningId, channel]);

  return null;
}

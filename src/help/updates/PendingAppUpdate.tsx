/*
 * Puts a row in the settings while a downloaded update is on offer and restarts the app when it is
 * pressed. A press marks the row and the screen as busy, then looks for an open trip, lets the
 * screen finish its work, stores the attempt and reloads. If a step along the way calls the
 * restart off, both busy marks are taken back and the row can be pressed again.
 */
import { useState } from 'react';
import { useIsMounted } from '@/app/ui/useIsMounted';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { updates } from '@/platform/updates';
import { SettingRow } from '@/app/ui/SettingRow';
import { readOpenTrip } from '@/utils/mileage/recorder/store';
import { clearRestartAttempt, recordRestartAttempt } from '@/app/help/restartMemory';
import { usePendingAppUpdate } from '@/app/help/usePendingAppUpdate';

interface Props {
  /** Finishes the screen's open work. Returns false if the app must not restart. */
  prepareToRestart: () => boolean | Promise<boolean>;
  disabled: boolean;
  /** The screen must ignore touches while this is busy. */
  onBusyChange: (isBusy: boolean) => void;
}

/** Restarts the app into a downloaded update. Renders nothing unless one is on offer. */
export function PendingAppUpdate({ prepareToRestart, disabled, onBusyChange }: Props) {
  const { state, downloadedId, runningId, channel, isRestarting } = usePendingAppUpdate();
  const [isBusy, setIsBusy] = useState(false);
  const isShown = useIsMounted();

  /** Returns whether the app is about to restart. */
  async function restartInto(updateId: string): Promise<boolean> {
    // A failed read counts as no open trip, so a storage error here doesn't hold up the restart.
    const trip = await readOpenTrip().catch(() => null);
    if (!isShown.current) return false;
    if (trip) {
      toastError(t('settings.updateRestartTripBusy'));
      return false;
    }
    try {
      if (!(await prepareToRestart()) || !isShown.current) return false;
      logger.logEvent('ota_restart_requested', {
        running_id: runningId,
        downloaded_id: updateId,
        channel,
      });
      // Stored before the reload, as the code after it may not get to run. If storing fails, the
      // reload is not reached.
      await recordRestartAttempt(updateId, runningId);
      await updates.reload();
      return true;
    } catch (failure) {
      const { stack, message = String(failure) } = Object(failure) as Partial<Error>;
      logger.logError('ota_restart_failed', stack, message);
      // A leftover attempt would look like an update that didn't come up, and it would no longer
      // be offered.
      await clearRestartAttempt();
      if (isShown.current) toastError(t('settings.updateRestartFailed'));
      return false;
    }
  }

  const restart = useOneAtATime(async () => {
    if (!downloadedId) return;
    setIsBusy(true);
    onBusyChange(true);
    // After a successful reload call the busy marks stay, so that nothing can be pressed until the
    // app goes down.
    if (await restartInto(downloadedId)) return;
    onBusyChange(false);
    setIsBusy(false);
  });

  if (state !== 'offer') return null;
  return (
    <SettingRow
      icon="refresh-outline"
      title={t('settings.restartToUpdate')}
      value={t('settings.updateReady')}
      chevron={false}
      disabled={disabled}
      busy={isBusy || isRestarting}
      onPress={() => void restart()}
    />
  );
}

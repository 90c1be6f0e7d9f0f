import { useEffect, useState } from 'react';
import { logger } from '@/core/logging/logger';
import { updates } from '@/platform/updates';
import { isRestartChannel, restartOffer } from './restartMemory';

export interface PendingUpdateState {
  /** "blocked": the app was restarted for the update, but the update didn't start. */
  state: 'none' | 'checking' | 'offer' | 'blocked';
  /** The update into which the app could be restarted. */
  downloadedId: string | null;
  runningId: string | null;
  channel: string | null;
  isRestarting: boolean;
}

const loggedBlocks = new Set<string>();

/** Whether to offer a restart into a downloaded update. */
export function usePendingAppUpdate(): PendingUpdateState {
  const { updateId: runningId, channel } = updates.installed;
  const { updateId: waitingId, isRestarting } = updates.useWaitingUpdate();
  const downloadedId = isRestartChannel(channel) && waitingId !== runningId ? waitingId : null;
  const [answer, setAnswer] = useState<{ for: string; state: 'offer' | 'blocked' }>();

  useEffect(() => {
    if (!downloadedId) return;
    let isCurrent = true;
    void restartOffer(downloadedId, runningId).then((state) => {
      if (!isCurrent) return;
      setAnswer({ for: downloadedId, state });
      if (state === 'offer' || loggedBlocks.has(downloadedId)) return;
      loggedBlocks.add(downloadedId);
      logger.logEvent('ota_restart_blocked', {
        running_id: runningId,
        downloaded_id: downloadedId,
        channel,
      });
    });
    return () => void (isCurrent = false);
  }, [downloadedId, runningId, channel]);

  const state = !downloadedId ? 'none' : answer?.for === downloadedId ? answer.state : 'checking';
  return { state, downloadedId, runningId, channel, isRestarting };
}

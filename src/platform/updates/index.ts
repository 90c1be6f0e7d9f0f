import { reloadAppAsync } from 'expo';
import * as Updates from 'expo-updates';
import type { UpdateService, Updates as UpdatesSeam } from './types';

const service: UpdateService = {
  async check() {
    const { isAvailable, isRollBackToEmbedded, manifest, reason } = await Updates.checkForUpdateAsync();
    // A rollback to the build's own code is downloaded like an update.
    return { isAvailable: isAvailable || isRollBackToEmbedded, updateId: manifest?.id, reason };
  },
  async download() {
    const { isNew, manifest } = await Updates.fetchUpdateAsync();
    return { isNew, updateId: manifest?.id };
  },
};

export const updates: UpdatesSeam = {
  installed: {
    updateId: Updates.updateId,
    createdAt: Updates.createdAt,
    channel: Updates.channel || null,
    runtimeVersion: Updates.runtimeVersion || null,
    isEmbedded: Updates.isEmbeddedLaunch,
    isEmergency: Updates.isEmergencyLaunch,
    emergencyReason: Updates.emergencyLaunchReason,
  },
  service: Updates.isEnabled ? service : null,
  useWaitingUpdate() {
    const { isUpdatePending, downloadedUpdate, isRestarting } = Updates.useUpdates();
    return { updateId: (isUpdatePending && downloadedUpdate?.updateId) || null, isRestarting };
  },
  reload: () => (Updates.isEnabled ? Updates.reloadAsync() : reloadAppAsync()),
};

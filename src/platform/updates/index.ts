import { reloadAppAsync } from 'expo';
import { channel, isEmbeddedLaunch, isEnabled, reloadAsync, runtimeVersion, updateId } from 'expo-updates';
import type { Updates } from './types';

export const updates: Updates = {
  installed: {
    updateId: (!isEmbeddedLaunch && updateId) || 'embedded',
    channel: channel || 'none',
    runtimeVersion: runtimeVersion || 'unknown',
  },
  reload: () => (isEnabled ? reloadAsync() : reloadAppAsync()),
};

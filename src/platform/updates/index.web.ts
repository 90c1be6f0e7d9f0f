import type { Updates, WaitingUpdate } from './types';

const NONE: WaitingUpdate = { updateId: null, isRestarting: false };

export const updates: Updates = {
  installed: {
    updateId: null,
    createdAt: null,
    channel: null,
    runtimeVersion: null,
    isEmbedded: true,
    isEmergency: false,
    emergencyReason: null,
  },
  service: null,
  useWaitingUpdate: () => NONE,
  reload: async () => window.location.reload(),
};

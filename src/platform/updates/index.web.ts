import type { Updates } from './types';

export const updates: Updates = {
  installed: { updateId: 'embedded', channel: 'none', runtimeVersion: 'unknown' },
  reload: async () => window.location.reload(),
};

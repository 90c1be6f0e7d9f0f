import { getUptimeAsync } from 'expo-device';
import type { Restarts } from './types';

export const restarts: Restarts = {
  mark: getUptimeAsync,
  // It stands still while the phone sleeps, and only falls when the phone is switched on again.
  wasOffSince: async (mark) => (await getUptimeAsync()) < mark,
};

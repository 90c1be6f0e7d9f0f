import { getUptimeAsync } from 'expo-device';
import type { Restarts } from './types';

export const restarts: Restarts = { uptimeMs: getUptimeAsync };

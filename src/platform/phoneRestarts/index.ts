import { getUptimeAsync } from 'expo-device';
import type { PhoneRestarts } from './types';

export const phoneRestarts: PhoneRestarts = { uptimeMs: getUptimeAsync };

import type { LocalNotifications } from './types';

/** A browser shows none. */
export const localNotifications: LocalNotifications | null = null;

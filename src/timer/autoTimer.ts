import { storage } from '@/platform/storage';
import { ENABLED_KEY } from './eventQueue';

// Jobs are timed by hand: nothing watches where the worker is yet.

/** Called while the app's code loads. */
export function registerAutoTimerTask(): void {}

/** Called while the app's code loads. Answers whether the system may wake the app in the background. */
export const installHeadlessKeepAlive = (): boolean => false;

export const isAutoTimerEnabled = async (): Promise<boolean> =>
  (await storage.get(ENABLED_KEY).catch(() => null)) === '1';

export async function autoTimerForeground(): Promise<void> {}

export async function autoTimerSignOut(): Promise<void> {}

/** After a change to the jobs that it would watch. */
export async function refreshAutoTimer(_reason: string): Promise<void> {}

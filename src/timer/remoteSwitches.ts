import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { storage } from '@/platform/storage';
import { EXIT_PROOF_CACHE_KEY, KILL_CACHE_KEY } from './eventQueue';
import { MINUTE_MS } from '@/jobs/times/timerRules';

// With these switches of the backend we steer the timers of all phones. Each phone keeps a copy for background work.

const READ_MS = 8000;

async function fetchSwitch(key: string): Promise<boolean | null> {
  const row = await dataOf(
    getClient().from('feature_flags').select('enabled').eq('key', key).maybeSingle(),
    READ_MS,
  );
  return row && row.enabled;
}

const keepCopy = (key: string, isOn: boolean): Promise<void> =>
  storage.set(key, isOn ? '1' : '0').catch(() => {});

const UNKNOWN = { value: false, readAt: 0 };
let killed = UNKNOWN;

/** Whether we have paused the timers. Asks the backend unless it has answered within `maxAge` milliseconds. */
export async function isKilled(maxAge = 15 * MINUTE_MS): Promise<boolean> {
  if (Math.abs(Date.now() - killed.readAt) < maxAge) return killed.value;
  try {
    killed = { value: (await fetchSwitch('autotimer')) === false, readAt: Date.now() };
    await keepCopy(KILL_CACHE_KEY, killed.value);
    return killed.value;
  } catch {
    return (await storage.get(KILL_CACHE_KEY).catch(() => null)) === '1';
  }
}

export const isAutoTimerKilled = (): Promise<boolean> => isKilled(MINUTE_MS);

export const forgetKilled = (): void => void (killed = UNKNOWN);

/** Stores the backend's answer whether a proven departure may stop a timer at once. Never throws. */
export async function refreshExitProofFlag(): Promise<void> {
  try {
    await keepCopy(EXIT_PROOF_CACHE_KEY, (await fetchSwitch('autotimer_exit_proof')) === true);
  } catch {
    // The copy stays.
  }
}

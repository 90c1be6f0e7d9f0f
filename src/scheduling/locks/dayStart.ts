import { useLoad } from '@/app/ui/useLoad';
import { fetchBusiness } from '@/core/business';
import { getCachedBusinessId } from '@/core/identity';
import { isRecord } from '@/core/json';
import { HOME_KEYS } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import { DEFAULT_DAY_START } from '@/core/clock';

// When the business's day run starts, as its settings say: "07:30" or "7:30".

export const isDayStartTime = (value: unknown): value is string =>
  typeof value === 'string' && /^([01]?\d|2[0-3]):[0-5]\d$/.test(value);

/** The day start in the backend, else in the phone's copy, else `fallback`. Never fails. */
export async function resolveDayStartTime(fallback: unknown): Promise<string> {
  for (const read of [fetchProfile, readKeptProfile]) {
    const time = await read().catch(() => null);
    if (isDayStartTime(time)) return time;
  }
  return startOr(fallback);
}

const startOr = (fallback: unknown) => (isDayStartTime(fallback) ? fallback : DEFAULT_DAY_START);

async function fetchProfile(): Promise<unknown> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  return (await fetchBusiness(businessId, 3000)).default_start_time;
}

async function readKeptProfile(): Promise<unknown> {
  const profile = await readCopy(HOME_KEYS.profile);
  return isRecord(profile) ? profile.default_start_time : null;
}

export function useDayStartTime(fallback: unknown): string {
  return useLoad(() => resolveDayStartTime(fallback), [fallback]).latest ?? startOr(fallback);
}

import { getShownCachedJobs } from '@/jobs/cachedJobs';
import type { BusinessProfile } from '@/onboarding/setupItems';
import { storage } from '@/platform/storage';
import type { HomeJob } from '../types';
import { type DaySchedule, fromCachedJob } from './dayRules';

// Core removes both when another member signs in.
const PROFILE_KEY = 'tavrel_cached_profile';
const SCHEDULES_KEY = 'tavrel_cached_schedules';

export const readCachedJobs = async (): Promise<HomeJob[]> => (await getShownCachedJobs()).map(fromCachedJob);

export async function readCachedBusiness() {
  const [profile, schedules] = await Promise.all([readCopy(PROFILE_KEY), readCopy(SCHEDULES_KEY)]);
  return {
    profile: profile && typeof profile === 'object' && 'id' in profile ? (profile as BusinessProfile) : null,
    schedules: Array.isArray(schedules) ? (schedules as DaySchedule[]) : [],
  };
}

export const cacheProfile = (profile: BusinessProfile): void => keepCopy(PROFILE_KEY, profile);
export const cacheSchedules = (schedules: DaySchedule[]): void => keepCopy(SCHEDULES_KEY, schedules);

async function readCopy(key: string): Promise<unknown> {
  try {
    return JSON.parse((await storage.get(key)) ?? 'null');
  } catch {
    return null;
  }
}

function keepCopy(key: string, value: object): void {
  storage.set(key, JSON.stringify(value)).catch(() => {});
}

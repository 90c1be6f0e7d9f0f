import { getShownCachedJobs } from '@/jobs/cachedJobs';
import type { BusinessProfile } from '@/onboarding/setupItems';
import { storage } from '@/platform/storage';
import type { HomeJob } from '../types';
import { type CardFacts, type DaySchedule, membersOf, NO_FACTS, toHomeJob } from './dayRules';

// Core removes them when another member signs in.
const PROFILE_KEY = 'tavrel_cached_profile';
const SCHEDULES_KEY = 'tavrel_cached_schedules';
const FACTS_KEY = 'tavrel_cached_card_facts';

/** The cards' facts are kept apart: other screens store jobs too, and know nothing of them. */
export async function readCachedJobs(): Promise<HomeJob[]> {
  const [jobs, facts] = await Promise.all([getShownCachedJobs(), readCardFacts()]);
  return jobs.map((job) => toHomeJob(job, facts));
}

export async function readCachedBusiness() {
  const [profile, schedules, { team, highVolumeServices }] = await Promise.all([
    readCopy(PROFILE_KEY),
    readCopy(SCHEDULES_KEY),
    readCardFacts(),
  ]);
  return {
    ...membersOf(team),
    highVolumeServiceTypes: new Set(highVolumeServices),
    profile: profile && typeof profile === 'object' && 'id' in profile ? (profile as BusinessProfile) : null,
    schedules: Array.isArray(schedules) ? (schedules as DaySchedule[]) : [],
  };
}

export const cacheProfile = (profile: BusinessProfile): void => keepCopy(PROFILE_KEY, profile);
export const cacheSchedules = (schedules: DaySchedule[]): void => keepCopy(SCHEDULES_KEY, schedules);
export const cacheCardFacts = (facts: CardFacts): void => keepCopy(FACTS_KEY, facts);

const readCardFacts = async (): Promise<CardFacts> => ({
  ...NO_FACTS,
  ...((await readCopy(FACTS_KEY)) as CardFacts | null),
});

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

/*
 * Writes what the home screen needs to show a day without the backend to the phone's storage, and
 * reads it back. Profile, schedules and card facts are kept as JSON under `HOME_KEYS`, while job
 * rows come from the shared job cache and become cards only when they are read here. Both readers
 * use the same card facts.
 */
import { HOME_KEYS } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import { getCachedJobRows } from '@/jobs/cachedJobs';
import type { BusinessProfile } from '@/app/firstRun/setupItems';
import { storage } from '@/platform/storage';
import type { HomeJob } from '../types';
import { type CardFacts, type DaySchedule, namesAndCrewOf, NO_FACTS, toHomeJob } from './dayRules';

/** `CardFacts` are stored apart from the jobs, as other screens store jobs without them. */
export async function readCachedJobs(): Promise<HomeJob[]> {
  const [jobs, facts] = await Promise.all([getCachedJobRows(), readCardFacts()]);
  return jobs.map((job) => toHomeJob(job, facts));
}

export async function readCachedBusiness() {
  const [profile, schedules, { team, highVolumeServices }] = await Promise.all([
    readCopy(HOME_KEYS.profile),
    readCopy(HOME_KEYS.schedules),
    readCardFacts(),
  ]);
  return {
    ...namesAndCrewOf(team),
    highVolumeServiceTypes: new Set(highVolumeServices),
    profile: profile && typeof profile === 'object' && 'id' in profile ? (profile as BusinessProfile) : null,
    schedules: Array.isArray(schedules) ? (schedules as DaySchedule[]) : [],
  };
}

export const cacheProfile = (profile: BusinessProfile): void => keepCopy(HOME_KEYS.profile, profile);
export const cacheSchedules = (schedules: DaySchedule[]): void => keepCopy(HOME_KEYS.schedules, schedules);
export const cacheCardFacts = (facts: CardFacts): void => keepCopy(HOME_KEYS.cardFacts, facts);

/**
 * Spreading null adds nothing, so without a copy the facts are `NO_FACTS`. A copy that lacks a
 * field gets that field's default.
 */
const readCardFacts = async (): Promise<CardFacts> => ({
  ...NO_FACTS,
  ...((await readCopy(HOME_KEYS.cardFacts)) as CardFacts | null),
});

/**
 * Callers neither wait for the write nor hear of a failure, so a full storage can't break a load.
 */
function keepCopy(key: string, value: object): void {
  storage.set(key, JSON.stringify(value)).catch(() => {});
}

import { useMemo } from 'react';
import { getCachedBusinessId } from '@/core/identity';
import type { HomeScope } from '../scope';
import { dayCounts, type DayCounts } from './dayCounts';

export function useDayCounts({ data: { rawJobs, userProfile }, filter }: HomeScope): DayCounts {
  const [lat, lng] = [userProfile?.home_lat, userProfile?.home_lng];
  return useMemo(
    () => dayCounts(rawJobs, filter, { lat, lng }, getCachedBusinessId()),
    [rawJobs, filter, lat, lng],
  );
}

import { useCallback } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { isAutoTimerEnabled } from './autoTimer';
import { useJobTimeVisits } from './useJobTimes';

const NO_IDS: readonly string[] = [];

/** Returns a function that tells whether a job has times to show. No job has any while the automatic timer is off. */
export function useRecordedJobTimes(jobIds: readonly string[]) {
  const { data: isOn = false } = useLoad(() => isAutoTimerEnabled(), []);
  const { byJob } = useJobTimeVisits(isOn ? jobIds : NO_IDS, isOn);
  return useCallback(
    (job: { id: string; started_at?: string | null }): boolean =>
      isOn && (!!job.started_at || !!byJob.get(job.id)?.length),
    [isOn, byJob],
  );
}

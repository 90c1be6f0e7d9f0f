import { useLoad } from '@/app/ui/useLoad';
import { fetchPhotoCountsForJobs } from '@/jobs/photos/service';

const NONE = {};

export function usePhotoCounts(jobIds: string[]): Record<string, number> {
  const { latest } = useLoad(async () => (jobIds.length ? fetchPhotoCountsForJobs(jobIds) : NONE), [jobIds]);
  return latest ?? NONE;
}

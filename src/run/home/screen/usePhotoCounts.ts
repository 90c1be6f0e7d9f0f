import { useEffect, useState } from 'react';
import { fetchPhotoCountsForJobs } from '@/jobs/photos/service';

/** By job id. */
export function usePhotoCounts(jobIds: string[]): Record<string, number> {
  const [counts, setCounts] = useState({});
  useEffect(() => {
    let isCurrent = true;
    const counting = jobIds.length ? fetchPhotoCountsForJobs(jobIds) : Promise.resolve({});
    counting.then(
      (found) => isCurrent && setCounts(found),
      () => {},
    );
    return () => void (isCurrent = false);
  }, [jobIds]);
  return counts;
}

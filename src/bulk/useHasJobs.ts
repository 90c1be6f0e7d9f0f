import { useState } from 'react';

/**
 * True from when an open sheet has all the caller's jobs: while the caller reads them, some may be missing. What it reads
 * later doesn't change that, nor what the user has chosen by then.
 */
export function useHasJobs(visible: boolean, isReading = false): boolean {
  const [hadJobs, setHadJobs] = useState(false);
  const hasJobs = visible && (hadJobs || !isReading);
  if (hasJobs !== hadJobs) setHadJobs(hasJobs);
  return hasJobs;
}

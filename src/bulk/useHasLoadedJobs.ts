import { useState } from 'react';

/**
 * True once the open sheet has all of the caller's jobs. It stays true while the caller reloads, so that the user's
 * choices stay.
 */
export function useHasLoadedJobs(visible: boolean, isReading = false): boolean {
  const [hadJobs, setHadJobs] = useState(false);
  const hasJobs = visible && (hadJobs || !isReading);
  if (hasJobs !== hadJobs) setHadJobs(hasJobs);
  return hasJobs;
}

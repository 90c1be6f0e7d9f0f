import { trackFreshness } from '@/core/backend/freshness';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

// The home screen and job cards ask how many photos a job has. Calls at the same moment share one request, whose answer
// also serves cards that render a little later.

/** The ids travel in the request's address, which has a limited length. */
const JOBS_A_REQUEST = 100;

interface Batch {
  jobIds: string[];
  /** The job id of each photo. */
  answer: Promise<(string | null)[]>;
  isFresh: () => boolean;
}

const batches = new Map<string, Batch>();
/** The batch that is not sent yet. */
let gathering: Batch | undefined;

/** Throws when the photos can't be read. */
export async function countJobPhotos(jobId: string): Promise<number> {
  let batch = batches.get(jobId);
  if (!batch?.isFresh()) {
    if (!gathering || gathering.jobIds.length >= JOBS_A_REQUEST) gathering = newBatch();
    batch = gathering;
    batch.jobIds.push(jobId);
    batches.set(jobId, batch);
  }
  return (await batch.answer).filter((id) => id === jobId).length;
}

/** The job's next count asks the backend. */
export const forgetPhotoCount = (jobId: string): void => void batches.delete(jobId);

function newBatch(): Batch {
  for (const [jobId, batch] of batches) if (!batch.isFresh()) batches.delete(jobId);
  const jobIds: string[] = [];
  async function send() {
    await Promise.resolve(); // all effects of one render run before this continues
    gathering = undefined;
    const rows = await dataOf(getClient().from('job_photos').select('job_id').in('job_id', jobIds));
    return rows.map(({ job_id }) => job_id);
  }
  return { jobIds, answer: send(), isFresh: trackFreshness() };
}

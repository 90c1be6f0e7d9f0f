import type { JobTimeVisit } from '../visits';

/** Reads the jobs' visits from the backend, and keeps them on the phone. */
export async function refreshJobTimeVisits(_jobIds: readonly string[]): Promise<JobTimeVisit[]> {
  throw new Error('not built yet');
}

/** The jobs' visits as far as the phone knows them, the newest arrival first. It needs no connection. */
export async function getJobTimeVisits(_jobIds: readonly string[]): Promise<JobTimeVisit[]> {
  throw new Error('not built yet');
}

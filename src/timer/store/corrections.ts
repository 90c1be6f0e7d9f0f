import type { JobTimeVisit } from '../visits';

/** An ignored visit counts in no sum. Only such a one may have no end. */
export async function saveVisitCorrection(
  _visit: JobTimeVisit,
  _start: string,
  _end: string | null,
  _ignored = false,
): Promise<void> {
  throw new Error('not built yet');
}

export async function removeVisit(_visit: JobTimeVisit): Promise<void> {
  throw new Error('not built yet');
}

/** Gives up a correction that the backend refused, and shows the visit as it stands there. */
export async function dismissVisitConflict(_visit: JobTimeVisit): Promise<void> {
  throw new Error('not built yet');
}

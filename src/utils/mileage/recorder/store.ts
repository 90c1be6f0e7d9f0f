import type { OpenTrip } from '../openTrip';

/** The drive that is being recorded for the signed-in owner */
export async function readOpenTrip(): Promise<OpenTrip | null> {
  throw new Error('not built yet');
}

/** Sends the corrections and removals that wait on the phone. */
export async function syncVisitCorrections(): Promise<void> {
  throw new Error('not built yet');
}

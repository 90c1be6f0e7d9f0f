export interface SyncResult {
  /** How many visits the phone has made out. */
  synced: number;
  /** How many stays were no visits. */
  discarded: number;
  /** The jobs whose visits were saved. */
  jobIds: string[];
  failed?: true;
}

/**
 * Saves the signed-in worker's visits, which then clock them on and off and complete jobs. It never throws.
 * `allowed` says whether the timer may still act by itself; at `deadline`, in milliseconds, the sync stops.
 */
export async function syncTimeLogs(
  _options: { allowed?: () => Promise<boolean>; deadline?: number } = {},
): Promise<SyncResult> {
  throw new Error('not built yet');
}

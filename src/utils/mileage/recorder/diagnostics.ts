/** What became of an attempt to record, for finding out why a phone records nothing. */
export interface RecorderDiag {
  at: string;
  via: 'arm' | 'fence' | 'resume' | 'locations';
  outcome: 'started' | 'start_failed' | 'gate' | 'fix_received';
  detail?: string;
  /** In milliseconds, since what led to it */
  lagMs?: number;
  /** Such as "active" or "background" */
  appState: string;
}

/** Removes them from the phone. Not for use in the recorder's lock. */
export async function takeRecorderDiags(): Promise<RecorderDiag[]> {
  throw new Error('not built yet');
}

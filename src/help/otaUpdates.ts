// The app's code comes with the app alone: there are no updates to download yet.

export async function maybeCheckForUpdates(_trigger: 'launch' | 'foreground'): Promise<void> {}

/** Whether a downloaded update waits for a restart. */
export const usePendingAppUpdate = (): { state: 'none' | 'checking' | 'offer' | 'blocked' } => ({
  state: 'none',
});

/** Tells once of an update that waits for a restart. */
export const PendingUpdateNudge = () => null;

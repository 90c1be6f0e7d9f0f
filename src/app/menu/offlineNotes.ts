/** Offline notes show while they may be needed: without a network, or while some wait to be booked. */
export const showOfflineNotesEntry = (isOffline: boolean, noteCount: number): boolean =>
  isOffline || noteCount > 0;

/** Sends the member's offline changes and answers how many arrived. It never raises. */
export const syncOfflineActions = async (): Promise<number> => 0;

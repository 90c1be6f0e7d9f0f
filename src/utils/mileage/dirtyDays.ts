/** Notes that the automatic trips of these days are to be planned anew. Never throws. */
export async function markMileageDaysDirty(_days: Iterable<string>): Promise<void> {}

/** The same for today, while the recorder is switched on. */
export async function markMileageTodayDirty(): Promise<void> {}

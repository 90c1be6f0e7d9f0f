// Drives are not recorded yet.

/** Called while the app's code loads. */
export function mileageBoot(): void {}

export async function mileageForeground(): Promise<void> {}

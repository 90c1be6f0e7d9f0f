/** What the mileage log does each time the app comes to the front. Never throws. */
export async function mileageForeground(): Promise<void> {}

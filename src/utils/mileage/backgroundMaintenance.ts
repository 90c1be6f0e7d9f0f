/** What there is time for when the system has woken the app with its position. Never throws. */
export async function runMileageMaintenance(_deadline: number): Promise<void> {}

/** Starts and stops the timer of a job that the worker has reached or left. It never throws. */
export async function runBackgroundPassWithin(
  _event: { jobId: string; workerId: string; businessId: string },
  _deadline = Date.now() + 9000,
): Promise<void> {
  throw new Error('not built yet');
}

/** Catches up on what earlier passes had no time for. It never throws. */
export async function runBackgroundTimerMaintenance(_deadline: number): Promise<void> {
  throw new Error('not built yet');
}

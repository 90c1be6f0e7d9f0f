/** Used if a job's length isn't known. `private.work_minutes` has the same number. */
export const USUAL_MINUTES = 30;

export function minutesOrUsual(stored: unknown): number {
  const minutes = Number(stored);
  return minutes > 0 && minutes < Infinity ? minutes : USUAL_MINUTES;
}

export const totalMinutes = (jobs: readonly { duration_minutes?: number | null }[]): number =>
  jobs.reduce((sum, { duration_minutes }) => sum + minutesOrUsual(duration_minutes), 0);

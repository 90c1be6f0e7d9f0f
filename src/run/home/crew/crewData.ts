import { loadTeamDirectory, loadTeamPayRates, type PayRates } from '@/core/teamDirectory';
import { loadCrewTimes } from '@/hours/crewTimes';

const DIRECTORY_MS = 8000;

/** Each read can fail alone, and is null then. */
export async function fetchCrewDay(businessId: string, date: string, seePay: boolean) {
  const noRates: PayRates = new Map();
  const [rates, times, members] = await Promise.all([
    seePay ? loadTeamPayRates(businessId, date).catch(() => null) : noRates,
    loadCrewTimes(businessId, date).catch(() => null),
    loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: DIRECTORY_MS }).catch(() => null),
  ]);
  return { rates, times, members };
}

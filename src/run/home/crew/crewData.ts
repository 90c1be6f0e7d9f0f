/*
 * Fetches rates, times and members in parallel and turns each rejection into null, so one failure
 * doesn't discard the others.
 */
import { loadTeamDirectory, loadTeamPayRates, type PayRates } from '@/core/teamDirectory';
import { fetchCrewTimes } from '@/hours/crewTimes';

const DIRECTORY_MS = 8000;

/** If a read fails, only its own result is null. */
export async function fetchCrewDay(businessId: string, date: string, seePay: boolean) {
  // An empty map, unlike null, isn't taken for a failed read.
  const noRates: PayRates = new Map();
  const [rates, times, members] = await Promise.all([
    seePay ? loadTeamPayRates(businessId, date).catch(() => null) : noRates,
    fetchCrewTimes(businessId, date).catch(() => null),
    loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: DIRECTORY_MS }).catch(() => null),
  ]);
  return { rates, times, members };
}

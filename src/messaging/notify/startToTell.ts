import { getBusinessToday } from '@/core/businessDay';
import { getCachedBusinessId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { fetchProfile, fetchRunVisits } from './notifyData';
import { timesToTell } from './visitTimes';

const READ_MS = 3000;

/** When a visit of today starts in its run as it now goes, "HH:MM". Null while that can't be told. */
export async function startToTell(visitId: string): Promise<string | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  const reads = Promise.all([fetchRunVisits(businessId, [getBusinessToday()]), fetchProfile(businessId)]);
  const [run, profile] = await withTimeout(reads, READ_MS).catch(() => []);
  return (run && profile && timesToTell(run, profile).get(visitId)?.time) ?? null;
}

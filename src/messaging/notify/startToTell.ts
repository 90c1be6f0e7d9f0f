import { getBusinessToday } from '@/core/businessDay';
import { getCachedBusinessId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { isPlaced } from '@/scheduling/travel';
import { fetchProfile, fetchRunVisits } from './notifyData';
import { timesToTell } from './visitTimes';

const READ_MS = 3000;

/** When a visit of today starts in its run as it now goes, "HH:MM". Null while that can't be told. */
export async function startToTell(visitId: string): Promise<string | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  const reads = Promise.all([fetchRunVisits(businessId, [getBusinessToday()]), fetchProfile(businessId)]);
  const [run, profile] = await withTimeout(reads, READ_MS).catch(() => []);
  if (!run || !profile) return null;
  // Where a place is unknown, notices name no time. Here the text would say that we are heading there now, so it is guessed.
  const home = { lat: profile.home_lat, lng: profile.home_lng };
  const { lat, lng } = [home, ...run].find(isPlaced) ?? { lat: 1, lng: 1 };
  const visits = run.map((visit) => (isPlaced(visit) ? visit : { ...visit, lat, lng }));
  return timesToTell(visits, { ...profile, home_lat: lat, home_lng: lng }).get(visitId)?.time ?? null;
}

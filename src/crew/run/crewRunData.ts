import { getClient } from '@/core/backend/state';
import { getBusinessDateOffset } from '@/core/businessDay';
import { isOwnerOrOffice } from '@/core/identity';
import { dataAndCountOf, dataOf, withTimeout } from '@/core/net';
import { storage } from '@/platform/storage';
import { SHOWN_CLIENT } from '@/jobs/job';
import { ownedOrHelping } from '@/jobs/ownedOrHelping';
import { loadTeamDirectory } from '@/core/teamDirectory';
import { fetchShift } from './clock/shiftData';
import { notesWithoutPrices } from './notesWithoutPrices';

const PLACE_MS = 15_000;
const READS_MS = 20_000;

/** Each load also reads the next three days. So after a load on Friday, the run opens on Monday without a signal. */
export const lastDayToRead = (day: string): string => getBusinessDateOffset(day, 3);

export interface CrewRunKey {
  businessId: string;
  memberId: string;
  day: string;
}

/** Throws if the jobs or the team can't be read, or when time runs out. Other failed reads give null or undefined. */
export async function fetchMemberDay(which: CrewRunKey) {
  const { businessId, memberId, day } = which;
  const shift = fetchShift({ user_id: memberId, business_id: businessId, scheduled_date: day });
  const reads = Promise.all([
    fetchJobs(which),
    loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: READS_MS }),
    shift.catch(() => undefined),
    countDoneByOthers(which).catch(() => null),
    fetchPinHash(which).catch(() => undefined),
  ]);
  const [place, [rows, team, entry, othersDoneCount, pinHash]] = await Promise.all([
    withTimeout(fetchPlace(businessId), PLACE_MS),
    withTimeout(reads, READS_MS),
  ]);
  return { place, rows, team, entry, othersDoneCount, pinHash };
}

const fetchPlace = async (businessId: string) =>
  (await getClient().from('businesses').select('tzid, country').eq('id', businessId).maybeSingle()).data;

/**
 * Removes the prices from the clients' notes if a crew member is signed in. The phone stores the jobs as they are
 * returned here.
 */
async function fetchJobs({ businessId, memberId, day }: CrewRunKey) {
  const rows = await dataOf(
    getClient()
      .from('jobs')
      .select(`*, clients(${SHOWN_CLIENT})`)
      .eq('user_id', businessId)
      .or(ownedOrHelping(memberId))
      .gte('scheduled_date', day)
      .lte('scheduled_date', lastDayToRead(day))
      .not('archived', 'is', true)
      .order('sort_order'),
    READS_MS,
  );
  if (isOwnerOrOffice()) return rows;
  return rows.map(({ clients: client, ...job }) => ({
    ...job,
    clients: client && { ...client, notes: notesWithoutPrices(client.notes ?? '') },
  }));
}

const countDoneByOthers = async ({ businessId, memberId, day }: CrewRunKey): Promise<number> => {
  const done = getClient()
    .from('jobs')
    .select('id', { count: 'exact', head: true })
    .eq('user_id', businessId)
    .eq('scheduled_date', day)
    .eq('status', 'completed')
    .or(`assigned_to.is.null,assigned_to.neq.${memberId}`)
    .or(`helper_id.is.null,helper_id.neq.${memberId}`)
    .not('archived', 'is', true);
  return (await dataAndCountOf(done, READS_MS)).count;
};

async function fetchPinHash({ businessId, memberId }: CrewRunKey): Promise<string | null> {
  const membership = getClient()
    .from('business_members')
    .select('clock_pin_hash')
    .eq('business_id', businessId)
    .eq('user_id', memberId)
    .maybeSingle();
  return (await dataOf(membership, READS_MS))?.clock_pin_hash ?? null;
}

// The PIN's hash is stored, to check the PIN offline. An empty text means that there is no PIN.

const pinKey = (memberId: string) => `@clock_pin_hash_${memberId}`;

export const keepPinHash = (memberId: string, pinHash: string | null): Promise<void> =>
  storage.set(pinKey(memberId), pinHash ?? '').catch(() => {});

/** Undefined if the phone doesn't know the hash. */
export async function readKeptPinHash(memberId: string): Promise<string | null | undefined> {
  const kept = await storage.get(pinKey(memberId)).catch(() => null);
  return kept === null ? undefined : kept || null;
}

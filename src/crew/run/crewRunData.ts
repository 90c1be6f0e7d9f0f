import { getClient } from '@/core/backend/state';
import { getBusinessDateOffset } from '@/core/businessDay';
import { isStaff } from '@/core/identity';
import { countedOf, dataOf, withTimeout } from '@/core/net';
import { storage } from '@/platform/storage';
import { ownedOrHelping } from '@/jobs/ownedOrHelping';
import { loadTeamDirectory } from '@/core/teamDirectory';
import { readShift } from './clock/shiftData';
import { withoutPrices } from './withoutPrices';

const PLACE_MS = 15_000;
const READS_MS = 20_000;

/** Each load also reads the next three days: a morning may begin without a signal, also after a weekend. */
export const lastDayToRead = (day: string): string => getBusinessDateOffset(day, 3);

export interface CrewRunKey {
  businessId: string;
  memberId: string;
  day: string;
}

/**
 * Reads all in parallel. What can't be read is undefined. But it throws without the jobs or the team, and when time
 * runs out.
 */
export async function readCrewDay(which: CrewRunKey) {
  const { businessId, memberId, day } = which;
  const shift = readShift({ user_id: memberId, business_id: businessId, scheduled_date: day });
  const reads = Promise.all([
    readJobs(which),
    loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: READS_MS }),
    shift.catch(() => undefined),
    countDoneByOthers(which).catch(() => null),
    readPinHash(which).catch(() => undefined),
  ]);
  const [place, [rows, team, entry, othersDoneCount, pinHash]] = await Promise.all([
    withTimeout(readPlace(businessId), PLACE_MS),
    withTimeout(reads, READS_MS),
  ]);
  return { place, rows, team, entry, othersDoneCount, pinHash };
}

const readPlace = async (businessId: string) =>
  (await getClient().from('businesses').select('tzid, country').eq('id', businessId).maybeSingle()).data;

/** The phone stores the jobs as they are returned here: for the crew, without the prices in the clients' notes. */
async function readJobs({ businessId, memberId, day }: CrewRunKey) {
  const rows = await dataOf(
    getClient()
      .from('jobs')
      .select('*, clients(id, name, email, phone, lat, lng, address_text, use_whatsapp, notes)')
      .eq('user_id', businessId)
      .or(ownedOrHelping(memberId))
      .gte('scheduled_date', day)
      .lte('scheduled_date', lastDayToRead(day))
      .not('archived', 'is', true)
      .order('sort_order'),
    READS_MS,
  );
  if (isStaff()) return rows;
  return rows.map(({ clients: client, ...job }) => ({
    ...job,
    clients: client && { ...client, notes: withoutPrices(client.notes ?? '') },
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
  return (await countedOf(done, READS_MS)).count;
};

async function readPinHash({ businessId, memberId }: CrewRunKey): Promise<string | null> {
  const membership = getClient()
    .from('business_members')
    .select('clock_pin_hash')
    .eq('business_id', businessId)
    .eq('user_id', memberId)
    .maybeSingle();
  return (await dataOf(membership, READS_MS))?.clock_pin_hash ?? null;
}

// The PIN has to be asked for without a network too. An empty text stands for a member without one.

const pinKey = (memberId: string) => `@clock_pin_hash_${memberId}`;

export const keepPinHash = (memberId: string, pinHash: string | null): Promise<void> =>
  storage.set(pinKey(memberId), pinHash ?? '').catch(() => {});

/** Undefined when the phone doesn't know. */
export async function readKeptPinHash(memberId: string): Promise<string | null | undefined> {
  const kept = await storage.get(pinKey(memberId)).catch(() => null);
  return kept === null ? undefined : kept || null;
}

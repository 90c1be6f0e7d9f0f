import { z } from 'zod';
import {
  getCachedBusinessId,
  getCachedCountry,
  getCachedRole,
  getCachedUserId,
  hydrateAuthCache,
  readStoredIdentity,
} from '@/core/identity';
import { toDateKeyOffset } from '@/core/businessDay';
import { isRecord } from '@/core/json';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import { isMileageCountry } from './country';
import { MAX_OPEN_MS } from './recorderRules';

// The recorder's data on the phone belongs to one business owner. When another owner signs in, the data is archived for
// 14 days, in case the first one returns. The order of the writes matters: an app that is killed in between loses
// nothing.

/** "1" while the owner has the recorder switched on */
export const RECORDER_OPT_IN_KEY = 'MILEAGE_RECORDER_ON';
export const RECORDER_ARM_KEY = 'MILEAGE_RECORDER_ARMED_V1';
export const LEGS_KEY = 'MILEAGE_RECORDED_LEGS_V1';
/** A copy of legs that could not be read. The other `CORRUPT` keys hold such copies too. */
export const LEGS_CORRUPT_KEY = 'MILEAGE_RECORDED_LEGS_CORRUPT_V1';
/** The days whose recorded legs may be lost */
export const LEGS_MISSING_KEY = 'MILEAGE_LEGS_MISSING_V1';
/** When the recorder was first seen working since it was last switched on. "0" or absent until then */
export const RECORDER_SEEN_WORKING_KEY = 'MILEAGE_RECORDING_SEEN_OK_V1';
/** An open trip as older builds stored it */
export const OLD_OPEN_TRIP_KEY = 'MILEAGE_OPEN_TRIP_V1';
export const RECORDER_STATE_KEY = 'MILEAGE_RECORDER_STATE_V2';
export const RECORDER_STATE_CORRUPT_KEY = 'MILEAGE_RECORDER_STATE_CORRUPT_V1';
/** Place and radius of the fence that was set around the start point */
export const START_FENCE_KEY = 'MILEAGE_START_FENCE_V1';
/** "1" once the job timer has made room for the recorder's fences */
export const FENCE_CAP_APPLIED_KEY = 'MILEAGE_REGION_CAP_APPLIED_V1';
export const RECORDER_DIAG_KEY = 'MILEAGE_RECORDER_DIAG_V1';
export const STOPS_KEY = 'MILEAGE_STOPS_V1';
export const STOPS_CORRUPT_KEY = 'MILEAGE_STOPS_CORRUPT_V1';
export const TOUCHED_DAYS_KEY = 'MILEAGE_TOUCHED_DAYS_V1';
/** When the owner agreed to switch on the job timer together with mileage. Empty once that was tried */
export const AUTO_TIMER_PENDING_KEY = 'MILEAGE_AUTO_TIMER_PENDING_V1';
/** When the job timer was switched on together with mileage */
export const AUTO_TIMER_BY_MILEAGE_KEY = 'MILEAGE_AUTO_TIMER_ENABLED_AT_V1';
export const LAST_REBUILD_KEY = 'MILEAGE_LAST_FOREGROUND_REBUILD';
/** When the app may try a failed rebuild again */
export const REBUILD_RETRY_KEY = 'MILEAGE_FOREGROUND_RETRY_AT';

const OWNED_KEYS: readonly string[] = [
  RECORDER_OPT_IN_KEY,
  RECORDER_ARM_KEY,
  LEGS_KEY,
  LEGS_CORRUPT_KEY,
  LEGS_MISSING_KEY,
  RECORDER_SEEN_WORKING_KEY,
  OLD_OPEN_TRIP_KEY,
  RECORDER_STATE_KEY,
  RECORDER_STATE_CORRUPT_KEY,
  START_FENCE_KEY,
  FENCE_CAP_APPLIED_KEY,
  RECORDER_DIAG_KEY,
  STOPS_KEY,
  STOPS_CORRUPT_KEY,
  TOUCHED_DAYS_KEY,
  AUTO_TIMER_PENDING_KEY,
  AUTO_TIMER_BY_MILEAGE_KEY,
  LAST_REBUILD_KEY,
  REBUILD_RETRY_KEY,
];

/** "1" once any user of the phone has finished switching mileage on, with or without recording */
export const MILEAGE_ON_KEY = 'MILEAGE_TURNED_ON_V1';

export const RECORDER_OWNER_KEY = 'MILEAGE_CAPTURE_OWNER_V1';
/** "1" once this phone's data has had an owner. Data of older builds had none. */
const MIGRATED_KEY = 'MILEAGE_CAPTURE_MIGRATED_V1';
export const RECORDER_ARCHIVE_PREFIX = 'MILEAGE_CAPTURE_ARCHIVE_V1:';

/** How long the phone keeps legs, stops and another owner's data */
export const KEEP_DAYS = 14;
export const KEEP_MS = KEEP_DAYS * 24 * 60 * 60 * 1000;

/** The earliest day whose legs and stops are kept */
export const keepCutoff = (now = Date.now()): string => toDateKeyOffset(new Date(now), -KEEP_DAYS);

/**
 * Holds a lock while the recorder's data is read and written again. Don't take it twice: the inner call waits for ever.
 */
export const withRecorderLock = <Result>(operation: () => Promise<Result>): Promise<Result> =>
  exclusively('mileageRecorder', operation);

export const RecorderOwner = z.object({ user: z.string(), business: z.string() });
export type RecorderOwner = z.infer<typeof RecorderOwner>;

const ownerKey = ({ business, user }: RecorderOwner): string => `${business}:${user}`;

export const isSameOwner = (a: RecorderOwner | null, b: RecorderOwner | null): boolean =>
  !!a && !!b && ownerKey(a) === ownerKey(b);

/** The signed-in member, if it is the owner of a business that can have a log */
export function currentRecorderOwner(): RecorderOwner | null {
  const user = getCachedUserId();
  if (!user || getCachedRole() !== 'admin' || !isMileageCountry(getCachedCountry())) return null;
  return { user, business: getCachedBusinessId() || user };
}

export const parseJson = (text: string | null): unknown => {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
};

const readOwner = async (): Promise<RecorderOwner | null> =>
  RecorderOwner.safeParse(parseJson(await storage.get(RECORDER_OWNER_KEY))).data ?? null;

async function findCurrentOwner(): Promise<RecorderOwner | null> {
  if (!getCachedUserId()) await hydrateAuthCache();
  return currentRecorderOwner();
}

/**
 * Whether the phone's data is the signed-in owner's. Ask again after each `await`: somebody else may have signed in.
 */
export async function ownsRecorderData(): Promise<boolean> {
  try {
    const owner = await findCurrentOwner();
    if (!owner) return false;
    const stored = await readOwner();
    if (!stored) return (await adoptLegacyRecorderData(owner)) === 'adopted';
    return isSameOwner(stored, owner) && isSameOwner(stored, currentRecorderOwner());
  } catch {
    return false;
  }
}

export const stillOwns = async (owner: RecorderOwner | null): Promise<boolean> =>
  (await ownsRecorderData()) && isSameOwner(owner, currentRecorderOwner());

let ownerAtStart: Promise<RecorderOwner | null> | undefined;

/**
 * Notes who is signed in: data that an older build has left is theirs. Call it while the app's code loads, before
 * anybody else can sign in.
 */
export function snapshotLegacyRecorderOwner(): void {
  ownerAtStart ??= readStoredIdentity().then((stored) =>
    stored?.userId && stored.role === 'admin'
      ? { user: stored.userId, business: stored.businessId || stored.userId }
      : null,
  );
}

/** Assigns data without an owner to the member who was signed in when the app started. */
async function adoptLegacyRecorderData(owner: RecorderOwner): Promise<'adopted' | 'refused' | 'undecided'> {
  if ((await storage.get(RECORDER_OWNER_KEY)) || (await storage.get(MIGRATED_KEY))) return 'refused';
  if (!isSameOwner((await ownerAtStart) ?? null, owner)) return 'refused';
  if (!isSameOwner(currentRecorderOwner(), owner)) return 'undecided';
  await storage.set(RECORDER_OWNER_KEY, JSON.stringify(owner));
  await storage.set(MIGRATED_KEY, '1');
  return 'adopted';
}

/**
 * Assigns the phone's data to the signed-in owner: archives another owner's, and restores what was archived for this
 * one. Call it in the recorder's lock.
 */
export async function claimRecorderData(): Promise<boolean> {
  try {
    const owner = await findCurrentOwner();
    if (!owner) return false;
    await pruneRecorderArchives();
    const stored = await readOwner();
    if (isSameOwner(stored, owner)) return await ownsRecorderData();
    if (!stored) {
      const adoption = await adoptLegacyRecorderData(owner);
      if (adoption !== 'refused') return adoption === 'adopted';
    }
    return await inArchives(() => takeOver(stored, owner));
  } catch {
    return false;
  }
}

async function takeOver(from: RecorderOwner | null, to: RecorderOwner): Promise<boolean> {
  const now = Date.now();
  const values: [string, string][] = [];
  for (const key of OWNED_KEYS) {
    const text = await storage.get(key);
    if (text !== null) values.push([key, text]);
  }
  await storage.set(MIGRATED_KEY, '1');
  if (values.length) {
    const archiveId = from ? ownerKey(from) : `unowned:${now}`;
    await storage.set(RECORDER_ARCHIVE_PREFIX + archiveId, JSON.stringify({ archivedAt: now, values }));
  }
  // Remove the owner first. If the app is killed before all keys are removed, the next takeover archives the rest.
  // Without a stored owner, this second archive gets its own key, and doesn't overwrite the one written above.
  await storage.remove(RECORDER_OWNER_KEY);
  await storage.remove(...OWNED_KEYS);

  const ownKey = RECORDER_ARCHIVE_PREFIX + ownerKey(to);
  const own = parseArchive(await storage.get(ownKey));
  if (!isSameOwner(currentRecorderOwner(), to)) return false;
  if (own && now - own.archivedAt <= KEEP_MS) {
    for (const [key, text] of own.values) if (OWNED_KEYS.includes(key)) await storage.set(key, text);
  }
  await storage.set(RECORDER_OWNER_KEY, JSON.stringify(to));
  await storage.remove(ownKey);
  return isSameOwner(currentRecorderOwner(), to);
}

const Archive = z.object({
  archivedAt: z.number(),
  values: z.array(z.tuple([z.string(), z.string()])),
});

const parseArchive = (text: string | null) => Archive.safeParse(parseJson(text)).data;

/** One task at a time, so that a prune never writes back an archive that was replaced meanwhile */
const inArchives = <Result>(task: () => Promise<Result>): Promise<Result> =>
  exclusively('mileageArchives', task);

/** Removes old and broken archives, and old data from the others. */
export const pruneRecorderArchives = (now = Date.now()): Promise<void> =>
  inArchives(async () => {
    for (const key of await storage.keys()) {
      const text = key.startsWith(RECORDER_ARCHIVE_PREFIX) && (await storage.get(key));
      if (!text) continue;
      const archive = parseArchive(text);
      if (!archive || now - archive.archivedAt > KEEP_MS) {
        await storage.remove(key);
        continue;
      }
      const values = archive.values.flatMap(([name, value]) => {
        const kept = trimmed(name, value, now);
        return kept === null ? [] : [[name, kept]];
      });
      const next = JSON.stringify({ ...archive, values });
      if (next !== text) await storage.set(key, next);
    }
  }).catch(() => {}); // the next prune goes on

/** Null for a value that is not kept. */
function trimmed(key: string, text: string, now: number): string | null {
  const value = parseJson(text);
  const isStale = (trip: unknown) =>
    !isRecord(trip) || typeof trip.startedAt !== 'number' || now - trip.startedAt > MAX_OPEN_MS;

  if (key === OLD_OPEN_TRIP_KEY) return isStale(value) ? null : text;
  if (key === RECORDER_STATE_KEY && isRecord(value) && value.open && isStale(value.open)) {
    return JSON.stringify({ ...value, open: null });
  }
  if ((key === LEGS_KEY || key === STOPS_KEY) && Array.isArray(value)) {
    const cutoff = keepCutoff(now);
    const isKept = (entry: unknown) =>
      isRecord(entry) && typeof entry.date === 'string' && entry.date >= cutoff;
    return value.every(isKept) ? text : JSON.stringify(value.filter(isKept));
  }
  return text;
}

export async function markRecorderSeenWorking(now = Date.now()): Promise<void> {
  try {
    const seen = await storage.get(RECORDER_SEEN_WORKING_KEY);
    if (!seen || seen === '0') await storage.set(RECORDER_SEEN_WORKING_KEY, String(now));
  } catch {
    // The next crossing of a fence tries again.
  }
}

export async function recorderSeenWorking(): Promise<boolean> {
  try {
    const seen = await storage.get(RECORDER_SEEN_WORKING_KEY);
    if (seen !== null) return seen !== '0';
    const legs = parseJson(await storage.get(LEGS_KEY));
    return Array.isArray(legs) && legs.length > 0;
  } catch {
    return false;
  }
}

import { z } from 'zod';
import { storage } from '@/platform/storage';
import type { TripStop } from './openTrip';
import {
  currentRecorderOwner,
  keepCutoff,
  stillOwns,
  STOPS_CORRUPT_KEY,
  STOPS_KEY,
  withRecorderLock,
} from './recorderKeys';
import { pruneTouchedDays } from './touchedDays';
import type { PhoneStop } from './tripStops';

// The stops of the last 14 days' drives. They are stored only on the phone.

export class StopsUnreadableError extends Error {
  override name = 'StopsUnreadableError';
  constructor() {
    super('mileage_stops_unreadable');
  }
}

const Stop = z.object({
  date: z.string(),
  lat: z.number(),
  lng: z.number(),
  startedAt: z.string(),
  endedAt: z.string(),
  purpose: z.enum(['trip', 'job', 'supplies', 'personal']).optional().catch(undefined),
  label: z.string().nullish().catch(null),
  jobId: z.string().nullish().catch(null),
});

export const stopId = ({ date, startedAt }: Pick<PhoneStop, 'date' | 'startedAt'>): string =>
  `${date}@${startedAt}`;

/** Leaves out entries that are no stops. `ok` is false if the text is no list. */
function parseStops(text: string | null | undefined): { ok: boolean; stops: PhoneStop[] } {
  try {
    const list: unknown = JSON.parse(text ?? '[]');
    if (Array.isArray(list))
      return { ok: true, stops: list.flatMap((entry) => Stop.safeParse(entry).data ?? []) };
  } catch {
    // Reported like any other text that is no list
  }
  return { ok: false, stops: [] };
}

/** `ok` is false if the storage fails, or the stored text is no list. `raw` is null if there is no text. */
export async function readStopsRaw(): Promise<{ ok: boolean; raw: string | null; stops: PhoneStop[] }> {
  try {
    const raw = await storage.get(STOPS_KEY);
    return { raw, ...parseStops(raw) };
  } catch {
    return { ok: false, raw: null, stops: [] };
  }
}

/** Adds a drive's new stops to the stored ones. A stop that is already stored keeps its purpose. */
export function mergeStops(
  stored: readonly PhoneStop[],
  date: string,
  fresh: readonly TripStop[],
  cutoff: string,
): PhoneStop[] {
  const kept = stored.filter((stop) => stop.date >= cutoff);
  const known = new Set(kept.map(stopId));
  const added = fresh
    .filter(
      ({ lat, lng, startedAt, endedAt }) =>
        [lat, lng, startedAt, endedAt].every(Number.isFinite) && endedAt > startedAt,
    )
    .map(({ lat, lng, startedAt, endedAt }) => ({
      date,
      lat,
      lng,
      startedAt: new Date(startedAt).toISOString(),
      endedAt: new Date(endedAt).toISOString(),
    }));
  return [...kept, ...added.filter((stop) => !known.has(stopId(stop)))];
}

/** The stops, oldest first; none if they aren't the signed-in owner's. Throws a `StopsUnreadableError`. */
export async function readStops(now = Date.now()): Promise<PhoneStop[]> {
  const owner = currentRecorderOwner();
  if (!(await stillOwns(owner))) return [];
  const { ok, raw, stops } = await readStopsRaw();
  if (!(await stillOwns(owner))) return [];

  const kept = stops.filter(({ date }) => date >= keepCutoff(now));
  if (ok ? kept.length < stops.length : raw !== null) queueStopsPrune(now);
  if (!ok) throw new StopsUnreadableError();
  return kept.sort((a, b) => Date.parse(a.startedAt) - Date.parse(b.startedAt));
}

/** Throws if the stop isn't stored any more, or not for the signed-in owner. Don't call it in the recorder's lock. */
const updateStop = (stop: PhoneStop, change: (stored: PhoneStop) => PhoneStop): Promise<PhoneStop> =>
  withRecorderLock(async () => {
    const owner = currentRecorderOwner();
    if (!(await stillOwns(owner))) throw new Error('mileage_stop_owner');
    const { ok, stops } = await readStopsRaw();
    if (!ok) throw new StopsUnreadableError();
    const stored = stops.find((each) => stopId(each) === stopId(stop));
    if (!stored) throw new Error('mileage_stop_gone');
    const changed = change(stored);
    if (!(await stillOwns(owner))) throw new Error('mileage_stop_owner');
    await storage.set(STOPS_KEY, JSON.stringify(stops.map((each) => (each === stored ? changed : each))));
    return changed;
  });

export async function setStopPurpose(
  stop: PhoneStop,
  purpose: NonNullable<PhoneStop['purpose']>,
  { label = null, jobId = null }: Pick<PhoneStop, 'label' | 'jobId'> = {},
): Promise<void> {
  await updateStop(stop, (stored) => ({ ...stored, purpose, label, jobId }));
}

/** Removes old stops, whoever owns them, and sets aside a list that can't be read. Call it in the recorder's lock. */
export async function pruneStops(now = Date.now()): Promise<void> {
  const cutoff = keepCutoff(now);
  const { ok, raw, stops } = await readStopsRaw();
  const kept = stops.filter(({ date }) => date >= cutoff);
  try {
    if (!ok && raw !== null) {
      await storage.set(STOPS_CORRUPT_KEY, raw);
      await storage.set(STOPS_KEY, '[]');
    } else if (kept.length < stops.length) {
      await storage.set(STOPS_KEY, JSON.stringify(kept));
    }
  } catch {
    // The next prune tries again.
  }
  await pruneTouchedDays(cutoff);
}

const queueStopsPrune = (now = Date.now()): void =>
  void withRecorderLock(() => pruneStops(now)).catch(() => {});

import { z } from 'zod';
import { isRecord } from '@/core/json';
import { storage } from '@/platform/storage';
import { CLOCK_LEAD_MS } from '@/jobs/times/timerRules';
import { markMileageDaysDirty } from '../dirtyDays';
import type { OpenTrip, TripStep } from '../openTrip';
import { mergeStops, readStopsRaw } from '../phoneStops';
import {
  keepCutoff,
  OLD_OPEN_TRIP_KEY,
  ownsRecorderData,
  parseJson,
  RECORDER_STATE_CORRUPT_KEY,
  RECORDER_STATE_KEY,
  STOPS_CORRUPT_KEY,
  STOPS_KEY,
} from '../recorderKeys';
import type { HandledEvent, Side } from '../recorderRules';
import { recordedLegFrom, addLegs } from './recordedLegs';

// The recorder's state between two reports of the phone. A change first stores its new stops and legs, then the state.
// If the app is killed in between and computes the change again, no leg or stop is stored twice.

const Crossing = z.object({ fence: z.string(), type: z.enum(['enter', 'exit']), at: z.number() });

/** "first" and "late" crossings only told on which side of the fence the phone was. */
const Ignored = Crossing.extend({ why: z.enum(['first', 'late', 'orphan_exit']) });
type Ignored = z.infer<typeof Ignored>;
const MOST_IGNORED = 10;

const isTrip = (value: unknown): value is OpenTrip =>
  isRecord(value) &&
  typeof value.date === 'string' &&
  typeof value.startedAt === 'number' &&
  Array.isArray(value.points);

const isSide = (entry: [string, unknown]): entry is [string, Side] =>
  entry[1] === 'inside' || entry[1] === 'outside';

const State = z.object({
  v: z.literal(2),
  /** Rises with each write, so that `commit` can refuse a change to an older state. */
  seq: z.number(),
  open: z.custom<OpenTrip>(isTrip).nullable().catch(null),
  /** The last events that were handled, oldest first */
  handled: z.array(Crossing).catch([]),
  /** On which side of each fence the phone is */
  sides: z
    .record(z.string(), z.unknown())
    .catch({})
    .transform((sides): Record<string, Side> => Object.fromEntries(Object.entries(sides).filter(isSide))),
  ignored: z.array(Ignored).catch([]),
});
export type RecorderState = z.infer<typeof State>;

/** Adds an event that didn't change the open trip. */
export const rememberIgnored = (
  { ignored }: RecorderState,
  event: HandledEvent,
  why: Ignored['why'],
): Ignored[] => [...ignored, { ...event, why }].slice(-MOST_IGNORED);

const freshState = (open: OpenTrip | null = null): RecorderState => ({
  v: 2,
  seq: 0,
  open,
  handled: [],
  sides: {},
  ignored: [],
});

/** `corrupt` is the text of a state that can't be understood. Throws when the store can't be read. */
export async function loadState(): Promise<{ state: RecorderState; corrupt?: string }> {
  const text = await storage.get(RECORDER_STATE_KEY);
  if (text === null) {
    const old = parseJson(await storage.get(OLD_OPEN_TRIP_KEY));
    return { state: freshState(isTrip(old) ? old : null) };
  }
  const { data } = State.safeParse(parseJson(text));
  return data ? { state: withoutFuture(data, Date.now()) } : { state: freshState(), corrupt: text };
}

/**
 * If the phone's clock was set back, stored events lie in the future. Removes these, or new events would be refused as
 * older ones.
 */
function withoutFuture(state: RecorderState, now: number): RecorderState {
  const isPast = (at: number) => at - now <= CLOCK_LEAD_MS;
  return {
    ...state,
    open: state.open && isPast(state.open.startedAt) ? state.open : null,
    handled: state.handled.filter(({ at }) => isPast(at)),
  };
}

export async function readOpenTrip(): Promise<OpenTrip | null> {
  if (!(await ownsRecorderData())) return null;
  return loadState().then(
    ({ state }) => state.open,
    () => null,
  );
}

/** What a change stores besides the next state */
export interface RecorderEffects extends Pick<TripStep, 'closed' | 'stops' | 'stopsDropped'> {
  stopsDate: string;
}

/** What to store of a drive that ends without a leg: its stops */
export const droppedTripEffects = ({ date, stops = [], stopsDropped = 0 }: OpenTrip): RecorderEffects => ({
  closed: [],
  stopsDate: date,
  stops,
  stopsDropped,
});

/**
 * Returns false if the state has changed since `expected` was loaded. Throws if it can't be written. Call it in the
 * lock.
 */
export async function commit(
  expected: RecorderState,
  next: Partial<RecorderState>,
  effects?: RecorderEffects,
): Promise<boolean> {
  const { state, corrupt } = await loadState();
  if (state.seq !== expected.seq) return false;
  if (corrupt) await storage.set(RECORDER_STATE_CORRUPT_KEY, corrupt);
  if (effects) await storeEffects(effects);
  const written: RecorderState = { ...expected, ...next, seq: expected.seq + 1 };
  await storage.set(RECORDER_STATE_KEY, JSON.stringify(written));
  if (effects) await markDays(effects);
  await storage.remove(OLD_OPEN_TRIP_KEY).catch(() => {});
  return true;
}

async function storeEffects(effects: RecorderEffects): Promise<void> {
  const now = Date.now();
  const areStopsStored = await storeStops(effects, now);
  const legs = effects.closed
    .filter(({ fromRef, toRef, points }) => fromRef !== toRef && points.length > 1)
    .map((leg) => recordedLegFrom(leg, effects.stops, areStopsStored && !effects.stopsDropped));
  if (legs.length) await addLegs(legs, now);
}

/** Returns false if the stops are lost. */
async function storeStops({ stops, stopsDate }: RecorderEffects, now: number): Promise<boolean> {
  if (!stops.length) return true;
  const stored = await readStopsRaw();
  if (!stored.ok && stored.raw === null) return false;
  if (!stored.ok) await storage.set(STOPS_CORRUPT_KEY, stored.raw!);
  await storage.set(STOPS_KEY, JSON.stringify(mergeStops(stored.stops, stopsDate, stops, keepCutoff(now))));
  return true;
}

async function markDays({ closed, stops, stopsDate }: RecorderEffects): Promise<void> {
  if (!closed.length && !stops.length) return;
  await markMileageDaysDirty([...closed.map(({ date }) => date), ...(stopsDate ? [stopsDate] : [])]);
}

interface Change<Answer> {
  answer: Answer;
  /** Absent when nothing is to be written */
  next?: Partial<RecorderState>;
  effects?: RecorderEffects;
}

const MOST_TRIES = 3;

/**
 * Computes a change from the stored state and stores it. If that fails, or the state has changed meanwhile, it tries
 * again with the new state. Returns null after three tries, or if the state can't be read. Call it in the recorder's
 * lock.
 */
export async function changeState<Answer>(
  workOut: (state: RecorderState, isFirstTry: boolean) => Change<Answer> | Promise<Change<Answer>>,
): Promise<Answer | null> {
  for (let tries = 0; tries < MOST_TRIES; tries += 1) {
    const loaded = await loadState().catch(() => null);
    if (!loaded) return null;
    const { answer, next, effects } = await workOut(loaded.state, tries === 0);
    if (!next || (await commit(loaded.state, next, effects).catch(() => false))) return answer;
  }
  return null;
}

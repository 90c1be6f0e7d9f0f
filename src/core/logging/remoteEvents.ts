import {
  findBackendClient,
  getBundledRegionConfig,
  getClientRegion,
  getRegion,
  type RegionConfig,
} from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { abortAfter, withTimeout } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { storage } from '@/platform/storage';
import { randomUuid } from '@/platform/uuid';
import { isFailureEvent, safeFailurePayload, safeFailureText } from './scrub';

// Sends what happens on the phone to the backend, in batches. Uses the platform's own `fetch`: `instrumentedFetch` logs
// requests through this file, so importing it here would be circular.

const KEY = '@tavrel_remote_events_v2';
const MOST_KEPT = 500;
const BATCH = 25;
const ORDINARY_MS = 30_000;
const NEXT_BATCH_MS = 1000;
const AFTER_FAILURES_MS = [1000, 5000, 15_000, 60_000, 300_000];

export interface NewRemoteEvent {
  install_id: string;
  session_id: string;
  event_type: 'action' | 'error' | 'status' | 'nav' | 'lifecycle' | 'api_fail';
  event_name: string;
  payload: Record<string, unknown> | null;
  route?: string | null;
}

interface RemoteEvent extends NewRemoteEvent {
  id: string;
  client_ts: string;
  /** The event's region and user. It is sent to that region's backend. */
  region: string;
  actor_id: string | null;
}

/** Oldest first. */
let events: RemoteEvent[] = [];
/** The number of dropped events plus the number of storage failures, since `reportLoss` last ran. */
let lost = 0;
let failedSends = 0;
let isSending = false;
let timer: ReturnType<typeof setTimeout> | undefined;

const restored = restore();
let writes = restored;
let nextWrite: Promise<void> | undefined;

async function restore(): Promise<void> {
  try {
    const stored = JSON.parse((await storage.get(KEY)) ?? '{}');
    const known = new Set(events.map((event) => event.id));
    const old = (Array.isArray(stored.events) ? stored.events : []).filter(
      (event: Partial<RemoteEvent> | null) =>
        event?.id && !known.has(event.id) && getBundledRegionConfig(event.region ?? ''),
    );
    events = [...old, ...events];
    lost += Number(stored.lost) || 0;
  } catch {
    lost += 1;
  }
  if (events.length) flushIn(NEXT_BATCH_MS);
}

/** Stores all events. While a write waits to begin, new calls share it. */
function save(): Promise<void> {
  nextWrite ??= writes = writes.then(async () => {
    nextWrite = undefined;
    try {
      await storage.set(KEY, JSON.stringify({ events, lost }));
    } catch {
      lost += 1;
    }
  });
  return nextWrite;
}

/** Never throws, and returns at once. */
export function pushRemote(event: NewRemoteEvent): void {
  const isFailure = isFailureEvent(event.event_type, event.event_name);
  try {
    const next = { ...about(event), ...(isFailure ? cleaned(event) : event) };
    if (!getBundledRegionConfig(next.region)) throw new Error(`No backend for ${next.region}`);
    if (events.length >= MOST_KEPT) dropOne();
    events.push(next);
  } catch {
    lost += 1;
  }
  void save().then(() => {
    // A running send plans the next one itself. After a failure, new events don't shorten the pause before the next
    // try.
    if (isSending || failedSends) return;
    if (isFailure || events.length >= BATCH) return flush();
    flushIn(ORDINARY_MS);
  });
}

function about({ payload }: NewRemoteEvent) {
  const { region, request_actor_id: actor } = payload ?? {};
  const isRequest = payload !== null && 'request_actor_id' in payload;
  return {
    id: randomUuid(),
    client_ts: new Date().toISOString(),
    region: typeof region === 'string' ? region : (getClientRegion() ?? getRegion()),
    actor_id: isRequest ? (typeof actor === 'string' ? actor : null) : getCachedUserId(),
  };
}

const cleaned = (event: NewRemoteEvent): NewRemoteEvent => ({
  ...event,
  event_name: safeFailureText(event.event_name, 128),
  payload: safeFailurePayload(event.payload),
  route: safeFailureText(event.route, 64) || null,
});

/** Drops a failure only if there are no other events. */
function dropOne(): void {
  const ordinary = events.findIndex((event) => !isFailureEvent(event.event_type, event.event_name));
  events.splice(Math.max(ordinary, 0), 1);
  lost += 1;
}

function flushIn(ms: number): void {
  timer ??= setTimeout(() => {
    timer = undefined;
    void flush();
  }, ms);
}

export function cancelScheduledFlush(): void {
  clearTimeout(timer);
  timer = undefined;
}

/** Sends one batch. What could not be sent stays, and is tried again later. */
export async function flush(): Promise<void> {
  await restored;
  const [first] = events;
  if (isSending || !first) return;
  isSending = true;
  try {
    if (lost) reportLoss(first);
    const batch = events
      .filter((event) => event.region === first.region && event.actor_id === first.actor_id)
      .slice(0, BATCH);
    const skipped = await withTimeout(send(batch), 16_000);
    lost += skipped;
    const sent = new Set(batch);
    events = events.filter((event) => !sent.has(event));
    failedSends = 0;
    await save();
    if (events.length) flushIn(NEXT_BATCH_MS);
  } catch {
    flushIn(AFTER_FAILURES_MS[failedSends] ?? AFTER_FAILURES_MS.at(-1)!);
    failedSends += 1;
  } finally {
    isSending = false;
  }
}

/** Adds an event about the lost events, to be sent with `first`. */
function reportLoss(first: RemoteEvent): void {
  events.unshift({
    ...first,
    id: randomUuid(),
    client_ts: new Date().toISOString(),
    event_type: 'error',
    event_name: 'client_telemetry_capture_overflow',
    payload: { message: `${lost} events lost or persistence operations failed` },
  });
  lost = 0;
}

/** Returns how many events the backend did not accept. */
async function send(batch: RemoteEvent[]): Promise<number> {
  const { region, actor_id } = batch[0]!;
  const config = getBundledRegionConfig(region)!;
  const token = await accessTokenOf(actor_id, config).catch(() => undefined);
  const limit = abortAfter(15_000);
  try {
    const response = await fetch(`${config.url}/functions/v1/log-events`, {
      method: 'POST',
      headers: {
        apikey: config.anonKey,
        Authorization: `Bearer ${token ?? config.anonKey}`,
        'Content-Type': 'application/json',
      },
      body: JSON.stringify({
        events: batch.map(({ region: _region, actor_id: _actor, ...event }) => ({
          ...event,
          app_version: buildSettings.appVersion(),
          platform: buildSettings.reportedPlatform,
        })),
      }),
      signal: limit.signal,
    });
    const reply = await response.json();
    if (!response.ok || reply.success !== true) throw new Error('The events were not taken');
    return Number(reply.skipped) || 0;
  } finally {
    limit.clear();
  }
}

/** The token of the events' user, if they are still signed in, and in the same region. */
async function accessTokenOf(userId: string | null, { region }: RegionConfig): Promise<string | undefined> {
  const client = findBackendClient();
  if (!client || getClientRegion() !== region || getCachedUserId() !== userId) return;
  const { data } = await withTimeout(client.auth.getSession(), 5000);
  const isTheirs = data.session?.user.id === userId && findBackendClient() === client;
  return isTheirs ? data.session?.access_token : undefined;
}

/** Sends all events that it can, for example before the app goes to the background. */
export async function flushRemoteEvents(): Promise<void> {
  await restored;
  cancelScheduledFlush();
  let before = Infinity;
  while (events.length && events.length < before && !isSending) {
    before = events.length;
    await flush();
  }
}

/**
 * Drops the signed-in user's unsent events. Call this before the account is deleted: events that arrive later are
 * stored without a user, so they aren't deleted with the account.
 */
export async function forgetOwnEvents(): Promise<void> {
  await restored;
  events = events.filter(({ actor_id }) => actor_id !== getCachedUserId());
  await save();
}

import { createClient, type Session } from '@supabase/supabase-js';
import type { Database } from '@/core/database';
import { isRecord } from '@/core/json';
import { messageOf, withTimeout } from '@/core/net';
import { storage } from '@/platform/storage';
import { RegionRecord } from './regionRecord';
import { instrumentedFetch } from './requests';
import {
  bundledConfig,
  findBackendClient,
  getClientRegion,
  getRegionalUrl,
  getRegionConfig,
  NotStoredError,
  type RegionConfig,
  type BackendClient,
  replaceBackendClient,
  sessionKeyOf,
  setFirstBackendClient,
  setRegionConfigInForce,
} from './state';

const REGION_KEY = '@tavrel_region_config';

const sharedOptions = {
  // With the client's own retries, each read without a network would take 7 s. `requests.ts` retries instead.
  db: { retry: false },
  global: { fetch: fetchForSession },
};

/** Changes two kinds of answers that the client would misunderstand. */
async function fetchForSession(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const response = await instrumentedFetch(input, init);
  const url = input instanceof Request ? input.url : String(input);
  const asksForUser = init?.method === 'GET' && url.endsWith('/auth/v1/user');
  const asksForSession = asksForUser || url.includes('/auth/v1/token?grant_type=refresh_token');
  // The client can drop the session after any refusal except a server error. So a temporary refusal becomes a 503.
  if (asksForSession && !response.ok && (await isPassing(response)))
    return new Response(null, { status: 503 });
  if (!response.ok || !/\/auth\/v1\/(token|signup|verify)\b/.test(url)) return response;
  // The client compares `expires_at` with the phone's clock. If the clock is wrong, the client refreshes before each
  // request, or too late. Without `expires_at`, it uses the session's duration.
  const { expires_at: _, ...answer } = await response.json();
  return new Response(JSON.stringify(answer), response);
}

/**
 * Whether a refusal is temporary: there were too many requests, two tabs asked at once, or the answer has no error
 * code. Such an answer comes from a proxy, not from the sign-in service.
 */
async function isPassing(response: Response): Promise<boolean> {
  const body: unknown = await response
    .clone()
    .json()
    .catch(() => null);
  const code = isRecord(body) && (body.error_code ?? body.code);
  return typeof code !== 'string' || ['over_request_rate_limit', 'conflict'].includes(code);
}

/**
 * Gives a backend client access to the stored session. `forgetSession` calls `take` to end this access, as the old
 * client could otherwise change the next user's session.
 */
function sessionSlot() {
  let isTaken = false;
  /**
   * New session values that a full phone couldn't store. `instead` is the old value, which is still stored. The new
   * ones must not get lost: the backend accepts each refresh token only once.
   */
  const unstored = new Map<string, { text: string; instead?: string | null }>();
  const readIfPossible = (key: string) => storage.get(key).catch(() => undefined);
  return {
    take: () => void (isTaken = true),
    async getItem(key: string) {
      if (isTaken) return null;
      const newest = unstored.get(key);
      if (!newest) return storage.get(key);
      const stored = await readIfPossible(key);
      const hasChanged = stored !== undefined && newest.instead !== undefined && stored !== newest.instead;
      // If the stored value has changed since, it is newer than the value that couldn't be stored.
      return hasChanged ? stored : newest.text;
    },
    async setItem(key: string, text: string) {
      if (isTaken) return;
      try {
        await storage.set(key, text);
        unstored.delete(key);
      } catch {
        unstored.set(key, { text, instead: await readIfPossible(key) });
        console.warn('The session could not be stored');
      }
    },
    async removeItem(key: string) {
      if (isTaken) return;
      unstored.delete(key);
      await storage.remove(key);
    },
  };
}

let liveSlot: ReturnType<typeof sessionSlot> | undefined;

function buildLiveClient({ url, anonKey }: RegionConfig): BackendClient {
  liveSlot = sessionSlot();
  return createClient<Database>(url, anonKey, {
    ...sharedOptions,
    auth: {
      storage: liveSlot,
      storageKey: sessionKeyOf(url),
      detectSessionInUrl: false,
    },
  });
}

/** A client that stores no session. After a sign-in, pass its session to `adoptRegionalSession`. */
export function buildRegionalClient(
  { url, anonKey }: RegionConfig,
  { pkce }: { pkce?: boolean } = {},
): BackendClient {
  return createClient<Database>(url, anonKey, {
    ...sharedOptions,
    auth: {
      // In a browser, the live client would report a sign-in too if this client stored its session.
      persistSession: false,
      autoRefreshToken: false,
      detectSessionInUrl: false,
      flowType: pkce === true ? 'pkce' : 'implicit',
    },
  });
}

/** After a failed refresh, the client waits a minute before the next. Call this when the signal may be back. */
export function forgetFailedRefresh(): void {
  const auth = findBackendClient()?.auth;
  if (auth) Object.assign(auth, { lastRefreshFailure: null });
}

let starting: Promise<void> | undefined;

/** Makes the live client, once; after a failure the next call tries again. */
export function initRegionalClient(): Promise<void> {
  starting ??= start().finally(() => (starting = undefined));
  return starting;
}

async function start(): Promise<void> {
  if (findBackendClient()) return;
  const stored = await withTimeout(readStoredRegion(), 5000, 'region storage timed out');
  if (findBackendClient()) return; // a sign-in was quicker
  const config = stored ?? getRegionConfig() ?? bundledConfig('AU');
  setRegionConfigInForce(config);
  setFirstBackendClient(buildLiveClient(config), config.region);
}

async function readStoredRegion(): Promise<RegionConfig | undefined> {
  const text = await storage.get(REGION_KEY);
  if (text === null) return;
  try {
    return RegionRecord.parse(JSON.parse(text));
  } catch {
    await storage.remove(REGION_KEY).catch(() => {});
  }
}

const keep = (key: string, value: object): Promise<void> =>
  storage.set(key, JSON.stringify(value)).catch((failure) => {
    throw new NotStoredError(messageOf(failure));
  });

export async function setRegionConfig(config: RegionConfig): Promise<void> {
  await keep(REGION_KEY, config);
  setRegionConfigInForce(config);
}

/** Replaces the live client by one for the present region. The old one may finish its requests. */
export function reinitClient(): void {
  const config = getRegionConfig();
  if (!config) return;
  const old = findBackendClient();
  const next = buildLiveClient(config);
  // Stop only after `initialize`, which would start the refreshing again.
  const stopped = old?.auth.initialize().then(() => old.auth.stopAutoRefresh());
  stopped?.catch(() => {});
  replaceBackendClient(next, config.region);
}

/**
 * Ends the session on this phone, even without a network. Replaces the client, as the old one may try to sign out for
 * half a minute, and could end the next user's session.
 */
export async function forgetSession(): Promise<void> {
  const old = findBackendClient();
  await storage.remove(sessionKeyOf(getRegionalUrl()));
  liveSlot?.take();
  reinitClient();
  await old?.auth.dispose();
  // Tells the app's other tabs of the sign-out.
  await findBackendClient()?.auth.signOut({ scope: 'local' });
}

/** Returns whether anything changed. */
export async function switchClientToRegion(config: RegionConfig): Promise<boolean> {
  const current = getRegionConfig();
  const isLive =
    getClientRegion() === config.region && current?.url === config.url && current.anonKey === config.anonKey;
  if (isLive) return false;
  await setRegionConfig(config);
  reinitClient();
  return true;
}

/** Signs the app in with a session that a client of `buildRegionalClient` got. */
export async function adoptRegionalSession(config: RegionConfig, session: Session): Promise<void> {
  const sameRegionClient = getClientRegion() === config.region ? findBackendClient() : undefined;
  try {
    // Otherwise the old client could still refresh the session that is replaced here.
    await sameRegionClient?.auth.stopAutoRefresh();
    await keep(sessionKeyOf(config.url), session);
    if (!(await switchClientToRegion(config))) reinitClient();
  } catch (error) {
    if (sameRegionClient === findBackendClient()) sameRegionClient?.auth.startAutoRefresh().catch(() => {});
    throw error;
  }
}

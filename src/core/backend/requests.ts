import { getCachedUserId } from '@/core/identity';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { StatusTracker } from '@/core/logging/status';
import { abortAfter, messageOf, pause } from '@/core/net';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { noteRequest } from './freshness';
import { bundledConfig, getClientRevision, getRegionConfig, REGIONS } from './state';

// Every request of the clients in `client.ts` goes through this file.

const RETRY_WITHIN_MS = 8000;
const RETRY_PAUSE_MS = 500;

const LIMITS: [part: string, ms: number][] = [
  ['/auth/v1/', 30_000],
  ['/storage/v1/', 60_000],
  ['/functions/v1/help-assistant', 75_000],
  ['/functions/v1/reconcile-statement', 160_000],
  ['/functions/v1/confirm-statement-payment', 30_000],
  ['/functions/v1/send-invoice-email', 50_000],
];
const LONG_BANK_FEED_MS = 95_000;
const USUAL_LIMIT_MS = 15_000;

/** These functions receive the diagnostics, so calls to them aren't logged. */
const QUIET = new Set(['log-events', 'slack-notify', 'process-failure-alerts']);

/** Functions that are called even if the session can't be read. */
const OPEN_TO_ALL = ['log-events', 'slack-notify', 'crew-login'].map((name) => `/functions/v1/${name}`);

let foregroundAt = 0;
let backgroundAt = 0;
onAppStateChange((state) => {
  if (state === 'active') foregroundAt = Date.now();
  if (state === 'background') backgroundAt = Date.now();
});

const abortedHere = new WeakSet<object>();

let recoveryKick: (() => void) | undefined;

/** Sets the function that starts the session's recovery. Undefined removes it. */
export function setSessionRecoveryKick(kick?: () => void): void {
  recoveryKick = kick;
}

export function kickSessionRecovery(): void {
  try {
    recoveryKick?.();
  } catch {
    // The request's own failure is thrown by the caller.
  }
}

/** The short name of a request: its table, function or service. */
export function parseTarget(url: string): string {
  let path: string;
  try {
    path = new URL(url).pathname;
  } catch {
    return 'unknown';
  }
  const after = (part: string) => path.split(part)[1];
  if (path.includes('/rest/v1/')) return after('/rest/v1/') || 'rest';
  if (path.includes('/functions/v1/')) return after('/functions/v1/') || 'fn';
  if (path.includes('/auth/v1/')) return `auth/${after('/auth/v1/')}`;
  if (path.includes('/storage/v1/')) return 'storage';
  return path.split('/').at(-1) || 'unknown';
}

function regionOf(url: string) {
  return REGIONS.find((region) => {
    try {
      return new URL(bundledConfig(region).url).host === new URL(url).host;
    } catch {
      return false; // this build may lack the region
    }
  });
}

/** Fetching from the banks takes long. */
function isLongBankFeedRequest(url: string, body: unknown): boolean {
  try {
    if (new URL(url).pathname !== '/functions/v1/bank-feed-link') return false;
    return ['complete', 'sync'].includes(JSON.parse(body as string).action);
  } catch {
    return false;
  }
}

function limitFor(url: string, body: unknown): number {
  const known = LIMITS.find(([part]) => url.includes(part));
  if (known) return known[1];
  return isLongBankFeedRequest(url, body) ? LONG_BANK_FEED_MS : USUAL_LIMIT_MS;
}

const urlOf = (input: RequestInfo | URL) => (input instanceof Request ? input.url : String(input));

/**
 * If the answer breaks off, reading it throws an error with an English text. The original error's text may be in the
 * phone's language, which `isOfflineFailure` doesn't recognise.
 */
function namingBreaks(response: Response): Response {
  const read = response.text.bind(response);
  response.text = () =>
    read().catch((failure: unknown) => {
      throw new TypeError(`Failed to fetch the whole answer: ${messageOf(failure)}`);
    });
  return response;
}

/** Sends a request with its endpoint's time limit, which only counts until the answer begins. */
async function timeoutFetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const limit = abortAfter(limitFor(urlOf(input), init?.body));
  try {
    return namingBreaks(await fetch(input, { ...init, signal: limit.signal }));
  } catch (failure) {
    if (limit.signal.aborted) abortedHere.add(failure as object);
    throw failure;
  } finally {
    limit.clear();
  }
}

/**
 * Whether a signed-in user's request has only the anonymous key, because the session couldn't be read. The database
 * would return no rows, and the business would look empty. The storage would refuse a photo.
 */
function isAnonBearerForSignedInUser(url: string, init?: RequestInit): boolean {
  if (!['/rest/v1/', '/functions/v1/', '/storage/v1/'].some((path) => url.includes(path))) return false;
  if (OPEN_TO_ALL.some((path) => url.includes(path))) return false;
  const anonKey = getRegionConfig()?.anonKey;
  if (!getCachedUserId() || !anonKey) return false;
  try {
    const bearer = new Headers(init?.headers).get('Authorization');
    // Anonymous keys of the newer kind aren't sent to functions as a bearer.
    return bearer === null || bearer === `Bearer ${anonKey}`;
  } catch {
    return false;
  }
}

interface Start {
  at: number;
  appState: string;
}

function shouldRetryRead(
  url: string,
  method: string,
  failure: unknown,
  start: Start,
  now = Date.now(),
): boolean {
  if ((method !== 'GET' && method !== 'HEAD') || !url.includes('/rest/v1/')) return false;
  if (StatusTracker.getStatus('network') === 'offline') return false;
  // The system cuts the connections of an app in the background. Such a failure says nothing about the network now.
  const wasAway = start.appState === 'background' || backgroundAt >= start.at;
  if (foregroundAt > start.at && wasAway) return true;
  return now - start.at <= RETRY_WITHIN_MS && !abortedHere.has(failure as object);
}

/** `fetch` for the backend's clients. */
export async function instrumentedFetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const url = urlOf(input);
  const method = init?.method ?? 'GET';
  const target = parseTarget(url);
  const name = `${method} ${target}`;
  const start = { at: Date.now(), appState: getAppState() };
  const userId = getCachedUserId();
  const revision = getClientRevision();
  const about = { region: regionOf(url), request_actor_id: userId };
  const note = (message: string, data: Record<string, unknown>) => {
    if (!QUIET.has(target)) breadcrumb('network', message, { ...data, ...about });
  };

  const noteEnd = QUIET.has(target) ? () => {} : noteRequest(method, target, url);

  if (isAnonBearerForSignedInUser(url, init)) {
    noteEnd(false);
    note(`${name} FAIL`, { error: 'anon_bearer_blocked', ms: 0 });
    kickSessionRecovery();
    throw new Error('not authenticated: no session token, request not sent');
  }

  const retried: { retried?: true } = {};
  async function send(): Promise<Response> {
    try {
      return await timeoutFetch(input, init);
    } catch (failure) {
      if (!shouldRetryRead(url, method, failure, start)) throw failure;
      await pause(RETRY_PAUSE_MS);
      const isSameCaller = getClientRevision() === revision && getCachedUserId() === userId;
      if (getAppState() === 'background' || !isSameCaller) throw failure;
      retried.retried = true;
      return timeoutFetch(input, init);
    }
  }

  try {
    const response = await send();
    noteEnd(response.ok);
    note(name, { status: response.status, ms: Date.now() - start.at, ...retried });
    if (!QUIET.has(target)) {
      businessFailureIn(response).then(
        (failure) => failure && note(`${name} FAIL`, { status: response.status, ...failure }),
        () => {},
      );
    }
    return response;
  } catch (failure) {
    noteEnd(false);
    const error = failure instanceof Error ? failure.message : 'network_failure';
    note(`${name} FAIL`, { error, ms: Date.now() - start.at, ...retried });
    throw failure;
  }
}

/** The failure in an answer with status 200: a function may report it only in the body. */
async function businessFailureIn(response: Response) {
  if (!response.ok || !response.headers.get('Content-Type')?.includes('application/json')) return;
  const body = await response.clone().json();
  if (typeof body !== 'object' || body === null || Array.isArray(body)) return;
  const { success, ok, error, failed, code } = body;
  if (success !== false && ok !== false && !error && !(typeof failed === 'number' && failed > 0)) return;
  return { code, error: typeof error === 'string' ? error : 'business_result_failure' };
}

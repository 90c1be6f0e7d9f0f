import { isAuthError as isFromSignInService } from '@supabase/supabase-js';
import { forgetFailedRefresh } from './backend/client';
import { getClient, getClientRevision } from './backend/state';
import { getCachedBusinessId, getCachedUserId } from './identity';
import { StatusTracker } from './logging/status';
import { causeOf, isOfflineFailure, withTimeout } from './net';
import { createListeners } from './store';

// Whether the session can still be used. If that can't be checked, the user goes on with the data on the phone.

export type SessionState = 'valid' | 'invalid' | 'unknown';

const CHECK_MS = 8000;
const LEAST_LIFE_SECONDS = 60;

interface Failure {
  message?: string;
  code?: string;
  status?: number;
  statusCode?: number | string;
  context?: { status?: number } | null;
}

function asFailure(raised: unknown): Failure {
  const failure = causeOf(raised);
  return typeof failure === 'string' ? { message: failure } : (failure ?? {});
}

/** Whether a refreshed session may help. */
export function isAuthError(failure: unknown): boolean {
  const { message, code, status, statusCode, context } = asFailure(failure);
  return (
    /jwt expired|invalid.*token|not authenticated|PGRST30\d/i.test(`${message} ${code}`) ||
    [status, statusCode].some((value) => [401, 403].includes(Number(value))) ||
    context?.status === 401
  );
}

/** Whether the failure proves that the session is dead. Only the sign-in service can tell. */
export const isDefinitiveAuthFailure = (failure: unknown): boolean =>
  isFromSignInService(failure) && [400, 401, 403].includes(Number(failure.status));

/** The failure of a client that was replaced meanwhile says nothing about the present session. */
const isDead = (failure: unknown, revision: number) =>
  revision === getClientRevision() && isDefinitiveAuthFailure(failure);

export async function refreshSessionState(): Promise<SessionState> {
  const revision = getClientRevision();
  try {
    const { data, error } = await withTimeout(getClient().auth.refreshSession(), CHECK_MS);
    if (error) throw error;
    return data.session ? 'valid' : 'unknown';
  } catch (failure) {
    return isDead(failure, revision) ? 'invalid' : 'unknown';
  }
}

export async function checkSessionState(): Promise<SessionState> {
  const revision = getClientRevision();
  // If the last refresh of the session failed, let the client try again at once. Skip this while offline: each try
  // would then hold up all requests until it fails.
  if (StatusTracker.getStatus('network') !== 'offline') forgetFailedRefresh();
  try {
    const { data, error } = await withTimeout(getClient().auth.getSession(), CHECK_MS);
    if (data.session) {
      const secondsLeft = (data.session.expires_at ?? 0) - Math.floor(Date.now() / 1000);
      return secondsLeft > LEAST_LIFE_SECONDS ? 'valid' : await refreshSessionState();
    }
    if (isDead(error, revision)) return 'invalid';
  } catch {
    // An unreadable session counts as none.
  }
  return getCachedUserId() ? 'unknown' : 'invalid';
}

/** Whether the user can go on, at least with the data on the phone. */
export const isUsable = (state: SessionState): boolean =>
  state === 'valid' || (state === 'unknown' && getCachedUserId() !== null);

export const ensureValidSession = async (): Promise<boolean> => isUsable(await checkSessionState());

export const getUserSafe = () => withTimeout(getClient().auth.getUser(), CHECK_MS);

/** Asks the backend who is signed in. Throws when nobody is, or when it can't be reached. */
export async function fetchSignedInUser() {
  const { data, error } = await getUserSafe();
  if (error) throw error;
  return data.user;
}

/** The business's id, or null if the backend says that nobody is signed in any more. Throws without a network. */
export async function fetchBusinessId(): Promise<string | null> {
  const { data, error } = await getUserSafe();
  if (isOfflineFailure(error)) throw error;
  return data.user && (getCachedBusinessId() ?? data.user.id);
}

let authFailureHandler: (() => void) | undefined;

/** Reports that the session is dead. There is one handler. */
export const authEvents = {
  onAuthFailure(handler: () => void): void {
    authFailureHandler = handler;
  },
  removeHandler(): void {
    authFailureHandler = undefined;
  },
  _emit: () => authFailureHandler?.(),
};

/** "routine": data that is still fresh may stay. "return": the app, the network or the session is back. */
export type Wake = 'routine' | 'return';

const resumeListeners = new Set<(wake: Wake) => void>();
let lastResume = 0;

/** Tells screens when to load their data again. */
export const resumeEvents = {
  subscribe: (listener: (wake: Wake) => void) => void resumeListeners.add(listener),
  unsubscribe: (listener: (wake: Wake) => void) => void resumeListeners.delete(listener),
  getLastEmitTime: () => lastResume,
  _emit(wake: Wake = 'return'): void {
    lastResume = Date.now();
    for (const listener of resumeListeners) listener(wake);
  },
};

/** Runs the operation. If it fails for lack of a valid session, refreshes the session and runs it once more. */
export async function withAuthRetry<T>(operation: () => Promise<T>): Promise<T> {
  try {
    return await operation();
  } catch (failure) {
    if (!isAuthError(failure)) throw failure;
    console.log('🔐 Auth error detected — attempting silent refresh...');
    const state = await refreshSessionState();
    if (state === 'valid') return operation();
    if (state === 'unknown') {
      console.log('🔐 Refresh inconclusive (transient) — not signing out');
    } else {
      console.log('🔐 Session is definitively invalid — emitting auth failure');
      authEvents._emit();
    }
    throw failure;
  }
}

type SessionHealth = 'ok' | 'recovering';

let health: SessionHealth = 'ok';
const healthListeners = createListeners<[health: SessionHealth]>();

/** "recovering" while the session can't be confirmed. */
export const sessionHealth = {
  get: () => health,
  subscribe: healthListeners.subscribe,
};

function setHealth(next: SessionHealth): void {
  if (next === health) return;
  health = next;
  healthListeners.notify(next);
}

const FIRST_CHECK_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;

interface Recovery {
  timer?: ReturnType<typeof setTimeout>;
}

let recovery: Recovery | undefined;

/** Checks the session until it is known to be valid or dead. While that runs, another call does nothing. */
export function startSessionRecovery(onRecovered: () => void): void {
  if (recovery) return;
  const run: Recovery = {};
  recovery = run;
  setHealth('recovering');
  let attempts = 0;

  async function check(): Promise<void> {
    attempts += 1;
    const state = await checkSessionState();
    if (recovery !== run) return;
    if (state === 'unknown') {
      plan(Math.min(LONGEST_PAUSE_MS, FIRST_CHECK_MS * 2 ** Math.min(attempts - 1, 4)));
      return;
    }
    stopSessionRecovery();
    if (state === 'valid') {
      console.log('🔐 Session recovered after', attempts, 'attempt(s)');
      onRecovered();
    } else {
      console.log('🔐 Session definitively dead during recovery — signing out');
      authEvents._emit();
    }
  }
  const plan = (ms: number) => (run.timer = setTimeout(() => void check(), ms));
  plan(FIRST_CHECK_MS);
}

export function stopSessionRecovery(): void {
  clearTimeout(recovery?.timer);
  recovery = undefined;
  setHealth('ok');
}

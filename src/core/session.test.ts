import 'fake-indexeddb/auto';
import { FunctionsFetchError, type Session } from '@supabase/supabase-js';
import { beforeEach, expect, test, vi } from 'vitest';
import { startSession } from '../../local/auth/sessions.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people, type PersonName } from '../../tests/support/people.ts';
import { adoptRegionalSession } from './backend/client';
import { getBundledRegionConfig, getClient, getRegionalUrl, sessionKeyOf } from './backend/state';
import { storage } from '@/platform/storage';
import { setCachedUserId } from './identity';
import { StatusTracker } from './logging/status';
import { dataOf, replyOf } from './net';
import {
  authEvents,
  checkSessionState,
  isAuthError,
  isDefinitiveAuthFailure,
  sessionHealth,
  startSessionRecovery,
  stopSessionRecovery,
  withAuthRetry,
} from './session';

// Sending events reads the session too.
vi.mock('./logging/remoteEvents', () => ({ pushRemote: () => {} }));

const backend = freshBackend();
const signOut = vi.fn();
authEvents.onAuthFailure(signOut);

async function signIn(who: PersonName) {
  const session = await startSession(backend.regions.AU, people[who].id);
  await adoptRegionalSession(getBundledRegionConfig('AU')!, session);
  setCachedUserId(people[who].id);
}

beforeEach(async () => {
  backend.faults.reset();
  await signIn('owner');
  signOut.mockClear();
  vi.spyOn(console, 'log').mockReturnValue();
  return () => {
    vi.restoreAllMocks();
    vi.useRealTimers();
    stopSessionRecovery();
  };
});

test.each([
  ['JWT Expired', true],
  ['Invalid Refresh Token', true],
  ['not authenticated: no session token, request not sent', true],
  [{ code: 'PGRST301', message: 'No suitable key or wrong key type' }, true],
  [{ message: 'denied', status: 403 }, true],
  [{ message: 'denied', statusCode: '401' }, true],
  [{ context: { status: 401 } }, true],
  [new FunctionsFetchError(new Error('not authenticated: no session token, request not sent')), true],
  [{ context: { status: 403 } }, false],
  [{ message: 'permission denied', code: '42501' }, false],
  [null, false],
])('a fresh session may help against %j: %s', (failure, expected) => {
  expect(isAuthError(failure)).toBe(expected);
});

test.each([
  [61, 0],
  [60, 1],
])('a session with %i s left is refreshed %i times', async (seconds, refreshes) => {
  const { data } = await getClient().auth.getSession();
  vi.spyOn(getClient().auth, 'getSession').mockResolvedValue({
    data: { session: { ...data.session, expires_at: Math.floor(Date.now() / 1000) + seconds } as Session },
    error: null,
  });
  expect(await checkSessionState()).toBe('valid');
  expect(backend.faults.requests({ path: '/auth/v1/token' })).toHaveLength(refreshes);
});

test('without a session, only who was never signed in is told so', async () => {
  await getClient().auth.signOut({ scope: 'local' });
  expect(await checkSessionState()).toBe('unknown');
  setCachedUserId(null);
  expect(await checkSessionState()).toBe('invalid');
});

const readName = () =>
  withAuthRetry(() =>
    dataOf(getClient().from('profiles').select('business_name').eq('id', people.owner.id).single()),
  );
const refuseReads = (times = 1) =>
  backend.faults.next(
    { path: '/rest/v1/profiles' },
    { status: 401, body: { code: 'PGRST303', message: 'JWT expired' } },
    { times },
  );

test('two calls with an expired session share one refresh, though its answer is lost once', async () => {
  refuseReads(2);
  backend.faults.next({ path: '/auth/v1/token' }, 'lost-answer');
  const own = { business_name: 'Field & Daughters' };
  expect(await Promise.all([readName(), readName()])).toEqual([own, own]);
  expect(backend.faults.requests({ path: '/auth/v1/token' })).toHaveLength(2);
  expect(signOut).not.toHaveBeenCalled();
});

test('a sign-in service that does not answer signs nobody out', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  refuseReads();
  const stall = backend.faults.next({ path: '/auth/v1/token' }, 'stall');
  const reading = expect(readName()).rejects.toThrow('JWT expired');
  const refreshes = () => backend.faults.requests({ path: '/auth/v1/token' });
  await vi.waitFor(() => expect(refreshes()).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(8000);
  await reading;
  expect(signOut).not.toHaveBeenCalled();

  stall.release(); // or the client would ask once more, in the next test
  await vi.waitFor(() => expect(refreshes()[0]!.status).toBe(200));
});

test.each<[string, { status: number; body: unknown }]>([
  ['too many requests', { status: 429, body: { code: 'over_request_rate_limit', message: 'Rate limited' } }],
  ['the page of a firewall', { status: 403, body: '<html>Attention required!</html>' }],
  ['a key that was replaced', { status: 401, body: { message: 'Invalid API key' } }],
])('%s after a night signs nobody out', async (_case, answer) => {
  const key = sessionKeyOf(getRegionalUrl());
  const session = JSON.parse((await storage.get(key))!);
  await storage.set(key, JSON.stringify({ ...session, expires_at: 1 }));
  backend.faults.next({ path: '/auth/v1/token' }, answer);
  expect(await checkSessionState()).toBe('valid');
});

test('a session that could not be refreshed without a signal is, as soon as somebody looks with one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const key = sessionKeyOf(getRegionalUrl());
  const session = JSON.parse((await storage.get(key))!);
  await storage.set(key, JSON.stringify({ ...session, expires_at: 1 }));
  const cut = backend.faults.next({ path: '/auth/v1/token' }, 'cut', { times: Infinity });
  const given = vi.fn();
  void getClient().auth.getSession().then(given);
  while (!given.mock.calls.length) await vi.advanceTimersByTimeAsync(1000);

  StatusTracker.setStatus('network', 'offline');
  const tries = backend.faults.requests({ path: '/auth/v1/token' }).length;
  expect(await checkSessionState()).toBe('unknown');
  expect(backend.faults.requests({ path: '/auth/v1/token' })).toHaveLength(tries);

  StatusTracker.setStatus('network', 'online');
  cut.release();
  expect(await checkSessionState()).toBe('valid');
});

test('only the sign-in service can tell that a session is dead', async () => {
  const answer = (body: object) => backend.faults.next({ path: '/auth/v1/user' }, { status: 403, body });
  const { auth } = getClient();
  answer({ message: 'Invalid API key' });
  expect(isDefinitiveAuthFailure((await auth.getUser()).error)).toBe(false);
  answer({ error_code: 'user_not_found', msg: 'User from sub claim in JWT does not exist' });
  expect(isDefinitiveAuthFailure((await auth.getUser()).error)).toBe(true);
});

test('who is refused with a good session stays signed in', async () => {
  const firewall = { status: 403, body: '<html>Attention required!</html>' };
  backend.faults.next({ path: /^\/functions/ }, firewall, { times: Infinity });
  const call = () => replyOf(getClient().functions.invoke('sync-stripe-customer'));
  await expect(withAuthRetry(call)).rejects.toMatchObject({ status: 403 });
  expect(signOut).not.toHaveBeenCalled();
});

test('a session that was ended elsewhere is told once', async () => {
  await backend.regions.AU.db.query('delete from auth.sessions');
  refuseReads();
  await expect(readName()).rejects.toThrow('JWT expired');
  expect(signOut).toHaveBeenCalledOnce();
});

test("the end of one user's session signs out nobody who signed in meanwhile", async () => {
  await backend.regions.AU.db.query('delete from auth.sessions');
  refuseReads();
  const refusal = backend.faults.next({ path: '/auth/v1/token' }, 'late-answer');
  const reading = expect(readName()).rejects.toThrow('JWT expired');
  await vi.waitFor(() => expect(backend.faults.requests({ path: '/auth/v1/token' })).toHaveLength(1));

  await signIn('office');
  refusal.release();
  await reading;
  expect(signOut).not.toHaveBeenCalled();
  expect(await checkSessionState()).toBe('valid');
});

test('recovery asks at growing intervals until it knows', async () => {
  vi.useFakeTimers();
  const begin = Date.now();
  const checks: number[] = [];
  const none = { data: { session: null }, error: null } as const;
  const reading = vi.spyOn(getClient().auth, 'getSession').mockImplementation(async () => {
    checks.push((Date.now() - begin) / 1000);
    return none;
  });
  const [recovered, ignored] = [vi.fn(), vi.fn()];
  startSessionRecovery(recovered);
  startSessionRecovery(ignored);
  await vi.advanceTimersByTimeAsync(259_000);
  expect(checks).toEqual([5, 10, 20, 40, 80, 140, 200]);
  expect(sessionHealth.get()).toBe('recovering');

  reading.mockResolvedValue({
    data: { session: { expires_at: Date.now() / 1000 + 3600 } as Session },
    error: null,
  });
  await vi.advanceTimersByTimeAsync(1000);
  expect([sessionHealth.get(), recovered.mock.calls.length, ignored.mock.calls.length]).toEqual(['ok', 1, 0]);
});

test('a recovery that was stopped ends, also in the middle of a check', async () => {
  vi.useFakeTimers();
  let answer = (_session: object) => {};
  const reading = vi.spyOn(getClient().auth, 'getSession');
  reading.mockReturnValue(new Promise((resolve) => (answer = resolve as typeof answer)));
  const recovered = vi.fn();
  startSessionRecovery(recovered);
  await vi.advanceTimersByTimeAsync(5000);
  stopSessionRecovery();
  answer({ data: { session: { expires_at: Infinity } }, error: null });
  await vi.advanceTimersByTimeAsync(600_000);
  expect([reading.mock.calls.length, recovered.mock.calls.length]).toEqual([1, 0]);
  expect(sessionHealth.get()).toBe('ok');
});

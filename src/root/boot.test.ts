import 'fake-indexeddb/auto';
import { AuthApiError } from '@supabase/supabase-js';
import { beforeEach, expect, test, vi } from 'vitest';
import { adoptRegionalSession, reinitClient } from '@/core/backend/client';
import { getBundledRegionConfig, getClient, sessionKeyOf } from '@/core/backend/state';
import {
  clearAllAuthCaches,
  getCachedBusinessId,
  getCachedCountry,
  getCachedRole,
  setCachedCountry,
  setCachedRole,
  setCachedUserId,
} from '@/core/identity';
import { markOnboarded, wasOnboarded } from '@/app/firstRun/firstRun';
import { storage } from '@/platform/storage';
import { startSession } from '../../local/auth/sessions.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people, type PersonName } from '../../tests/support/people.ts';
import { bootAuthGate, startBoot } from './boot';
import { loadMembership } from './membership';
import { initialRoute, resolveStartRoute } from './startRoute';
import { createRoot } from './root';

const backend = freshBackend();
const SESSION_KEY = sessionKeyOf(getBundledRegionConfig('AU')!.url);
const { owner, crew, stranger } = people;

/** Stores a session for the app to find at its start. */
async function holdSession(who: PersonName, user_metadata = {}): Promise<void> {
  const session = await startSession(backend.regions.AU, people[who].id);
  Object.assign(session.user, { user_metadata });
  await adoptRegionalSession(getBundledRegionConfig('AU')!, session);
}

const routeOf = (root: ReturnType<typeof createRoot>) =>
  root.get().authGate === 'booting' ? 'undecided' : initialRoute(root.get());

beforeEach(async () => {
  backend.faults.reset();
  clearAllAuthCaches();
  await storage.remove(SESSION_KEY);
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  };
});

test.each([
  ['owner', 'Home'],
  ['office', 'Home'],
  ['crew', 'OperatorHome'],
  ['switchedOff', 'Deactivated'],
] as const)('%s starts on %s', async (who, route) => {
  await holdSession(who);
  const root = createRoot();
  await bootAuthGate(root);
  expect(routeOf(root)).toBe(route);
});

test('whose password somebody else has set starts by choosing one', async () => {
  await holdSession('crew', { needs_password_change: true });
  const root = createRoot();
  await bootAuthGate(root);
  expect(routeOf(root)).toBe('ResetPassword');
  root.set({ passwordChangePending: false });
  expect(routeOf(root)).toBe('OperatorHome');
});

test.each([
  ['operator', 'OperatorHome'],
  ['deactivated', 'Deactivated'],
  ['office', 'Home'],
])('while the backend is down, %s still starts on %s', async (role, route) => {
  await holdSession('crew');
  setCachedUserId(crew.id);
  setCachedRole(role);
  backend.faults.next({ path: /^.rest/ }, { status: 503 }, { times: Infinity });
  const root = createRoot();
  await bootAuthGate(root);
  expect(routeOf(root)).toBe(route);
});

test('a crew member is not taken for an owner who has set up a business', async () => {
  await holdSession('crew');
  setCachedUserId(crew.id);
  setCachedRole('operator');
  setCachedCountry('AU'); // of the business that they work for
  await bootAuthGate(createRoot());
  expect(wasOnboarded(crew.id)).toBe(false);
});

const noRow = { status: 406, body: { code: 'PGRST116', message: 'No rows' } };
test.each([
  ['has no profile', noRow, true, 'Onboarding'],
  ['has not finished it', { status: 200, body: { onboarding_complete: false } }, true, 'Onboarding'],
  ['is known to be done with it, in an outage', { status: 503 }, true, 'Home'],
  ['is new to this phone, in an outage', { status: 503 }, false, 'Onboarding'],
] as const)('an owner who %s starts as they should', async (_case, answer, isKnown, route) => {
  const userId = isKnown ? owner.id : stranger.id;
  await holdSession(isKnown ? 'owner' : 'stranger');
  setCachedUserId(userId);
  if (isKnown) markOnboarded(userId);
  backend.faults.next({ path: '/rest/v1/profiles' }, answer);
  const root = createRoot();
  await resolveStartRoute(root, userId);
  expect(root.get().startRoute).toBe(route);
});

test.each([
  ['ImportClients', 'Onboarding'],
  ['DeleteAccount', 'DeleteAccount'],
] as const)('who has no business yet comes from the page %s to %s', (page, route) => {
  const root = createRoot();
  root.set({ authGate: 'allowed', startRoute: 'Onboarding' });
  expect(initialRoute(root.get(), page)).toBe(route);
});

test('what is learned late of a member who left changes nothing for the next one', async () => {
  await holdSession('owner');
  setCachedUserId(owner.id);
  const root = createRoot();
  const reads = { method: 'GET', path: /members|profiles/ };
  const held = backend.faults.next(reads, 'late-answer', { times: Infinity });
  const loads = [loadMembership(root, owner.id), resolveStartRoute(root, owner.id)];
  const isAsked = (table: string) =>
    backend.faults
      .requests(reads)
      .some(({ path, query }) => path.endsWith(table) && query.includes(owner.id));
  await vi.waitFor(() => expect(isAsked('members') && isAsked('profiles')).toBe(true));

  clearAllAuthCaches();
  setCachedUserId(crew.id);
  held.release();
  await Promise.all(loads);
  expect([getCachedRole(), getCachedBusinessId(), getCachedCountry()]).toEqual([null, null, null]);
  expect(root.get()).toEqual(createRoot().get());
});

const refusal = new AuthApiError('Invalid Refresh Token', 400, 'refresh_token_not_found');
test.each([
  ['refused', () => ({ error: refusal }), 'Auth'],
  [
    'not checked for want of a network',
    () => Promise.reject(new TypeError('Failed to fetch')),
    'OperatorHome',
  ],
  [
    'refreshed by the client itself meanwhile',
    async () => {
      await storage.set(SESSION_KEY, JSON.stringify(await startSession(backend.regions.AU, crew.id)));
      return { error: refusal };
    },
    'OperatorHome',
  ],
] as const)('a session that the client could not read and that is %s', async (_case, answer, route) => {
  await holdSession('crew');
  setCachedUserId(crew.id);
  setCachedRole('operator');
  const { auth } = getClient();
  vi.spyOn(auth, 'getSession').mockRejectedValueOnce(new Error('Request timed out'));
  vi.spyOn(auth, 'setSession').mockImplementation(answer as never);
  const root = createRoot();
  await bootAuthGate(root);
  expect(routeOf(root)).toBe(route);
  expect((await storage.get(SESSION_KEY)) === null).toBe(route === 'Auth');
});

test.each([
  ['a known member', 'deactivated', true, ['Deactivated', 'Deactivated']],
  ['a session without a known role', null, true, ['undecided', 'Home']],
  ['no session', 'operator', false, ['Auth', 'Auth']],
] as const)('a boot that hangs is decided from what the phone has: %s', async (_case, role, isIn, routes) => {
  if (isIn) await holdSession('crew');
  else reinitClient();
  setCachedUserId(crew.id);
  setCachedRole(role);
  const read = storage.get;
  vi.spyOn(storage, 'get').mockImplementation((key) =>
    key === 'onboarded_user_ids' ? new Promise(() => {}) : read(key),
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const root = createRoot();
  const stop = startBoot(root);
  for (const route of routes) {
    await vi.advanceTimersByTimeAsync(15_000);
    await vi.waitFor(() => expect(routeOf(root)).toBe(route));
  }
  stop();
});

/** Boots until the session is read, and lets two seconds pass without an answer. */
async function bootOnStalledLine() {
  const stall = backend.faults.next({ path: /^.rest/ }, 'stall', { times: Infinity });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const root = createRoot();
  const boot = bootAuthGate(root);
  while (!root.get().session) await new Promise((resolve) => setImmediate(resolve));
  await vi.advanceTimersByTimeAsync(2000);
  await storage.get(SESSION_KEY); // waits until the storage has answered earlier calls
  vi.useRealTimers();
  return { root, answer: () => (stall.release(), boot) };
}

test('crew who joined the office begin as the phone knows them, and move once the line answers', async () => {
  await holdSession('office');
  setCachedUserId(people.office.id);
  setCachedRole('operator');
  const { root, answer } = await bootOnStalledLine();
  expect(routeOf(root)).toBe('OperatorHome');

  root.set({ homeReachedBy: people.office.id });
  await answer();
  expect(root.get()).toMatchObject({ role: 'office', builtFor: 'Home' });
});

test.each([
  ['an owner who was never seen to finish the set-up', 'stranger', stranger.id, 'admin'],
  ['another member than the phone knows', 'office', crew.id, 'operator'],
] as const)('on a stalled line %s waits for the backend', async (_case, who, cachedId, role) => {
  await holdSession(who);
  setCachedUserId(cachedId);
  setCachedRole(role);
  const { root, answer } = await bootOnStalledLine();
  expect(routeOf(root)).toBe('undecided');
  await answer();
});

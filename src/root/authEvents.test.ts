import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { adoptRegionalSession } from '@/core/backend/client';
import {
  getBundledRegionConfig,
  getClient,
  getRegion,
  type Region,
  sessionKeyOf,
} from '@/core/backend/state';
import {
  clearAllAuthCaches,
  getCachedBusinessId,
  getCachedRole,
  getCachedUserId,
  markUserSignOut,
  setCachedUserId,
} from '@/core/identity';
import { cacheJobs, getCachedJobs, HOME_KEYS, SKIPPED_KEY_START } from '@/core/offline/caches';
import { withOfflineDataLock } from '@/core/offline/queue';
import { canSeeFinances, canSeePay } from '@/core/permissions';
import { loadNewOwner } from '@/onboarding/businessSetup';
import { storage } from '@/platform/storage';
import { startSession } from '../../local/auth/sessions.ts';
import { freshBackend, REGION_RESOLVER } from '../../tests/support/backend.ts';
import { people, type PersonName } from '../../tests/support/people.ts';
import { aJob } from '../../tests/support/records.ts';
import { followAuthEvents, handleAuthEvent } from './authEvents';
import { bootAuthGate } from './boot';
import { connectReplay } from './replaySteps';
import { createRoot, type RootState } from './root';

const backend = freshBackend();
connectReplay();
const { owner, crew } = people;
const QUEUE_KEY = 'tavrel_pending_actions';

async function sessionOf(who: PersonName, region: Region = 'AU') {
  const session = await startSession(backend.regions[region], people[who].id);
  await adoptRegionalSession(getBundledRegionConfig(region)!, session);
  return session;
}

const rootAt = (authGate: RootState['authGate']) => {
  const root = createRoot();
  root.set({ authGate });
  return root;
};

beforeEach(async () => {
  backend.faults.reset();
  clearAllAuthCaches();
  await storage.remove(...(await storage.keys()));
});

const waiting = {
  actionId: 'a1',
  entityType: 'JOB',
  entityId: 'j1',
  op: 'UPDATE',
  payload: { notes: 'Gate code 12' },
  status: 'conflict',
  userId: crew.id,
};

test.each([
  ['stay at a start, which the client tells of as a sign-in', 'SIGNED_IN', 'booting', [], 1],
  ['stay when a tab is opened again', 'SIGNED_IN', 'allowed', [], 1],
  ['go at a sign-in', 'SIGNED_IN', 'signedOut', [], 0],
  ['go at a sign-in of which a new client tells', 'INITIAL_SESSION', 'signedOut', [], 0],
  ['stay at a sign-in while a change has to be sent', 'SIGNED_IN', 'signedOut', [waiting], 1],
] as const)('the jobs on the phone %s', async (_case, event, gate, queue, left) => {
  const session = await sessionOf('owner');
  await storage.set(QUEUE_KEY, JSON.stringify(queue));
  await storage.set('tavrel_data_cache_owner', owner.id);
  await cacheJobs([aJob()]);
  const root = rootAt(gate);
  await handleAuthEvent(root, event, session);
  expect(await getCachedJobs()).toHaveLength(left);
  expect(root.get()).toMatchObject({ authGate: 'allowed', startRoute: 'Home', role: 'admin' });
});

test('a renewed sign-in lets a member in who was switched on again', async () => {
  const session = await sessionOf('switchedOff');
  const root = rootAt('booting');
  await handleAuthEvent(root, 'INITIAL_SESSION', session);
  expect(root.get()).toMatchObject({ role: 'deactivated' });
  const setActive = (isActive: boolean) =>
    backend.regions.AU.db.query('update business_members set is_active = $1 where user_id = $2', [
      isActive,
      people.switchedOff.id,
    ]);
  await setActive(true);
  await handleAuthEvent(root, 'TOKEN_REFRESHED', session);
  await setActive(false);
  expect(root.get()).toMatchObject({ role: 'operator', startRoute: 'OperatorHome' });
});

test.each([
  ['by hand takes all that screens keep of the business along', true, false],
  ['for an ended session leaves it, and is told', false, true],
])('a sign-out %s', async (_case, isByHand, hasExpired) => {
  setCachedUserId(owner.id);
  await cacheJobs([aJob()]);
  const copies = [HOME_KEYS.profile, SKIPPED_KEY_START + owner.id];
  for (const key of copies) await storage.set(key, '{}');
  await storage.set(QUEUE_KEY, JSON.stringify([waiting]));
  if (isByHand) markUserSignOut();
  const root = rootAt('allowed');
  root.set({ role: 'office', hasOperators: true, passwordChangePending: true });
  await handleAuthEvent(root, 'SIGNED_OUT', null);
  expect(await getCachedJobs()).toHaveLength(isByHand ? 0 : 1);
  const left = await storage.keys();
  expect(copies.filter((key) => left.includes(key))).toEqual(isByHand ? [] : copies);
  expect(await storage.get(QUEUE_KEY)).toContain('Gate code 12');
  expect(root.get()).toEqual({ ...rootAt('signedOut').get(), hasExpired });
});

const LOADED = /business_members|profiles|get_team_directory/;
const loaded = () =>
  backend.faults
    .requests({ path: LOADED })
    .filter(({ method }) => method !== 'PATCH')
    .map(({ path }) => path.split('/').at(-1));

test.each([
  ['owner', ['business_members', 'get_team_directory', 'profiles']],
  ['crew', ['business_members', 'profiles']],
] as const)('what a start has to know of the %s is asked for once', async (who, expected) => {
  const session = await sessionOf(who);
  const root = createRoot();
  await Promise.all([bootAuthGate(root), handleAuthEvent(root, 'SIGNED_IN', session)]);
  await handleAuthEvent(root, 'INITIAL_SESSION', session);
  await vi.waitFor(() => expect(new Set(loaded())).toEqual(new Set(expected)));
  expect(loaded()).toHaveLength(expected.length);
});

test('an owner who finishes the set-up right after a start is not led back to it', async () => {
  const session = await sessionOf('owner');
  const root = createRoot();
  for (const [isSetUp, startRoute] of [
    [false, 'Onboarding'],
    [true, 'Home'],
  ] as const) {
    await backend.regions.AU.db.query('update profiles set onboarding_complete = $1 where id = $2', [
      isSetUp,
      owner.id,
    ]);
    await handleAuthEvent(root, 'SIGNED_IN', session);
    expect(root.get().startRoute).toBe(startRoute);
  }
});

test('an owner’s profile does not wait for the team', async () => {
  await sessionOf('owner');
  const held = backend.faults.next({ path: /get_team_directory/ }, 'stall');
  const booted = bootAuthGate(createRoot());
  await vi.waitFor(() => expect(loaded()).toContain('profiles'));
  held.release();
  await booted;
});

test.each([
  ['another member', 'office', 'office', false],
  ['the same member', 'owner', 'admin', true],
] as const)(
  '%s who signs in during a slow start gets their own rights',
  async (_case, who, role, seesPay) => {
    await backend.regions.AU.db.query(
      'update business_members set can_see_pay = false, can_see_finances = true where user_id = $1',
      [people.office.id],
    );
    await sessionOf('owner');
    const held = backend.faults.next({ path: /business_members/ }, 'late-answer');
    const root = createRoot();
    const booted = bootAuthGate(root);
    await vi.waitFor(() => expect(loaded()).toContain('business_members'));

    await handleAuthEvent(root, 'SIGNED_OUT', null);
    await handleAuthEvent(root, 'SIGNED_IN', await sessionOf(who));
    const hasOwnRights = () => {
      expect(root.get()).toMatchObject({ authGate: 'allowed', startRoute: 'Home', role, hasOperators: true });
      expect([getCachedRole(), getCachedBusinessId()]).toEqual([role, owner.id]);
      expect([canSeePay(), canSeeFinances()]).toEqual([seesPay, true]);
    };
    hasOwnRights();
    held.release();
    await booted;
    hasOwnRights();
  },
);

test('a start whose session can still be refreshed is left to the boot', async () => {
  const session = await sessionOf('crew');
  const root = createRoot();
  await handleAuthEvent(root, 'INITIAL_SESSION', null);
  expect(root.get().authGate).toBe('booting');

  setCachedUserId(owner.id); // the session is somebody else's
  await handleAuthEvent(root, 'INITIAL_SESSION', null);
  expect(root.get().authGate).toBe('signedOut');
  expect(await storage.get(sessionKeyOf(backend.regions.AU.url))).toBeNull();
  expect(session.user.id).toBe(crew.id);
});

test('a member whose membership hangs gets in after five seconds, and then in their role', async () => {
  const session = await sessionOf('crew');
  const held = backend.faults.next({ path: '/rest/v1/business_members' }, 'stall');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const root = rootAt('signedOut');
  const handled = handleAuthEvent(root, 'SIGNED_IN', session);
  await vi.waitFor(() => expect(backend.faults.requests({ path: /business_members/ })).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(5000);
  await handled;
  vi.useRealTimers();
  expect(root.get().authGate).toBe('allowed');
  held.release();
  await vi.waitFor(() => expect(root.get().role).toBe('operator'));
});

test('a new crew member who was taken for an owner on a weak signal makes no business of their own', async () => {
  const { db } = backend.regions.AU;
  await db.query("update auth.users set email = id || '@team.invalid' where id = $1", [crew.id]);
  await sessionOf('crew');
  await getClient().auth.initialize(); // or the client would report the sign-in twice
  const outage = backend.faults.next({ path: /business_members/ }, 'cut', { times: Infinity });
  const root = rootAt('signedOut');
  const stop = followAuthEvents(root);
  const taken = { authGate: 'allowed', role: 'admin', startRoute: 'Onboarding' };
  await vi.waitFor(() => expect(root.get()).toMatchObject(taken));
  outage.release();

  void loadNewOwner().catch(() => {});
  await vi.waitFor(() => expect(root.get()).toMatchObject({ role: 'operator', builtFor: 'OperatorHome' }));
  stop();
});

test('who signs out while the sign-in is still being handled is out in the end', async () => {
  await sessionOf('crew');
  const held = backend.faults.next({ path: '/rest/v1/business_members' }, 'stall');
  const root = rootAt('signedOut');
  const gates: string[] = [];
  root.subscribe(() => gates.push(root.get().authGate));
  const stop = followAuthEvents(root);
  await vi.waitFor(() => expect(backend.faults.requests({ path: /business_members/ })).toHaveLength(1));
  await getClient().auth.signOut({ scope: 'local' });
  held.release();
  await vi.waitFor(() => expect(gates).toContain('allowed'));
  await vi.waitFor(() => expect(gates.at(-1)).toBe('signedOut'));
  stop();
});

test('an account that moves to its region while a busy phone still starts stays signed out', async () => {
  const session = await sessionOf('owner');
  backend.faults.next(REGION_RESOLVER, { status: 200, body: getBundledRegionConfig('UK')! });
  const reading = vi.spyOn(getClient().auth, 'getSession');
  const busy = Promise.withResolvers<void>();
  void withOfflineDataLock(() => busy.promise);
  const root = createRoot();
  const booted = bootAuthGate(root);
  await vi.waitFor(() => expect(reading).toHaveResolved());

  await handleAuthEvent(root, 'INITIAL_SESSION', session);
  await vi.waitFor(() => expect(getRegion()).toBe('UK'));
  busy.resolve();
  await booted;
  expect(root.get()).toMatchObject({ authGate: 'signedOut', session: null });
  expect(getCachedUserId()).toBeNull();
});

test.each([
  ['AU', 'UK', 'UK'],
  ['US', 'AU', 'US'], // an American phone stays where it is
] as const)('an account found on %s that belongs to %s goes on in %s', async (here, home, then) => {
  const session = await sessionOf('owner', here);
  const { url, keys } = backend.regions[home];
  const config = { region: home, url, anonKey: keys.anonKey };
  backend.faults.next(REGION_RESOLVER, { status: 200, body: config });
  const root = rootAt('booting');
  root.set({ hasExpired: true }); // the former session had ended
  await handleAuthEvent(root, 'INITIAL_SESSION', session);
  await vi.waitFor(() => expect(getRegion()).toBe(then));
  const isIn = here === then;
  expect(root.get()).toMatchObject(
    isIn ? { authGate: 'allowed' } : { authGate: 'signedOut', hasExpired: false },
  );
  expect((await storage.get(sessionKeyOf(backend.regions[here].url))) !== null).toBe(isIn);
});

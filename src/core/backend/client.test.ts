import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { startSession } from '../../../local/auth/sessions.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import type { Region } from './state';

const REGION_KEY = '@tavrel_region_config';

const backend = freshBackend();
let storage: typeof import('@/platform/storage').storage;
let app: typeof import('./client') & typeof import('./state');

async function restart() {
  vi.resetModules();
  ({ storage } = await import('@/platform/storage'));
  app = { ...(await import('./client')), ...(await import('./state')) };
}

beforeEach(async () => {
  await restart();
  await storage.remove(...(await storage.keys()));
});

const configOf = (region: Region) => app.getBundledRegionConfig(region)!;
const sessionOf = (who: PersonName, region: Region) => startSession(backend.regions[region], people[who].id);
const signIn = async (who: PersonName, region: Region) =>
  app.adoptRegionalSession(configOf(region), await sessionOf(who, region));
const signedInId = async () => (await app.getClient().auth.getSession()).data.session?.user.id;

test.each([
  ['an unknown region', { region: 'NZ', url: 'https://nz.example', anonKey: 'key' }],
  ['no key', { region: 'UK', url: 'https://uk.example' }],
  ['an address that no client takes', { region: 'UK', url: '', anonKey: 'key' }],
  ['no record at all', 'AU'],
])('a stored region with %s is dropped for Australia', async (_case, record) => {
  await storage.set(REGION_KEY, JSON.stringify(record));
  expect(() => app.getClient()).toThrow('initRegionalClient');
  expect(app.getClientRegion()).toBeUndefined();

  await app.initRegionalClient();
  expect([app.getRegion(), app.getClientRegion(), app.getClientRevision()]).toEqual(['AU', 'AU', 0]);
  expect(await storage.keys()).toEqual([]);
});

test('a store that does not answer is told after 5 s, and asked again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const reading = vi.spyOn(storage, 'get').mockReturnValue(new Promise(() => {}));
  const failure = expect(app.initRegionalClient()).rejects.toThrow('region storage timed out');
  await vi.advanceTimersByTimeAsync(5000);
  await failure;
  vi.useRealTimers();
  reading.mockRestore();

  await app.initRegionalClient();
  expect(app.getClient()).toBeDefined();
});

test('a client that is there already is no slow start to be replaced by', async () => {
  const starting = app.initRegionalClient();
  await app.switchClientToRegion(configOf('US'));
  const client = app.getClient();
  await starting;
  expect([app.getClient(), app.getRegion()]).toEqual([client, 'US']);
});

test('the sessions of two regions lie side by side, and the last region is kept', async () => {
  await app.initRegionalClient();
  const changed = vi.fn();
  app.subscribeToClientChanges(changed);
  await signIn('owner', 'AU');
  await signIn('office', 'UK');
  expect([await signedInId(), app.getClientRegion()]).toEqual([people.office.id, 'UK']);
  expect([changed.mock.calls.length, app.getClientRevision(), app.clientReplacedSinceBoot()]).toEqual([
    2,
    2,
    true,
  ]);

  await restart();
  await app.initRegionalClient();
  expect([await signedInId(), app.getRegionalUrl()]).toEqual([people.office.id, configOf('UK').url]);
  expect(await app.switchClientToRegion(configOf('UK'))).toBe(false);
  expect(await app.switchClientToRegion(configOf('AU'))).toBe(true);
  expect([await signedInId(), app.getClientRevision()]).toEqual([people.owner.id, 1]);
});

test.each([
  ['', 0],
  [', though a full phone could not store that session', 1],
])('who signs in is not replaced by the refresh of who was signed in before%s', async (_case, fails) => {
  const REFRESH = { path: '/auth/v1/token' };
  backend.faults.reset();
  await app.initRegionalClient();
  await signIn('owner', 'AU');
  if (fails) {
    vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('disk full'));
    await app.getClient().auth.refreshSession();
  }
  const refresh = backend.faults.next(REFRESH, 'late-answer');
  const refreshing = app.getClient().auth.refreshSession();
  await vi.waitFor(() => expect(backend.faults.requests(REFRESH)).toHaveLength(1 + fails));

  await signIn('crew', 'AU');
  refresh.release();
  await refreshing;
  expect(await signedInId()).toBe(people.crew.id);
});

test.each([
  ['ahead', -70],
  ['behind', 70],
])('a session lasts an hour also on a phone whose clock is 70 minutes %s', async (_case, minutes) => {
  await app.initRegionalClient();
  const session = await sessionOf('owner', 'AU');
  const body = { ...session, expires_at: session.expires_at! + minutes * 60 };
  backend.faults.next({ path: '/auth/v1/token' }, { status: 200, body });
  const { data } = await app.getClient().auth.refreshSession(session);
  expect(data.session!.expires_at! - Date.now() / 1000).toBeCloseTo(3600, -1);
});

test('a session that could not be stored leaves the app as it is', async () => {
  await app.initRegionalClient();
  await signIn('owner', 'AU');
  const client = app.getClient();
  await client.auth.initialize();
  const refreshes = vi.spyOn(client.auth, 'startAutoRefresh');
  vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('disk full'));
  await expect(signIn('crew', 'AU')).rejects.toThrow('disk full');
  expect([await signedInId(), app.getClient()]).toEqual([people.owner.id, client]);
  expect(refreshes).toHaveBeenCalledOnce();
});

test('a member whose phone is full stays signed in', async () => {
  await app.initRegionalClient();
  await signIn('owner', 'AU');
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('disk full'));
  const sessions = [];
  for (let hour = 0; hour < 2; hour += 1) {
    sessions.push((await app.getClient().auth.refreshSession()).data.session?.refresh_token);
  }
  vi.mocked(storage.set).mockRestore();
  expect(new Set(sessions).size).toBe(2);
  expect((await app.getClient().auth.getSession()).data.session?.refresh_token).toBe(sessions[1]);
});

test('a member stays signed in while the phone’s store neither takes nor gives anything', async () => {
  await app.initRegionalClient();
  await signIn('owner', 'AU');
  vi.spyOn(storage, 'set').mockImplementation(async () => {
    vi.spyOn(storage, 'get').mockRejectedValue(new Error('connection lost'));
    throw new Error('connection lost');
  });
  const { data } = await app.getClient().auth.refreshSession();
  const tokenNow = async () => (await app.getClient().auth.getSession()).data.session?.refresh_token;
  expect(await tokenNow()).toBe(data.session!.refresh_token);
  vi.mocked(storage.get).mockRestore();
  expect(await tokenNow()).toBe(data.session!.refresh_token);
});

test('a session that could not be removed leaves the app as it is', async () => {
  await app.initRegionalClient();
  await signIn('owner', 'AU');
  vi.spyOn(storage, 'remove').mockRejectedValueOnce(new Error('disk full'));
  await expect(app.forgetSession()).rejects.toThrow('disk full');
  expect(await signedInId()).toBe(people.owner.id);
});

test('a client for one sign-in keeps nothing on the device', async () => {
  await app.initRegionalClient();
  const once = app.buildRegionalClient(configOf('US'), { pkce: true });
  const { error } = await once.auth.setSession(await sessionOf('owner', 'US'));
  expect([error, await storage.keys(), await signedInId()]).toEqual([null, [], undefined]);
});

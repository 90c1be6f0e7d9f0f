import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { setClock } from '../../../tests/support/clock';

const OWNER = 'MILEAGE_CAPTURE_OWNER_V1';
const LEGS = 'MILEAGE_RECORDED_LEGS_V1';
const STATE = 'MILEAGE_RECORDER_STATE_V2';
const SWITCH = 'MILEAGE_RECORDER_ON';
const archiveOf = (id: string) => `MILEAGE_CAPTURE_ARCHIVE_V1:${id}`;
const HOUR = 60 * 60 * 1000;

let app: typeof import('./recorderKeys') & typeof import('@/core/identity');

/** The app as it starts, with what the phone has stored. */
async function startApp() {
  vi.resetModules();
  app = { ...(await import('./recorderKeys')), ...(await import('@/core/identity')) };
  app.snapshotLegacyRecorderOwner();
}

async function signIn(user: string, { role = 'admin', country = 'AU' } = {}) {
  app.clearAllAuthCaches();
  app.setCachedUserId(user);
  app.setCachedBusinessId(role === 'admin' ? user : 'ann');
  app.setCachedRole(role);
  app.setCachedCountry(country);
  await app.whenAuthCachePersisted();
}

beforeEach(async () => {
  vi.restoreAllMocks();
  setClock('2025-04-20T12:00[Australia/Brisbane]');
  await storage.remove(...(await storage.keys()));
  await startApp();
});

const stored = async (key: string): Promise<unknown> => JSON.parse((await storage.get(key)) ?? 'null');

test('another owner finds nothing of the first, who gets it back without what is too old by then', async () => {
  await signIn('ann');
  expect(await app.claimRecorderData()).toBe(true);
  const tripOf = (hours: number) => ({ startedAt: Date.now() - hours * HOUR });
  await storage.set(SWITCH, '1');
  await storage.set(LEGS, JSON.stringify([{ date: '2025-04-15' }, { date: '2025-04-16' }, 'no leg']));
  await storage.set(STATE, JSON.stringify({ v: 2, seq: 7, open: tripOf(1) }));
  await storage.set('MILEAGE_OPEN_TRIP_V1', JSON.stringify(tripOf(1)));
  await storage.set('MILEAGE_STOPS_V1', '{');
  await storage.set('MILEAGE_TURNED_ON_V1', 'of the phone');

  await signIn('bea');
  expect(await app.ownsRecorderData()).toBe(false);
  expect(await app.claimRecorderData()).toBe(true);
  expect(await app.ownsRecorderData()).toBe(true);
  expect((await storage.keys()).sort()).toEqual([
    archiveOf('ann:ann'),
    'MILEAGE_CAPTURE_MIGRATED_V1',
    OWNER,
    'MILEAGE_TURNED_ON_V1',
    'tavrel_auth_cache',
  ]);
  await storage.set(SWITCH, '0');

  setClock('2025-04-30T12:00[Australia/Brisbane]');
  await signIn('ann');
  expect(await app.claimRecorderData()).toBe(true);
  expect(await storage.get(SWITCH)).toBe('1');
  expect(await stored(LEGS)).toEqual([{ date: '2025-04-16' }]);
  expect(await stored(STATE)).toEqual({ v: 2, seq: 7, open: null });
  expect(await storage.get('MILEAGE_OPEN_TRIP_V1')).toBeNull();
  expect(await storage.get('MILEAGE_STOPS_V1')).toBe('{');
  expect(await storage.get(archiveOf('ann:ann'))).toBeNull();
  expect(await stored(archiveOf('bea:bea'))).toMatchObject({ values: [[SWITCH, '0']] });
});

test.each([
  ['14 days old', 14 * 24 * HOUR, '1'],
  ['older', 14 * 24 * HOUR + 1, null],
])('what was put away comes back when it is %s: %s ms', async (_case, age, value) => {
  const archive = {
    archivedAt: Date.now() - age,
    values: [
      [SWITCH, '1'],
      ['not the recorder’s', '1'],
    ],
  };
  await storage.set(archiveOf('ann:ann'), JSON.stringify(archive));
  await storage.set(archiveOf('bea:bea'), 'no archive'); // a broken archive must not stop the claim
  await signIn('ann');
  expect(await app.claimRecorderData()).toBe(true);
  expect(await storage.get(SWITCH)).toBe(value);
  expect(await storage.get('not the recorder’s')).toBeNull();
  expect((await storage.keys()).filter((key) => key.startsWith(archiveOf('')))).toEqual([]);
});

test.each([
  ['an office member', { role: 'office' }],
  ['crew', { role: 'operator' }],
  ['an owner elsewhere', { country: 'GB' }],
])('%s leaves the data alone', async (_who, member) => {
  await signIn('ann');
  await app.claimRecorderData();
  await storage.set(SWITCH, '1');
  await signIn('oli', member);
  expect(app.currentRecorderOwner()).toBeNull();
  expect(await app.ownsRecorderData()).toBe(false);
  expect(await app.claimRecorderData()).toBe(false);
  expect(await storage.get(SWITCH)).toBe('1');
  expect(await stored(OWNER)).toEqual({ user: 'ann', business: 'ann' });
});

test('data of an older build belongs to whoever was signed in at the start', async () => {
  await signIn('ann');
  await storage.set(SWITCH, '1');
  await startApp();
  expect(await app.ownsRecorderData()).toBe(true); // as in the background, before the sign-in is loaded
  expect(await stored(OWNER)).toEqual({ user: 'ann', business: 'ann' });
  expect(await storage.get(SWITCH)).toBe('1');
});

test('who signs in after the start does not get the data of an older build', async () => {
  await storage.set(SWITCH, '1');
  await signIn('bea');
  expect(await app.ownsRecorderData()).toBe(false);
  expect(await app.claimRecorderData()).toBe(true);
  expect(await storage.get(SWITCH)).toBeNull();
  expect(await stored(archiveOf(`unowned:${Date.now()}`))).toMatchObject({ values: [[SWITCH, '1']] });
});

test('an app that is killed while the owner changes loses nothing', async () => {
  await signIn('ann');
  await app.claimRecorderData();
  await storage.set(SWITCH, '1');
  await storage.set(LEGS, '[{"date":"2025-04-19"}]');
  await signIn('bea');
  const { storage: itsStorage } = await import('@/platform/storage');
  const remove = itsStorage.remove;
  vi.spyOn(itsStorage, 'remove').mockImplementation(async (...keys) => {
    if (!keys.includes(SWITCH)) return remove(...keys);
    await remove(SWITCH);
    throw new Error('killed');
  });
  expect(await app.claimRecorderData()).toBe(false);

  vi.restoreAllMocks();
  expect(await app.claimRecorderData()).toBe(true);
  await signIn('ann');
  expect(await app.claimRecorderData()).toBe(true);
  expect(await storage.get(SWITCH)).toBe('1');
  expect(await stored(LEGS)).toEqual([{ date: '2025-04-19' }]);
});

test('the recorder was seen working once it took a crossing or has drives', async () => {
  expect(await app.recorderSeenWorking()).toBe(false);
  await storage.set(LEGS, '[{}]');
  expect(await app.recorderSeenWorking()).toBe(true);
  await storage.set(app.RECORDER_SEEN_WORKING_KEY, '0');
  expect(await app.recorderSeenWorking()).toBe(false);
  await app.markRecorderSeenWorking(5);
  await app.markRecorderSeenWorking(6);
  expect(await storage.get(app.RECORDER_SEEN_WORKING_KEY)).toBe('5');
  expect(await app.recorderSeenWorking()).toBe(true);
});

import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';

const KEY = 'tavrel_auth_cache';

let identity: typeof import('./identity');

async function restart() {
  vi.resetModules();
  identity = await import('./identity');
}

async function hydrateFrom(record: string) {
  await identity.whenAuthCachePersisted();
  await storage.set(KEY, record);
  await identity.hydrateAuthCache();
}

beforeEach(async () => {
  await storage.remove(KEY);
  await restart();
});

test('the next start knows who was signed in', async () => {
  identity.setCachedUserId('olive');
  identity.setCachedRole('admin');
  identity.setCachedHasOperators(true);
  identity.setCachedSmsCopyMode('yes');
  await identity.whenAuthCachePersisted();
  expect(await storage.get(KEY)).toBe(
    '{"userId":"olive","businessId":null,"role":"admin","displayName":null,"hasOperators":true,' +
      '"hasFieldCrewVerified":true,"canAutopay":false,"canSeePay":null,"canSeeFinances":null,' +
      '"operatorMode":null,"tzid":null,"country":null,"smsCopyMode":true}',
  );

  await restart();
  const crewChanged = vi.fn();
  identity.onHasOperatorsChanged(crewChanged);
  await identity.hydrateAuthCache();
  expect(identity.getCachedUserId()).toBe('olive');
  expect(identity.isOwnerOrOffice()).toBe(true);
  expect(identity.getCachedSmsCopyMode()).toBe(true);
  expect(crewChanged).toHaveBeenCalledExactlyOnceWith(true);
});

test('the record fills gaps; only its two flags win over what is known', async () => {
  identity.setCachedUserId('omar');
  identity.setCachedRole('office');
  identity.setCachedCanAutopay(true);
  identity.setCachedMemberPermissions({ canSeePay: true, canSeeFinances: null });
  await hydrateFrom(
    `{"businessId":"olive","role":"operator","country":61,"tzid":"Australia/Perth","hasOperators":true,
      "canAutopay":false,"canSeePay":false,"canSeeFinances":false}`,
  );
  expect(identity.getCachedBusinessId()).toBe('olive');
  expect(identity.getCachedRole()).toBe('office');
  expect(identity.getCachedCountry()).toBeNull();
  expect(identity.getCachedTzid()).toBe('Australia/Perth');
  expect(identity.getCachedHasOperators()).toBe(false); // was never looked up
  expect(identity.canChargeCards()).toBe(false);
  expect(identity.getCachedMemberPermissions()).toEqual({ canSeePay: true, canSeeFinances: false });
});

test.each([
  ['of another user', '{"userId":"sam","role":"office"}'],
  ['that is damaged', '{"role":"off'],
  ['that is none', '[]'],
])('a record %s gives nothing', async (_case, record) => {
  identity.setCachedUserId('omar');
  await hydrateFrom(record);
  expect([identity.getCachedUserId(), identity.getCachedRole()]).toEqual(['omar', null]);
});

test('who signs out does not come back, though the record is just being read', async () => {
  const gone = vi.fn();
  identity.onAuthCachesCleared(() => {
    throw new Error('A cache that is out of order');
  });
  identity.onAuthCachesCleared(gone);

  await storage.set(KEY, '{"userId":"omar","role":"office"}');
  const hydrating = identity.hydrateAuthCache();
  identity.clearAllAuthCaches();
  await hydrating;
  await identity.hydrateAuthCache();
  expect([identity.getCachedUserId(), identity.getCachedRole()]).toEqual([null, null]);
  expect(await storage.get(KEY)).toBeNull();
  expect(gone).toHaveBeenCalledOnce();
});

test.each([
  ['admin', 'olive', 'omar', true],
  ['office', 'olive', 'omar', true],
  ['operator', 'omar', 'omar', false],
  ['deactivated', 'omar', 'omar', false],
  [null, null, 'omar', true],
  [null, 'omar', 'omar', true],
  [null, 'olive', 'omar', false],
])('as %o of the business %o, %s is an admin: %s', (role, businessId, userId, expected) => {
  identity.setCachedRole(role);
  identity.setCachedBusinessId(businessId);
  identity.setCachedUserId(userId);
  expect(identity.isOwnerOrOffice()).toBe(expected);
});

test.each([
  ['admin', false, { online_payments_disabled: false }, true],
  ['admin', true, { online_payments_disabled: true }, false],
  ['office', false, null, false],
  ['office', true, 'no row', true],
])('%s with autopay %s and the profile %o may charge cards: %s', (role, canAutopay, profile, expected) => {
  identity.setCachedRole(role);
  identity.setCachedCanAutopay(canAutopay);
  identity.noteOnlinePaymentsFrom(profile);
  expect(identity.canChargeCards()).toBe(expected);
});

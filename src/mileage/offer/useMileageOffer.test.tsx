/*
 * Runs the offer hook on an in-memory phone whose storage, clock and lookups are plain functions.
 * A test replaces one of those functions, opens the hook or rechecks, and compares what is visible
 * with what was saved. The identity is cached before each test, since eligibility is worked out
 * from it while the hook renders.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedRole, setCachedUserId } from '@/core/identity';
import { useMileageOffer } from './useMileageOffer';

const now = Date.parse('2026-03-01T08:00:00Z');

beforeEach(() => {
  setCachedUserId('dee');
  setCachedBusinessId('dee');
  setCachedRole('admin');
});

/** A phone on which nothing is stored, of a business without a log */
function aPhone() {
  const saved = new Map<string, string>();
  // The hook lists this object among the keys of its load. Tests therefore replace its members and
  // keep the object, so that a new clock or lookup doesn't cause a reload by itself.
  const deps = {
    getItem: vi.fn(async () => saved.get('dee') ?? null),
    save: async (userId: string, value: string) => void saved.set(userId, value),
    hasMileageRecord: vi.fn(async () => false),
    onHere: async () => false,
    now: () => now,
  };
  const open = (country = 'AU') => renderHook(() => useMileageOffer('dee', country, deps)).result;
  // Null while nothing was saved, as the text "null" parses to null.
  return { deps, open, stored: () => JSON.parse(saved.get('dee') ?? 'null') };
}

/**
 * Lets the pending promises finish. Tests that expect no offer need it, as they have no visible
 * change to wait for.
 */
const settled = () => act(async () => {});

test('an owner is offered the log until they answer', async () => {
  const phone = aPhone();
  const offer = phone.open();
  await waitFor(() => expect(offer.current.visible).toBe(true));
  act(() => offer.current.dismiss());
  expect(offer.current.visible).toBe(false);
  expect(phone.stored()).toEqual({ state: 'on', dismissals: 1, until: '2026-03-31T08:00:00.000Z' });

  // Exactly the stored `until`, the first moment at which the offer shows again.
  phone.deps.now = () => Date.parse('2026-03-31T08:00:00Z');
  const later = phone.open();
  await waitFor(() => expect(later.current.visible).toBe(true));
  act(() => later.current.done('on'));
  expect(later.current.visible).toBe(false);
  // The outcome "on" goes to the event log only. What is stored is "off", whatever the outcome,
  // with the count of dismissals kept.
  expect(phone.stored()).toEqual({ state: 'off', dismissals: 1 });
});

test('while the backend can’t say whether there is a log, nothing is offered, and the next visit asks again', async () => {
  const phone = aPhone();
  // Only the first lookup fails. The recheck then gets the default answer, false.
  phone.deps.hasMileageRecord.mockRejectedValueOnce(new Error('offline'));
  const offer = phone.open();
  await settled();
  expect(offer.current.visible).toBe(false);
  expect(phone.stored()).toBeNull();
  await act(() => offer.current.recheck());
  expect(offer.current.visible).toBe(true);
});

test('a business that has a log is never asked', async () => {
  const phone = aPhone();
  phone.deps.hasMileageRecord.mockResolvedValue(true);
  const offer = phone.open();
  await waitFor(() => expect(phone.stored()).toEqual({ state: 'off', dismissals: 0 }));
  expect(offer.current.visible).toBe(false);
});

test('nor is one whose phone records already, whatever it has stored', async () => {
  const phone = aPhone();
  await phone.deps.save('dee', 'on');
  phone.deps.onHere = async () => true;
  const offer = phone.open();
  await settled();
  expect(offer.current.visible).toBe(false);
});

test('the offer goes once the log is switched on elsewhere', async () => {
  const phone = aPhone();
  const offer = phone.open();
  await waitFor(() => expect(offer.current.visible).toBe(true));
  phone.deps.onHere = async () => true;
  // An offer is loaded already, but `recheck` still reloads because it is visible.
  await act(() => offer.current.recheck());
  expect(offer.current.visible).toBe(false);
});

test.each([
  ['a business in another country', 'admin', 'GB'],
  ['a member of the office', 'office', 'AU'],
])('%s is not asked', async (_who, role, country) => {
  setCachedRole(role);
  const phone = aPhone();
  const offer = phone.open(country);
  await settled();
  expect(offer.current.visible).toBe(false);
  // For a user who isn't eligible the hook's loader returns null before it touches storage.
  expect(phone.deps.getItem).not.toHaveBeenCalled();
});

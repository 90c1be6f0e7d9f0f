/*
 * Checks both halves of the store: the choices kept on the phone per member, and the percentage
 * kept in the backend per business. The phone half must survive damaged text, simultaneous changes
 * and failed writes. The backend half must tell "no row", "no percentage" and "no answer" apart.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { people } from '../../tests/support/people';
import {
  readServerPct,
  readSetAsideLocal,
  setAsideStorageKey,
  writeServerPct,
  writeSetAsideLocal,
} from './setAsideStore';

const backend = freshBackend();
const businessId = people.owner.id;
const userId = people.owner.id;
/**
 * The defaults. Expected values are laid over them, so a case names just the fields that differ.
 */
const NOTHING_CHOSEN = { pct: null, pctDirty: false, remindersOn: false, includeCrewEstimate: true };

beforeEach(async () => {
  backend.faults.reset();
  await storage.remove(setAsideStorageKey(businessId, userId));
});

// Broken JSON and `null` fail as a whole and give all defaults. In a proper record each field
// falls back by itself, so one bad field doesn't cost the others.
test.each([
  ['no JSON', '{', NOTHING_CHOSEN],
  ['no record', 'null', NOTHING_CHOSEN],
  [
    'fields of other types',
    '{"pct":"30","pctDirty":1,"remindersOn":"true","includeCrewEstimate":0}',
    NOTHING_CHOSEN,
  ],
  ['some fields', '{"pct":30,"includeCrewEstimate":false}', { pct: 30, includeCrewEstimate: false }],
])('a stored text with %s is read as far as possible', async (_case, text, expected) => {
  await storage.set(setAsideStorageKey(businessId, userId), text);
  expect(await readSetAsideLocal(businessId, userId)).toEqual({ ...NOTHING_CHOSEN, ...expected });
});

test('choices made at the same time all stay, each member’s apart', async () => {
  // Each write reads, merges and stores the whole record. Without the lock all three could start
  // from the defaults, and the last would wipe out the others.
  await Promise.all([
    writeSetAsideLocal(businessId, userId, { pct: 30, pctDirty: true }),
    writeSetAsideLocal(businessId, userId, { remindersOn: true }),
    writeSetAsideLocal(businessId, userId, { includeCrewEstimate: false }),
  ]);
  const chosen = { pct: 30, pctDirty: true, remindersOn: true, includeCrewEstimate: false };
  expect(await readSetAsideLocal(businessId, userId)).toEqual(chosen);
  expect(await readSetAsideLocal(businessId, people.office.id)).toEqual(NOTHING_CHOSEN);

  // The phone still holds 30 after this, but the caller gets the 5 to go on with.
  vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('full'));
  expect(await writeSetAsideLocal(businessId, userId, { pct: 5 })).toEqual({ ...chosen, pct: 5 });
});

test('the owner chooses for the business, its office sees it', async () => {
  await signInApp(backend, 'owner');
  expect(await readServerPct(businessId)).toEqual({ kind: 'none' });
  expect(await writeServerPct(businessId, 30)).toBe(true);
  expect(await writeServerPct(businessId, null)).toBe(true);
  // Removing the percentage keeps the row, so the answer differs from `none`.
  expect(await readServerPct(businessId)).toEqual({ kind: 'row', pct: null });
  expect(await writeServerPct(businessId, 25)).toBe(true);

  await signInApp(backend, 'office');
  // A refused write returns false instead of throwing, and 25 stays.
  expect(await writeServerPct(businessId, 60)).toBe(false);
  expect(await readServerPct(businessId)).toEqual({ kind: 'row', pct: 25 });

  backend.faults.next({ path: '/rest/v1/tax_set_aside_settings' }, { status: 500, body: {} });
  expect(await readServerPct(businessId)).toEqual({ kind: 'unavailable' });
});

/*
 * Follows the owner's wish to be told when texting opens, from the phone to the database and back.
 * It checks who may write and read the row, when the phone's own mark spares a request, and which
 * failed inserts still count as noted. Steps of the first test build on each other, so their order
 * matters.
 */
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { whoCan } from '../../../tests/support/rights.ts';
import { setCachedBusinessId, setCachedCountry, setCachedRole } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { storage } from '@/platform/storage';
import { hasSmsInterest, recordSmsInterest } from './smsInterest';

const backend = freshBackend();
const phone = freshPhone(backend);
const INSERT = { method: 'POST', path: /sms_interest/ };
/**
 * Removes the phone's mark but not the row, which leaves the phone like a second one of the same
 * owner.
 */
const forget = () => storage.remove(`sms_interest_v1:${people.owner.id}`);

test('the owner alone asks, and each of their phones knows of it', async () => {
  const { db } = backend.regions.AU;
  const add = `insert into sms_interest (user_id) values ('${people.owner.id}')`;
  // Tests the database's own rule, apart from the app's check of the role. The attempt leaves no
  // row behind: the only one found later has the country GB.
  expect(await whoCan(db, add)).toBe('owner');

  const logged = vi.spyOn(logger, 'logEvent');
  await phone.signIn('office');
  setCachedRole('office');
  expect(await recordSmsInterest()).toBe(false);
  await phone.signIn('owner');
  // The role under which `isOwner` accepts the user.
  setCachedRole('admin');
  setCachedCountry('GB');
  expect(await hasSmsInterest()).toBe(false);
  expect(await recordSmsInterest()).toBe(true);
  expect(logged).toHaveBeenCalledWith('sms_interest', { country: 'GB' });
  expect((await db.query('select user_id, country from sms_interest')).rows).toEqual([
    { user_id: people.owner.id, country: 'GB' },
  ]);
  expect(await whoCan(db, 'select from sms_interest')).toBe('owner');

  await forget();
  // With the mark gone, this answer comes from the row, and sets the mark again.
  expect(await hasSmsInterest()).toBe(true);
  // Empties the list of requests, so the check below shows that the mark alone answered both
  // calls.
  backend.faults.reset();
  expect([await hasSmsInterest(), await recordSmsInterest()]).toEqual([true, true]);
  expect(backend.faults.requests({ path: /sms_interest/ })).toEqual([]);
});

test.each([
  [{ status: 409, body: { code: '23505', message: 'duplicate key' } }, true],
  [{ status: 404, body: { code: 'PGRST205', message: 'no such table' } }, true],
  [{ status: 400, body: { code: '23514', message: 'refused' } }, false],
  [{ status: 500, body: {} }, false],
])('a wish that is answered with %j is noted: %s', async (answer, isNoted) => {
  backend.faults.next(INSERT, answer);
  expect(await recordSmsInterest()).toBe(isNoted);
  // A failure that a retry may cure must leave no mark, or the phone would take the wish as
  // recorded.
  expect(await storage.get(`sms_interest_v1:${people.owner.id}`)).toBe(isNoted ? '1' : null);
});

test('without a business there is nobody to ask for', async () => {
  setCachedBusinessId(null);
  expect([await hasSmsInterest(), await recordSmsInterest()]).toEqual([false, false]);
});

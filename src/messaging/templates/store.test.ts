/*
 * Runs the message store against a test backend and a test phone, to show which wording a text
 * gets when the network is slow, fails or answers late. Each test composes the same `day_before`
 * text, so the result alone tells where the wording came from: server, phone copy or standard. The
 * clock is moved by hand to pass the store's time limits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedBusinessId, setCachedRole } from '@/core/identity';
import { pause } from '@/core/net';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { composeMessage, refreshMessageTemplates, setMessageTemplatesCache } from './store';

const backend = freshBackend();
const phone = freshPhone(backend);

const KEY = 'tavrel.messageTemplates.v1';
/**
 * `compose` passes no values, hence "there" instead of a name.
 */
const STANDARD = 'Hi there, coming tomorrow.';
const READ = { path: '/rest/v1/businesses' };
const business = people.owner.id;

const compose = () => composeMessage('day_before', {});
const readCount = () => backend.faults.requests(READ).length;
/**
 * Changes the database behind the store's back, so the store can learn of it only by a new read.
 */
const reword = (day_before: string) =>
  backend.regions.AU.db.query('update profiles set message_templates = $1 where id = $2', [
    { day_before },
    business,
  ]);
const copyOf = (businessId: string) => JSON.stringify({ businessId, templates: { day_before: 'Kept' } });
/**
 * Moves only the date. Timers stay real, so `pause`, polling and the store's wait for a slow
 * server still work.
 */
const letPass = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);

beforeEach(async () => {
  await phone.signIn('crew');
  // Without a role the store knows no business, and every text would be the standard one.
  setCachedRole('operator');
  await reword('First');
});
afterEach(() => {
  vi.useRealTimers();
  clearAllAuthCaches();
});

test('the crew sends the owner’s wording, which is renewed in the background after five minutes', async () => {
  // Two texts at once share one read, so the count below is 1.
  expect(await Promise.all([compose(), compose()])).toEqual(['First', 'First']);
  await reword('Second');
  letPass(290);
  expect([await compose(), readCount()]).toEqual(['First', 1]);
  // 310 seconds have passed, more than the 300 a wording stays fresh. The old one is still sent at
  // once, and its use starts the second read.
  letPass(20);
  expect(await compose()).toBe('First');
  await expect.poll(compose).toBe('Second');
  expect(readCount()).toBe(2);
});

test('a new phone on a slow network sends the standard text, and the wording once that has come', async () => {
  const slow = backend.faults.next(READ, 'stall');
  // Comes back after the store's three-second wait, while the read is still stalled.
  expect(await compose()).toBe(STANDARD);
  slow.release();
  await expect.poll(compose).toBe('First');
});

test('while reads fail the phone’s copy serves, and the server is left alone for a minute', async () => {
  await storage.set(KEY, copyOf(business));
  backend.faults.next(READ, { status: 500 });
  expect(await compose()).toBe('Kept');
  // Joins the failing read that `compose` began, so that the minute of rest has started before the
  // clock moves. 50 seconds are within it, 70 are past it.
  await refreshMessageTemplates();
  letPass(50);
  expect(await compose()).toBe('Kept');
  await pause(200); // time for a read that should not be made
  expect(readCount()).toBe(1);
  letPass(20);
  await expect.poll(compose).toBe('First');
});

test('a read that was on its way doesn’t undo what the owner has just saved', async () => {
  const reading = refreshMessageTemplates();
  // Saving makes the store ignore reads that began earlier; otherwise "First" would replace
  // "Saved".
  setMessageTemplatesCache(business, { day_before: 'Saved' });
  await reading;
  expect(await compose()).toBe('Saved');
  // Writes to the phone are queued and not awaited by the store, hence the polling.
  await expect.poll(() => storage.get(KEY)).toContain('Saved');
});

test('one business never gets another’s wording, and a sign-out leaves none behind', async () => {
  await storage.set(KEY, copyOf(people.stranger.id));
  expect(await compose()).toBe('First');
  const reading = refreshMessageTemplates();
  // Signing out in the middle of a read: its late result must neither fill the memory nor return
  // to the phone.
  clearAllAuthCaches();
  await reading;
  expect(await compose()).toBe(STANDARD);
  await expect.poll(() => storage.get(KEY)).toBeNull();

  await phone.signIn('stranger');
  setCachedBusinessId(people.stranger.id);
  setCachedRole('admin');
  // The stranger has no wording, so "First" here would be the owner's.
  expect(await compose()).toBe(STANDARD);
});

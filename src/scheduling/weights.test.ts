import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { fetchAndCacheWeights, getCachedWeights } from './weights';

const backend = freshBackend();
const KEY = 'orvane_weights_v1';
const usual = getCachedWeights();
const tuned = { ...usual, p: 4.3 };
const kept = async () => JSON.parse((await storage.get(KEY)) ?? 'null');

beforeAll(() => signInApp(backend, 'crew'));

/** Replaces the server's next answer. */
const answer = (body: unknown) =>
  backend.faults.next({ path: '/functions/v1/orvane-weights' }, { status: 200, body });

beforeEach(async () => {
  backend.faults.reset();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await storage.set(KEY, JSON.stringify(tuned));
});

test('the phone goes by the last set that it got until the server has another', async () => {
  backend.faults.next({ path: '/functions/v1/orvane-weights' }, 'cut');
  await fetchAndCacheWeights();
  expect(getCachedWeights()).toEqual(tuned);
  expect(console.warn).toHaveBeenCalledWith('[orvaneWeights] Server fetch failed:', expect.any(String));

  await fetchAndCacheWeights();
  expect(getCachedWeights()).not.toEqual(tuned);
  expect(await kept()).toEqual(getCachedWeights());
});

test.each([
  ['without a number', { w: { ...usual, go: undefined } }, tuned],
  ['with a number as text', { w: { ...usual, t: '1.4' } }, tuned],
  ['without a set', null, tuned],
  ['sent as text', JSON.stringify({ w: usual }), usual],
])('an answer %s', async (_case, body, expected) => {
  answer(body);
  await fetchAndCacheWeights();
  expect(getCachedWeights()).toEqual(expected);
  expect(await kept()).toEqual(expected);
});

test('a copy that was damaged on the phone is replaced', async () => {
  await storage.set(KEY, '{"t":');
  await fetchAndCacheWeights();
  expect(await kept()).toEqual(getCachedWeights());
});

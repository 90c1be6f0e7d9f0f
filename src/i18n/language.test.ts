import 'fake-indexeddb/auto';
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { clearAllAuthCaches, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import {
  hydrateLanguage,
  languageFromDevice,
  setLanguage,
  startLanguageSync,
  stopLanguageSync,
  subscribeLanguage,
} from './language';
import { getLanguage, t } from './messages';

const backend = freshBackend();
const profiles = { path: '/rest/v1/profiles', method: 'PATCH' };
const KEY = 'tavrel.language';

const writes = () => backend.faults.requests(profiles);

async function profileLanguage() {
  const { rows } = await backend.regions.AU.db.query('select language from profiles where id = $1', [
    people.owner.id,
  ]);
  return rows[0].language;
}

/** Advances the fake clock, and leaves the requests some real time. */
async function pass(ms: number) {
  for (let passed = 0; passed < ms; passed += 100) {
    await vi.advanceTimersByTimeAsync(100);
    await sleep(1);
  }
}

beforeEach(async () => {
  stopLanguageSync();
  clearAllAuthCaches();
  backend.faults.reset();
  await setLanguage('en');
  await signInApp(backend, 'owner');
  return () => void vi.useRealTimers();
});

test.each([
  ['es', 'es'],
  ['ES-mx', 'es'],
  ['en-AU', 'en'],
  ['fr', 'en'],
  [null, 'en'],
])('a phone in %s starts in %s', (code, expected) => {
  expect(languageFromDevice(code)).toBe(expected);
});

test('the chosen language comes back at the next start; anything else gives the phone its own', async () => {
  await setLanguage('es');
  expect(await storage.get(KEY)).toBe('es');
  expect(t('common.retry')).toBe('Reintentar');

  await storage.set(KEY, 'de');
  expect(await hydrateLanguage()).toBe('en');
  expect(await storage.get(KEY)).toBe('de');
  await storage.set(KEY, 'es');
  expect(await hydrateLanguage()).toBe('es');
});

test('who listens is told at once, also of the language in force; an unknown one changes nothing', async () => {
  const seen: string[] = [];
  const stop = subscribeLanguage(() => seen.push(getLanguage()));
  void setLanguage('es');
  void setLanguage('es');
  await setLanguage('de' as 'es');
  expect(seen).toEqual(['es', 'es']);
  stop();
  void setLanguage('en');
  expect(seen).toHaveLength(2);
});

test('the profile follows the language of whoever is signed in', async () => {
  startLanguageSync();
  startLanguageSync();
  await setLanguage('es');
  expect(writes()).toEqual([]); // nobody is known yet

  setCachedUserId(people.owner.id);
  await setLanguage('es');
  await vi.waitFor(async () => expect(await profileLanguage()).toBe('es'));
  await setLanguage('es');
  await setLanguage('en');
  await vi.waitFor(async () => expect(await profileLanguage()).toBe('en'));
  expect(writes()).toHaveLength(2);
});

test('the profile ends on the latest choice, however long each write takes', async () => {
  const held = backend.faults.next(profiles, 'stall');
  setCachedUserId(people.owner.id);
  await setLanguage('es');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  startLanguageSync();
  await pass(9000); // the app stops waiting for the write, which can still arrive
  void setLanguage('en');
  await pass(3000);
  held.release();
  await vi.waitFor(() => expect(writes().map(({ status }) => status)).toEqual([204, 204]));
  expect(await profileLanguage()).toBe('en');
});

test('a choice whose answer is lost does not keep the next one from the profile', async () => {
  setCachedUserId(people.owner.id);
  startLanguageSync();
  await vi.waitFor(async () => expect(await profileLanguage()).toBe('en'));
  backend.faults.next(profiles, 'lost-answer');
  await setLanguage('es');
  await vi.waitFor(async () => expect(await profileLanguage()).toBe('es'));
  await setLanguage('en');
  await vi.waitFor(async () => expect(await profileLanguage()).toBe('en'));
});

import 'fake-indexeddb/auto';
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findAndPress } from '../../../tests/support/taps.ts';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { updates } from '@/platform/updates';
import { LegacyVersionBanner } from './LegacyVersionBanner';

const HOUR = 60 * 60_000;

beforeEach(() => void (updates.installed.runtimeVersion = '2.2.0'));
afterEach(cleanup);

async function isShown(): Promise<boolean> {
  cleanup();
  render(<LegacyVersionBanner />);
  await act(() => storage.keys());
  return !!screen.queryByText(/Legacy version/);
}

test.each([
  ['for the first time', null, true],
  ['23 hours after it was hidden', 23 * HOUR, false],
  ['a day after', 24 * HOUR, true],
  ['after the clock was put back', -HOUR, true],
])('an old build says that it is one, %s', async (_case, passedMs, expected) => {
  await storage.remove('legacy_banner_snoozed_at');
  if (passedMs !== null) await storage.set('legacy_banner_snoozed_at', String(Date.now() - passedMs));
  expect(await isShown()).toBe(expected);
});

test('a newer build says nothing', async () => {
  await storage.remove('legacy_banner_snoozed_at');
  updates.installed.runtimeVersion = '2.2.1';
  expect(await isShown()).toBe(false);
});

test('it leads to the newest package, past all caches, and can be hidden for a day', async () => {
  vi.stubEnv('EXPO_PUBLIC_AU_URL', 'https://au.example');
  vi.stubEnv('EXPO_PUBLIC_AU_ANON_KEY', 'key');
  const open = vi.spyOn(links, 'open').mockResolvedValue();
  await storage.remove('legacy_banner_snoozed_at');
  expect(await isShown()).toBe(true);
  await findAndPress('Download the new app');
  expect(open.mock.calls[0]![0]).toMatch(
    /^https:\/\/au\.example\/storage\/v1\/object\/public\/App_Download\/Tavrel\.apk\?t=\d{13}$/,
  );
  await findAndPress('Hide for a day');
  expect(screen.queryByText(/Legacy version/)).toBeNull();
  expect(await isShown()).toBe(false);
});

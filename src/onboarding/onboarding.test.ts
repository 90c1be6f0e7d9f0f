import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { setClock } from '../../tests/support/clock.ts';
import { dismissSetupItem, isSetupItemDismissed, subscribeSetupDismissals } from './checklist';

test('a reminder that was put off comes back after a week', async () => {
  const told = vi.fn();
  const stop = subscribeSetupDismissals(told);
  setClock('2025-03-03T08:00[UTC]');
  await dismissSetupItem('connect_stripe', 'olive');
  stop();
  expect(told).toHaveBeenCalledOnce();
  expect(await isSetupItemDismissed('connect_stripe', 'nora')).toBe(false);
  for (const [now, isHidden] of [
    ['2025-03-10T07:59[UTC]', true],
    ['2025-03-10T08:00[UTC]', false],
    ['2025-03-03T07:59[UTC]', false], // the clock was set back
  ] as const) {
    setClock(now);
    expect(await isSetupItemDismissed('connect_stripe', 'olive')).toBe(isHidden);
  }
});

let firstRun: typeof import('./firstRun');
async function restart() {
  vi.resetModules();
  firstRun = await import('./firstRun');
  await firstRun.hydrateOnboardedUsers();
}
beforeEach(restart);

test('the phone remembers the last twenty owners who set up their business', async () => {
  for (let i = 1; i <= 21; i++) firstRun.markOnboarded(`owner ${i}`);
  await restart();
  expect(['owner 1', 'owner 2', 'owner 21', ''].map(firstRun.wasOnboarded)).toEqual([
    false,
    true,
    true,
    false,
  ]);

  await storage.set('onboarded_user_ids', '{"not": "a list"}');
  await firstRun.hydrateOnboardedUsers();
  expect(firstRun.wasOnboarded('owner 2')).toBe(true);
});

import { closePage, movePhoneTo } from '../../../tests/support/browserPlace';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exclusively } from '../lock';
import type { Kept } from '../simulatedPhone/kept';

const HOME = 10;
const JOB = 10.01;
const keeper = { accuracy: 'low', everyMs: 60_000, notice: { title: 'Mileage is on', body: '' } } as const;
const recorder = { accuracy: 'high', everyMs: 5000 } as const;

let heard: string[];
let isBusy = false;

/** Opens the page, or opens it again. */
async function openPage() {
  closePage();
  const now = Date.now();
  vi.clearAllTimers();
  vi.setSystemTime(now);
  vi.resetModules();
  const { locationUpdates } = await import('.');
  for (const task of ['keeper', 'recorder']) {
    locationUpdates!.onFixes(task, async (fixes) => {
      if (isBusy) heard.push('two at once');
      isBusy = true;
      await new Promise((resolve) => setTimeout(resolve));
      isBusy = false;
      heard.push(...fixes.map(({ latitude, timestamp }) => `${task} ${latitude} ${timestamp / 1000}`));
    });
  }
  return locationUpdates!;
}

const allow = (location: Kept['location']) =>
  localStorage.setItem('phone.location', JSON.stringify(location));

/** Lets this time pass. Returns what the tasks were told. */
async function after(seconds: number): Promise<string[]> {
  vi.advanceTimersByTime(seconds * 1000);
  await exclusively('phone.events', async () => {});
  return heard.splice(0);
}

beforeEach(() => {
  vi.useFakeTimers({ now: 0, toFake: ['Date', 'setInterval', 'clearInterval'] });
  closePage();
  localStorage.clear();
  allow({ isAsked: true });
  heard = [];
  movePhoneTo(HOME, 20);
});
afterEach(() => void vi.useRealTimers());

test('a browser tells each task at its times where the phone is, also in a page that is opened later', async () => {
  const updates = await openPage();
  await updates.start('keeper', keeper);
  await updates.start('recorder', recorder);
  expect(await after(5)).toEqual([`recorder ${HOME} 5`]);
  movePhoneTo(JOB, 20);
  await updates.start('recorder', { ...recorder, everyMs: 30_000 });
  expect(await after(55)).toEqual([`recorder ${JOB} 35`, `keeper ${JOB} 60`]);

  const reopened = await openPage();
  await reopened.stop('recorder');
  expect(await reopened.running('recorder')).toBeNull();
  expect(await reopened.running('keeper')).toEqual({ hasNotice: true });
  expect(await after(60)).toEqual([`keeper ${JOB} 120`]);
});

test('a phone that may not tell starts no updates, and ends the news of those that run', async () => {
  const updates = await openPage();
  await updates.start('recorder', recorder);
  allow({ isAsked: true, isForegroundOnly: true });
  await updates.start('keeper', keeper);
  await expect(updates.start('recorder', recorder)).rejects.toThrow();
  expect(await after(60)).toEqual([`keeper ${HOME} 60`]);
  allow({ isAsked: true, isSwitchedOff: true });
  expect(await after(60)).toEqual([]);
});

test('a phone remembers for a while where it was', async () => {
  const { backgroundLocation } = await import('../backgroundLocation');
  expect(await backgroundLocation!.lastFix(60_000)).toBeNull();
  await backgroundLocation!.currentFix();
  vi.setSystemTime(60_000);
  expect(await backgroundLocation!.lastFix(60_000)).toMatchObject({ latitude: HOME, timestamp: 0 });
  vi.setSystemTime(60_001);
  expect(await backgroundLocation!.lastFix(60_000)).toBeNull();
});

import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { type FirstJobProgress, parseFirstJobProgress } from './firstRun';

async function restart() {
  vi.resetModules();
  const firstRun = await import('./firstRun');
  await firstRun.hydrateOnboardedUsers();
  return firstRun;
}

test('the phone remembers the last twenty owners who set up their business', async () => {
  const { markOnboarded } = await restart();
  for (let i = 1; i <= 21; i++) markOnboarded(`owner ${i}`);
  markOnboarded('owner 2'); // stays the oldest
  markOnboarded('owner 22');
  const { wasOnboarded, hydrateOnboardedUsers } = await restart();
  const known = ['owner 2', 'owner 3', 'owner 22', ''].map(wasOnboarded);
  expect(known).toEqual([false, true, true, false]);

  await storage.set('onboarded_user_ids', '{"not": "a list"}');
  await hydrateOnboardedUsers();
  expect(wasOnboarded('owner 3')).toBe(true);
});

test('a slow or failed write of an earlier keystroke never wins over the last one', async () => {
  const { saveFirstRunValue, firstRunKey } = await restart();
  const { storage: own } = await import('@/platform/storage');
  const write = own.set;
  vi.spyOn(own, 'set')
    .mockImplementationOnce(async (key, value) => {
      await new Promise((done) => setTimeout(done, 20));
      await write(key, value);
    })
    .mockRejectedValueOnce(new Error('Full'));
  const typed = ['H', 'He', 'Hed'].map((name) => saveFirstRunValue('olive', 'name', name));
  const outcomes = await Promise.allSettled(typed);
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(await storage.get(firstRunKey('olive', 'name'))).toBe('Hed');
});

test.each<[string, string | null, FirstJobProgress]>([
  ['nothing', null, { stage: 'off' }],
  ['no JSON', 'client', { stage: 'off' }],
  ['null', 'null', { stage: 'off' }],
  ['an unknown stage', '{"stage":"paid","jobId":"j"}', { stage: 'off' }],
  ['fields of a wrong form', '{"stage":"job","clientId":7,"date":"2026-5-1","jobId":null}', { stage: 'job' }],
  [
    'a booked job',
    '{"stage":"booked","date":"2026-05-01","jobId":"j","more":1}',
    { stage: 'booked', date: '2026-05-01', jobId: 'j' },
  ],
])('the guide goes on from %s', (_case, stored, progress) => {
  expect(parseFirstJobProgress(stored)).toEqual(progress);
});

import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { networkOf } from './limits.ts';

const backend = freshBackend();

test.each([
  ['one home', '2001:db8:12:3401::1', '2001:db8:12:34ff:1:2:3:4', true],
  ['one home, with zeros left out', '2001:db8::1', '2001:db8:0:0:5:6:7:8', true],
  ['two homes', '2001:db8:12:3401::1', '2001:db8:12:3501::1', false],
  ['two homes with older addresses', '203.0.113.9', '203.0.113.10', false],
])('%s: %s and %s', (_case, one, other, isSame) => {
  const [first, second] = [one, other].map((address) =>
    networkOf(new Request('https://site.example', { headers: { 'cf-connecting-ip': address } })),
  );
  expect(first === second).toBe(isSame);
});

const huge = 'x'.repeat(8 * 1024 * 1024);
const events = (length: number, payload = '') => ({
  events: Array.from({ length }, () => ({ id: randomUUID(), payload })),
});
const push = { user_id: people.crew.id, title: 'New job', body: 'For today' };

test.each([
  ['log-events', 'nobody', 'too_large', events(1, huge)],
  ['log-events', 'nobody', 'invalid_request', events(101)],
  ['slack-notify', 'switchedOff', 'too_large', { category: 'crash', text: huge.slice(0, 100_000) }],
  ['send-debug-report', 'switchedOff', 'too_large', { logs: huge.slice(0, 2_000_000) }],
  ['send-debug-report', 'owner', 'too_large', { logs: huge }],
  ['send-push-notification', 'owner', 'too_large', { ...push, body: huge.slice(0, 100_000) }],
] as const)('%s takes no flood from %s: %s', async (name, who, code, body) => {
  expect(await callFunction(backend, who, name, body)).toEqual({ success: false, code });
});

test('a full log is taken, and one oversized event holds back no other', async () => {
  const logs = `${JSON.stringify({ event: 'user_action', route: 'Home', id: randomUUID() })}\n`.repeat(
    64_000,
  );
  expect(await callFunction(backend, 'crew', 'send-debug-report', { logs })).toEqual({ success: true });
  const batch = { events: [...events(1, huge.slice(0, 50_000)).events, ...events(24).events] };
  expect(await callFunction(backend, 'crew', 'log-events', batch)).toEqual({ success: true, skipped: 1 });
});

let lat = 0;
const newRun = () => ({ mode: 'geometry', points: [1, 2].map(() => ({ lat: ++lat, lng: 150 })) });
const list = { format: 'text', data: 'Elsie Hart', label: 'Pasted' };

test.each([
  ['log-events', 'nobody', () => events(1)],
  ['road-distances', 'crew', newRun],
  ['send-push-notification', 'owner', () => push],
  [
    'import-clients',
    'owner',
    () => ({ action: 'extract', target_user_id: people.owner.id, sources: [list] }),
  ],
] as const)('%s has a budget', async (name, who, body) => {
  const { db } = backend.regions.AU;
  await db.query('truncate rate_hits');
  expect(await callFunction(backend, who, name, body())).toMatchObject({ success: true });
  await db.query('update rate_hits set times = 1000000');
  const refused = await callFunction(backend, who, name, body());
  expect(refused).toMatchObject({ success: false, code: 'rate_limit' });
});

test.each([
  ['log-events', 'nobody', 20_000, (payload: string) => events(25, payload)],
  ['send-debug-report', 'crew', 40_000, (log: string) => ({ logs: log.repeat(25) })],
] as const)('what %s keeps of a sender in a day counts by its size', async (name, who, most, body) => {
  const { db } = backend.regions.AU;
  await db.query('truncate rate_hits');
  const log = (text: string) => callFunction(backend, who, name, body(text));
  expect(await log('')).toMatchObject({ success: true });
  await db.query('update rate_hits set times = $1', [most - 100]);
  expect(await log(huge.slice(0, 10_000))).toEqual({ success: false, code: 'rate_limit' });
  expect(await log('')).toMatchObject({ success: true });
});

test('it is counted for the business, whose owner can make any number of logins', async () => {
  const { db } = backend.regions.AU;
  await db.query('truncate rate_hits');
  const log = (who: PersonName) => callFunction(backend, who, 'send-debug-report', { logs: 'Started' });
  expect(await log('crew')).toEqual({ success: true });
  await db.query('update rate_hits set times = 40000');
  for (const who of ['owner', 'switchedOff'] as const)
    expect(await log(who)).toMatchObject({ code: 'rate_limit' });
  expect(await log('stranger')).toEqual({ success: true });
});

import { beforeEach, expect, test } from 'vitest';
import type { Fault } from '../../../local/faults.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();

const { crew, owner, stranger, switchedOff } = people;
const TOKEN = 'ExponentPushToken[cora]';
const inbox = () => backend.regions.AU.outbox.list().filter(({ kind }) => kind === 'push');

const notify = (who: PersonName | 'nobody', receiver = crew.id, title_key = 'push.newJobTitle') =>
  callFunction(backend, who, 'send-push-notification', {
    user_id: receiver,
    title: 'New job added',
    title_key,
    body: 'For today',
    params: { client: 'Ada Fern', service: null },
    data: { screen: 'OperatorHome' },
  });

const setCrew = (columns: string) =>
  backend.regions.AU.db.query(`update profiles set ${columns} where id = $1`, [crew.id]);

beforeEach(async () => {
  backend.faults.reset();
  await setCrew(`push_token = '${TOKEN}', language = 'es', notify_crew_alerts = true, push_enabled = true`);
});

test('a colleague reads the notice in their own language', async () => {
  expect(await notify('owner')).toEqual({ success: true, sent: true });
  const [notice] = inbox();
  // The body has no key: it comes as the sender wrote it.
  expect(notice).toMatchObject({ to: TOKEN, subject: 'Nuevo trabajo', body: 'For today' });
  expect(notice).toMatchObject({ data: { screen: 'OperatorHome' }, category: 'crew' });
});

test('the day of a job is read in words', async () => {
  await callFunction(backend, 'office', 'send-push-notification', {
    user_id: crew.id,
    title: 'New job added',
    title_key: 'push.newJobTitle',
    body: 'Ada Fern — Mowing on 2025-04-10',
    body_key: 'push.jobLine',
    params: { client: 'Ada Fern', service: 'Mowing', date: '2025-04-10' },
  });
  expect(inbox()[0]).toMatchObject({ body: 'Ada Fern — Mowing, 10 de abril' });
});

test.each([
  ['who wants no notices', `push_enabled = false`],
  ['who wants none of the crew', `notify_crew_alerts = false`],
  ['without the app', `push_token = null`],
])('nothing reaches a colleague %s', async (_case, columns) => {
  const before = inbox().length;
  await setCrew(columns);
  expect(await notify('office')).toEqual({ success: true, sent: false });
  expect(inbox()).toHaveLength(before);
});

const hasPhone = async () => {
  const { rows } = await backend.regions.AU.db.query('select from push_tokens where user_id = $1', [crew.id]);
  return rows.length === 1;
};

/** Runs `send-notices` as if so many minutes had gone by. */
async function after(minutes: number): Promise<void> {
  await backend.regions.AU.db.query(`
    update pushes set due_at = due_at - interval '${minutes} minutes';
    update notices set due_at = due_at - interval '${minutes} minutes';
    update setbacks set (since, tried_at)
      = (since - interval '${minutes} minutes', tried_at - interval '${minutes} minutes')`);
  await runServerJob(backend, 'send-notices');
}

test('a phone from which the app was removed is forgotten', async () => {
  await setCrew(`push_token = 'ExponentPushToken[removed]'`);
  expect([await notify('owner'), await hasPhone()]).toEqual([{ success: true, sent: false }, false]);
});

test('a phone of which that is known only later is forgotten then, and one that took its place is kept', async () => {
  const justRemoved = `push_token = 'ExponentPushToken[just removed]'`;
  await setCrew(justRemoved);
  expect(await notify('owner')).toEqual({ success: true, sent: true });
  await after(30);
  expect(await hasPhone()).toBe(false);

  await setCrew(justRemoved);
  await notify('owner');
  await setCrew(`push_token = '${TOKEN}'`);
  await after(30);
  expect(await hasPhone()).toBe(true);
});

test.each<[string, Fault, number]>([
  ['is busy', { status: 429, body: {} }, 1],
  ['is down', { status: 503, body: {} }, 1],
  ['takes a notice and doesn’t say so', 'lost-answer', 1],
  ['can’t read it', { status: 400, body: {} }, 0],
])('when the push service %s the phone is kept, and shows the notice once', async (_case, fault, arrived) => {
  const before = inbox().length;
  const outage = backend.faults.next({ path: '/push/--/api/v2/push/send' }, fault, { times: Infinity });
  expect(await notify('owner')).toEqual({ success: true, sent: false });
  for (let minute = 0; minute < 20; minute++) await after(1);
  outage.release();
  for (let minute = 0; minute < 20; minute++) await after(1);
  expect([inbox().length - before, await hasPhone()]).toEqual([arrived, true]);
});

test.each([
  ['the owner next door', 'stranger', crew.id, 'not_a_member'],
  ['a member who was switched off', 'switchedOff', crew.id, 'not_a_member'],
  ['nobody', 'nobody', crew.id, 'not_signed_in'],
  ['crew to people outside the business', 'crew', stranger.id, 'not_a_member'],
  ['crew to a member who was switched off', 'crew', switchedOff.id, 'not_a_member'],
  ['news of a job for a member who was switched off', 'owner', switchedOff.id, 'not_a_member'],
] as const)('%s is refused', async (_case, who, receiver, code) => {
  expect(await notify(who, receiver)).toEqual({ success: false, code });
});

test.each([
  ['crew can tell the owner', 'crew', owner.id, undefined],
  [
    'the owner can tell a member that they were switched off',
    'owner',
    switchedOff.id,
    'team.scheduleUpdateTitle',
  ],
] as const)('%s', async (_case, who, receiver, titleKey) => {
  expect(await notify(who, receiver, titleKey)).toMatchObject({ success: true });
});

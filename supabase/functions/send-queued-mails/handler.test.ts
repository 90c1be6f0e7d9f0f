import { backgroundWork } from '../../../local/functions.ts';
import { Temporal } from 'temporal-polyfill';
import { beforeEach, describe, expect, test } from 'vitest';
import { runCronJobs, sendRequests, storeSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import {
  aMailableVisit,
  MAIL_EVENTS,
  MAIL_SERVICE,
  sendQueuedMails,
  countMailsDuring,
} from '../../../tests/support/mail.ts';
import { connectMailbox } from '../../../tests/support/mailboxes.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { zoneAt } from '../../../tests/support/sms.ts';

const backend = freshBackend();

const ALWAYS = { times: Infinity };

beforeEach(async () => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  backend.faults.reset();
  backend.faults.next(MAIL_EVENTS, 'cut', ALWAYS);
});

async function queued(kind: 'booking' | 'own words', email?: string) {
  const visit = await aMailableVisit(backend, {}, email ? { email } : {});
  await (kind === 'booking'
    ? callFunction(backend, 'owner', 'batch-notify', { jobIds: [visit.job.id] })
    : callFunction(backend, 'owner', 'send-bulk-email', { clientIds: [visit.client.id], message: 'Hello' }));
  return visit;
}

async function letPass(interval: string) {
  await backend.regions.AU.db.query(
    'update email_queue set created_at = created_at - $1::interval, tried_at = tried_at - $1::interval',
    [interval],
  );
}

describe.each(['booking', 'own words'] as const)('%s', (kind) => {
  test('runs side by side hand each mail over once', async () => {
    const visits = await Promise.all([1, 2, 3].map(() => queued(kind)));
    await Promise.all([1, 2, 3].map(() => sendQueuedMails(backend)));
    expect(backend.faults.requests(MAIL_SERVICE)).toHaveLength(3);
    expect(await Promise.all(visits.map(({ noted }) => noted()))).toEqual([['sent'], ['sent'], ['sent']]);
  });

  test.each([
    ['2 minutes', 'sent'],
    ['24 hours', 'failed'],
  ])('lost answers make no second mail %s later', async (interval, status) => {
    const visit = await queued(kind);
    const outage = backend.faults.next(MAIL_SERVICE, 'lost-answer', ALWAYS);
    await sendQueuedMails(backend);
    expect(await visit.noted()).toEqual(['pending']);
    outage.release();
    await letPass(interval);
    await sendQueuedMails(backend);
    expect(await visit.noted()).toEqual([status]);
    expect(visit.mails()).toHaveLength(1);
  });

  test('the first mail that goes after an outage wakes the others', async () => {
    const visits = [await queued(kind), await queued(kind)];
    await letPass('2 hours');
    const outage = backend.faults.next(MAIL_SERVICE, { status: 500, body: {} }, ALWAYS);
    await sendQueuedMails(backend);
    await sendQueuedMails(backend);
    outage.release();
    await letPass('2 minutes');
    visits.push(await queued(kind));
    await sendQueuedMails(backend);
    expect(await Promise.all(visits.map(({ noted }) => noted()))).toEqual([['sent'], ['sent'], ['sent']]);
  });

  test.each([
    ['takes no more', 429, 'daily_quota_exceeded'],
    ['refuses our key', 401, 'restricted_api_key'],
    ['refuses our address', 403, 'validation_error'],
    ['is sent a mistyped key', 400, 'validation_error', 'API key is invalid'],
  ])('all mails wait while the service %s', async (_case, status, name, message = '') => {
    const visits = [await queued(kind), await queued(kind)];
    const body = { statusCode: status, name, message };
    const outage = backend.faults.next(MAIL_SERVICE, { status, body }, ALWAYS);
    expect(await countMailsDuring(backend, () => sendQueuedMails(backend))).toBe(0);
    outage.release();
    await sendQueuedMails(backend);
    expect(await Promise.all(visits.map(({ noted }) => noted()))).toEqual([['sent'], ['sent']]);
  });

  test('what somebody sends at night goes, but what has waited for the service goes in the morning', async () => {
    const runAt = async (hour: number) => {
      await setBusiness(backend, { tzid: zoneAt(hour) });
      await sendQueuedMails(backend);
    };
    const held = await queued(kind);
    await letPass('3 hours');
    const asked = await queued(kind);
    await runAt(22);
    expect([await held.noted(), await asked.noted()]).toEqual([['pending'], ['sent']]);
    await runAt(8);
    expect(await held.noted()).toEqual(['sent']);
  });

  test("a refused mail fails, and doesn't hold up the next", async () => {
    const [refused, next] = [await queued(kind, 'no address'), await queued(kind)];
    await sendQueuedMails(backend);
    expect([await refused.noted(), await next.noted()]).toEqual([['failed'], ['sent']]);
    expect((await refused.now()).email_status).toBe(kind === 'booking' ? 'failed' : null);
  });
});

test.each([
  ['07:30', null, []],
  [null, '07:30', []],
  [null, '10:30', ['sent']],
  [null, null, ['sent']],
])(
  'a visit at %s, about %s, is told at 9 of a notice from the evening before: %j',
  async (time, eta, noted) => {
    const tzid = zoneAt(9);
    await setBusiness(backend, { tzid });
    const scheduled_date = Temporal.Now.plainDateISO(tzid).toString();
    const visit = await aMailableVisit(backend, { scheduled_date, fixed_start_time: time });
    const { id } = visit.job;
    await callFunction(backend, 'owner', 'batch-notify', { jobIds: [id], etas: eta ? { [id]: eta } : {} });
    await letPass('12 hours');
    await sendQueuedMails(backend);
    expect(await visit.noted()).toEqual(noted);
  },
);

test("a business's many mails go in order, also when others keep the service busy, and don't hold up another business's", async () => {
  const body = { statusCode: 429, name: 'rate_limit_exceeded' };
  backend.faults.next({ ...MAIL_SERVICE, body: 'Second' }, { status: 429, body }, { times: 3 });
  const { db, outbox } = backend.regions.AU;
  const client = aClient();
  const nextDoor = aClient({ user_id: people.stranger.id });
  await backend.insert('clients', [client, nextDoor]);
  const subjects = ['First', 'Second', 'Third', 'Next door'];
  await backend.insert(
    'email_queue',
    subjects.map((subject, place) => {
      const { id, user_id } = subject === 'Next door' ? nextDoor : client;
      const created_at = new Date(Date.now() - 60_000 + place).toISOString();
      const words = { subject, body: 'Hello', recipient: 'ada@clients.example' };
      return { merchant_id: user_id, client_id: id, kind: 'booking' as const, ...words, created_at };
    }),
  );
  expect(await countMailsDuring(backend, () => sendQueuedMails(backend))).toBe(4);
  const sent = outbox.list().map(({ subject }) => subject!);
  const [third, ...before] = sent.slice(0, 4);
  expect([third, before.filter((subject) => subject !== 'Next door')]).toEqual([
    'Third',
    ['Second', 'First'],
  ]);
  expect((await db.query(`select from email_queue where status = 'pending'`)).rowCount).toBe(0);
});

test('the minute job leaves mails about invoices, and those for later, alone', async () => {
  const { AU } = backend.regions;
  const left = await aMailableVisit(backend);
  await AU.db.query(
    `insert into email_queue (merchant_id, client_id, recipient, subject, body, kind, send_after)
     select $1, $2, $3, 'Subject', 'Body', kind, at
     from (values ('invoice', null), ('invoice_reminder', null), ('booking', now() + interval '1 hour')) v (kind, at)`,
    [left.client.user_id, left.client.id, left.client.email],
  );
  const due = await queued('booking');
  await storeSecrets(AU);
  await runCronJobs(AU, new Date('2026-03-02T06:07Z'));
  await sendRequests(AU);
  await backgroundWork();
  expect([due.mails().length, left.mails().length]).toEqual([1, 0]);
});

test("owners' own mailboxes send while the service refuses our key, also after one turned a mail down", async () => {
  const { db, outbox } = backend.regions.AU;
  const ours = await queued('own words');
  await connectMailbox(backend, 'gmail');
  const neighbour = aClient({ user_id: people.stranger.id, email: 'cleo@clients.example' });
  await backend.insert('clients', [neighbour]);
  await connectMailbox(backend, 'gmail', { who: 'stranger' });
  const message = { clientIds: [neighbour.id], message: 'Hello' };
  await callFunction(backend, 'stranger', 'send-bulk-email', message);
  backend.faults.next({ at: 'outside', path: /messages\/send$/ }, { status: 400 });
  backend.faults.next(MAIL_SERVICE, { status: 401, body: { statusCode: 401 } }, ALWAYS);
  expect(await countMailsDuring(backend, () => sendQueuedMails(backend))).toBe(1);
  expect([outbox.list()[0]!.to, await ours.noted()]).toEqual([neighbour.email, ['pending']]);
  await db.query('delete from mailbox_senders');
});

test("a notice that can't be worded holds up no others", async () => {
  const [failing, next] = [await queued('booking'), await queued('own words')];
  backend.faults.next({ path: /reword_booking_mail$/ }, { status: 500 });
  await sendQueuedMails(backend);
  expect([await failing.noted(), await next.noted()]).toEqual([['pending'], ['sent']]);
});

test('what a long outage has made out of date ends in several steps, and holds up no newer mail', async () => {
  const { db } = backend.regions.AU;
  const client = aClient();
  await backend.insert('clients', [client]);
  await db.query(
    `insert into email_queue (merchant_id, client_id, kind, subject, body, recipient, created_at)
     select $1, $2, 'letter', '', 'Storm', 'ada@clients.example', now() - interval '3 days'
     from generate_series(1, 700)`,
    [people.owner.id, client.id],
  );
  const next = await queued('own words');
  const left = async () =>
    (await db.query(`select from email_queue where body = 'Storm' and status = 'pending'`)).rowCount;
  const { rows } = await db.query('select claim_queued_mails(1) as mails');
  expect([rows[0].mails, await left()]).toMatchObject([[{ recipient: next.client.email }], 400]);
  await sendQueuedMails(backend);
  await sendQueuedMails(backend);
  expect(await left()).toBe(0);
});

test("a mail whose row can't be changed is set aside", async () => {
  const { db } = backend.regions.AU;
  const [stuck, next] = [await queued('booking'), await queued('own words')];
  await db.query(`create trigger stuck before update on email_queue for each row
    when (new.client_id = '${stuck.client.id}') execute function private.refuse()`);
  await sendQueuedMails(backend);
  expect([await stuck.noted(), await next.noted()]).toEqual([['pending'], ['sent']]);
  await db.query('drop trigger stuck on email_queue');
});

test('only the server starts a run', async () => {
  expect(await callFunction(backend, 'owner', 'send-queued-mails', {})).toMatchObject({
    code: 'server_only',
  });
});

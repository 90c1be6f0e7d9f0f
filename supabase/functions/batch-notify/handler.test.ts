import { Temporal } from 'temporal-polyfill';
import { beforeEach, describe, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableVisit, MAIL_SERVICE, sendQueuedMails } from '../../../tests/support/mail.ts';
import type { PersonName } from '../../../tests/support/people.ts';
import { aJob } from '../../../tests/support/records.ts';
import { dayIn, zoneAt } from '../../../tests/support/sms.ts';
import type { BatchNotifyRequest } from '../_shared/mail/wire.ts';

const backend = freshBackend();

beforeEach(() => setBusiness(backend, { tzid: zoneAt(12) }));

const notify = (request: BatchNotifyRequest, who: PersonName | 'nobody' = 'office') =>
  callFunction(backend, who, 'batch-notify', request);

const queued = (count: number, scheduled = 0) => ({ success: true, queued: count, scheduled });
const RECENT = { ...queued(0), message: 'All jobs were recently confirmed' };

test("the client reads the visit's details, and the visit follows its mail without a new version", async () => {
  await setBusiness(backend, { phone: '0412 345 678' });
  const visit = await aMailableVisit(backend, { location_address: '2 Back Lane' });
  const { id, updated_at } = await visit.now();
  const request = {
    jobIds: [id],
    customNote: ' Gate <open>, please \0',
    etas: { [id]: '13:30', other: 'soon' },
  };
  expect(await notify(request)).toEqual(queued(1));
  expect(await visit.now()).toMatchObject({
    email_status: 'queued',
    confirmation_sent_at: expect.any(String),
  });

  await sendQueuedMails(backend);
  const [mail] = visit.mails();
  expect(mail!.subject).toMatch(/^Your visit from .+ on Monday, 2 March 2026$/);
  expect(mail!.body).toMatch(
    /Service: Mowing\nDate: Monday, 2 March 2026\nTime: about 1:30\spm\nAddress: 2 Back Lane\n\nGate <open>, please\n\nThank you,\n.+\n0412 345 678\n\nIf you have questions, just reply/,
  );
  expect(mail!.html).not.toContain('<open>');
  await expect
    .poll(visit.now, { timeout: 30_000 })
    .toMatchObject({ email_status: 'delivered', resend_message_id: mail!.id, updated_at });
});

test('a site visit that was booked in Spanish is called so in English, like the rest of the mail', async () => {
  const visit = await aMailableVisit(backend, { service_type: 'Visita para cotizar' });
  await notify({ jobIds: [visit.job.id] });
  await sendQueuedMails(backend);
  expect(visit.mails()[0]!.body).toContain('Service: Site visit\n');
});

test('the same day is told once, also by two phones at a time, but a new day is told at once', async () => {
  const visit = await aMailableVisit(backend);
  const jobIds = [visit.job.id];
  const answers = await Promise.all([notify({ jobIds }), notify({ jobIds }, 'owner')]);
  expect(answers).toEqual(expect.arrayContaining([queued(1), RECENT]));
  await sendQueuedMails(backend);
  expect(await notify({ jobIds })).toEqual(RECENT);

  await visit.change(`scheduled_date = '2026-03-04'`);
  // The visit was on 3 March for a while, but nobody told the client.
  const previousDates = { [visit.job.id]: '2026-03-03' };
  await notify({ jobIds, isReschedule: true, previousDates });
  await sendQueuedMails(backend);
  expect(visit.mails()).toHaveLength(2);
  expect(visit.mails()[0]!.body).toContain('has moved from 2 March 2026 to Wednesday, 4 March 2026.');

  const { db } = backend.regions.AU;
  // As if the mail had waited overnight
  await db.query(`update email_queue set created_at = created_at - interval '12 hours'`);
  expect(await notify({ jobIds })).toEqual(RECENT);
  await db.query(`update email_queue set sent_at = sent_at - interval '6 minutes'`);
  expect(await notify({ jobIds })).toEqual(queued(1));
  expect(await notify({ jobIds, days: { [visit.job.id]: '2026-03-02' } })).toEqual(queued(0));
});

test('a new time on the same day is told at once, and as one', async () => {
  const visit = await aMailableVisit(backend, { fixed_start_time: '9:00' });
  const jobIds = [visit.job.id];
  const tell = async () => {
    const answer = await notify({ jobIds });
    await sendQueuedMails(backend);
    return answer;
  };
  expect([await tell(), await tell()]).toEqual([queued(1), RECENT]);
  await visit.change(`fixed_start_time = '14:00'`);
  // The client gets the notice as a text too.
  const { user_id, id: job_id, scheduled_date: visit_date } = visit.job;
  const text = { user_id, job_id, visit_date, direction: 'out', kind: 'reminder', status: 'sent' } as const;
  const sent_at = new Date().toISOString();
  await backend.insert('sms_messages', [{ ...text, body: 'See you at 2', eta: '14:00', sent_at } as never]);
  expect([await tell(), await tell()]).toEqual([queued(1), RECENT]);
  await visit.change(`fixed_start_time = '14:00:00'`);
  expect(await tell()).toEqual(RECENT);
  expect(visit.mails()).toMatchObject([
    { body: expect.stringMatching(/Your visit has a new time\.\n[^]*\nTime: about 2:00/) },
    { body: expect.stringMatching(/Your visit is booked\.\n[^]*\nTime: about 9:00/) },
  ]);
});

test('clients hear that a whole series has moved, though nobody had told them of its visits', async () => {
  const visit = await aMailableVisit(backend, { frequency: 'weekly' });
  await visit.change(`scheduled_date = '2026-03-04'`);
  await backend.regions.AU.db.query(`select private.follow_visit($1, '2026-03-02', true)`, [visit.job.id]);
  const previousDates = { [visit.job.id]: '2026-03-02' };
  await notify({ jobIds: [visit.job.id], isReschedule: true, previousDates });
  await sendQueuedMails(backend);
  expect(visit.mails()[0]!.body).toContain('has moved from 2 March 2026 to Wednesday, 4 March 2026.');
});

const moveTo = (day: string) => `scheduled_date = '${day}', confirmation_sent_at = null, email_status = null`;

describe('while its mail waits', () => {
  test('a visit that moves is told with its new day, without the old time, and once', async () => {
    const visit = await aMailableVisit(backend);
    const jobIds = [visit.job.id];
    await notify({ jobIds, customNote: 'Gate, please', etas: { [visit.job.id]: '13:30' } });
    await visit.change(moveTo('2026-03-04'));
    await sendQueuedMails(backend);
    expect(visit.mails()).toMatchObject([
      {
        body: expect.stringMatching(/Date: Wednesday, 4 March 2026\n\nGate, please/),
      },
    ]);
    expect(await visit.now()).toMatchObject({ resend_message_id: visit.mails()[0]!.id });
    expect(await notify({ jobIds, isReschedule: true })).toEqual(RECENT);
  });

  test('a newer notice takes its place, and a move that is taken back is not told as one', async () => {
    const visit = await aMailableVisit(backend);
    const jobIds = [visit.job.id];
    await notify({ jobIds });
    await visit.change(moveTo('2026-03-04'));
    await notify({ jobIds, isReschedule: true, previousDates: { [visit.job.id]: '2026-03-02' } });
    await visit.change(moveTo('2026-03-02'));
    await sendQueuedMails(backend);
    expect(visit.mails()).toMatchObject([{ subject: expect.stringMatching(/ on Monday, 2 March 2026$/) }]);
  });

  test.each([`status = 'skipped'`, 'archived = true'])('after %s nothing is told', async (change) => {
    const visit = await aMailableVisit(backend);
    await notify({ jobIds: [visit.job.id] });
    await visit.change(change);
    await sendQueuedMails(backend);
    expect([visit.mails(), await visit.noted()]).toEqual([[], []]);
    expect(await visit.now()).toMatchObject({ confirmation_sent_at: null, email_status: null });
  });

  test('a mail that may have gone is not tried again for a day that no longer holds', async () => {
    const visit = await aMailableVisit(backend);
    await notify({ jobIds: [visit.job.id] });
    const outage = backend.faults.next(MAIL_SERVICE, 'cut', { times: Infinity });
    await sendQueuedMails(backend);
    outage.release();
    await visit.change(moveTo('2026-03-04'));
    await backend.regions.AU.db.query(`update email_queue set tried_at = tried_at - interval '2 minutes'`);
    await sendQueuedMails(backend);
    expect([visit.mails(), await visit.noted()]).toEqual([[], ['failed']]);
  });
});

describe('for later', () => {
  const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();

  async function aFutureVisit() {
    const visit = await aMailableVisit(backend, { scheduled_date: dayIn(5) });
    const { id } = visit.job;
    const ask = (sendAfter?: string) =>
      notify({ jobIds: [id], etas: { [id]: '13:30' }, ...(sendAfter && { sendAfter: { [id]: sendAfter } }) });
    return { ...visit, ask };
  }

  async function letHoursPass(hours: number) {
    const [asked, due] = ['created_at', 'send_after'].map(
      (name) => `${name} = ${name} - interval '${hours} hours'`,
    );
    await backend.regions.AU.db.query(`update email_queue set ${asked}, ${due}`);
    await sendQueuedMails(backend);
  }

  test('the visit counts as told only once its notice goes', async () => {
    const visit = await aFutureVisit();
    const { updated_at } = visit.job;
    expect(await visit.ask(inHours(24))).toEqual(queued(1, 1));
    await letHoursPass(23);
    const waiting = { email_status: 'scheduled', confirmation_sent_at: null, updated_at };
    expect([visit.mails(), await visit.now()]).toMatchObject([[], waiting]);
    await letHoursPass(1);
    await expect
      .poll(visit.now, { timeout: 30_000 })
      .toMatchObject({ email_status: 'delivered', confirmation_sent_at: expect.any(String), updated_at });
    expect([visit.mails().length, await visit.ask()]).toEqual([1, RECENT]);
  });

  test('asked for again it is the same notice; another time takes its place, and so does "now"', async () => {
    const { ask, mails, noted } = await aFutureVisit();
    const time = inHours(24);
    expect([await ask(time), await ask(time)]).toEqual([queued(1, 1), RECENT]);
    expect([await ask(inHours(48)), await ask()]).toEqual([queued(1, 1), queued(1)]);
    await letHoursPass(48);
    expect([(await noted()).length, mails().length]).toEqual([1, 1]);
  });

  test('it leaves alone the notice that is just going', async () => {
    const { ask, mails, now } = await aFutureVisit();
    expect([await ask(), await ask(inHours(24))]).toEqual([queued(1), queued(1, 1)]);
    await letHoursPass(0);
    expect([mails().length, (await now()).email_status]).toEqual([1, 'scheduled']);
    await letHoursPass(24);
    expect(mails()).toHaveLength(2);
  });

  test.each([
    [moveTo(dayIn(9)), /Date: .+\n\n/],
    [`fixed_start_time = '9:05'`, /Time: about 9:05/],
    [`notes = 'Gate'`, /Date: .+\n\n/],
  ])('after "%s" the client reads %s', async (change, time) => {
    const visit = await aFutureVisit();
    await visit.ask(inHours(24));
    await visit.change(change);
    await letHoursPass(24);
    expect(visit.mails()).toMatchObject([{ body: expect.stringMatching(time) }]);
  });

  test.each([`status = 'completed'`, `scheduled_date = '${dayIn(-2)}'`])(
    'after "%s" nothing is told',
    async (change) => {
      const visit = await aFutureVisit();
      await visit.ask(inHours(72));
      await visit.change(change);
      await letHoursPass(72);
      expect([visit.mails(), await visit.noted()]).toEqual([[], []]);
      expect(await visit.now()).toMatchObject({ email_status: null, confirmation_sent_at: null });
    },
  );

  test.each([
    ['past', inHours(-1)],
    ['after the visit', inHours(7 * 24)],
    ['no time', 'soon'],
  ])('a time that is %s refuses the whole batch', async (_case, time) => {
    const [good, bad] = [await aFutureVisit(), await aFutureVisit()];
    const sendAfter = { [good.job.id]: inHours(24), [bad.job.id]: time };
    expect(await notify({ jobIds: Object.keys(sendAfter), sendAfter })).toMatchObject({
      error: 'bad_send_time',
    });
    expect([await good.noted(), await bad.noted()]).toEqual([[], []]);
  });
});

test('a preview has the words of the mail, queues nothing, and shows nobody a stranger’s visit', async () => {
  const visit = await aMailableVisit(backend);
  const request = {
    jobIds: [visit.job.id],
    isReschedule: true,
    previousDates: { [visit.job.id]: '2026-03-01' },
    etas: { [visit.job.id]: '13:30' },
  };
  const { preview } = await notify({ ...request, preview: true });
  expect([await visit.noted(), (await visit.now()).email_status]).toEqual([[], null]);
  expect(await notify({ ...request, preview: true }, 'stranger')).toEqual({ success: true, preview: null });

  await notify(request);
  await sendQueuedMails(backend);
  expect(visit.mails()).toMatchObject([{ subject: preview.subject, body: preview.text }]);
});

test("an estimate that is over isn't told, but an agreed time is", async () => {
  const tzid = zoneAt(12);
  await setBusiness(backend, { tzid });
  const visit = await aMailableVisit(backend, {
    scheduled_date: Temporal.Now.plainDateISO(tzid).toString(),
  });
  const { id } = visit.job;
  const told = async (eta: string) =>
    /Time: (.*)/.exec((await notify({ jobIds: [id], etas: { [id]: eta }, preview: true })).preview.text)![1];
  expect([await told('09:30'), await told('15:30')]).toEqual([
    'to be confirmed',
    expect.stringMatching(/^about 3:30/),
  ]);
  await visit.change(`fixed_start_time = '9:30'`);
  expect(await told('09:30')).toMatch(/^about 9:30/);
});

test("visits that can't have a notice are left out, and aren't called confirmed", async () => {
  const visits = await Promise.all([
    aMailableVisit(backend, { status: 'skipped' }),
    aMailableVisit(backend, { archived: true }),
    aMailableVisit(backend, {}, { email: ' ' }),
  ]);
  expect(await notify({ jobIds: visits.map(({ job }) => job.id) })).toEqual(queued(0));
});

test.each([
  ['crew', { code: 'not_staff' }],
  ['switchedOff', { code: 'not_staff' }],
  ['nobody', { code: 'not_signed_in' }],
  ['stranger', { queued: 0 }],
] as const)('%s queues nothing', async (who, answer) => {
  const visit = await aMailableVisit(backend);
  expect(await notify({ jobIds: [visit.job.id] }, who)).toMatchObject(answer);
  expect(await visit.noted()).toEqual([]);
});

test('a batch holds 500 visits', async () => {
  const { client, job } = await aMailableVisit(backend);
  const jobs = Array.from({ length: 500 }, () => aJob({ client_id: client.id }));
  await backend.insert('jobs', jobs);
  const jobIds = jobs.map(({ id }) => id);
  expect(await notify({ jobIds: [...jobIds, job.id] })).toMatchObject({ code: 'invalid_request' });
  expect(await notify({ jobIds })).toMatchObject(queued(500));
  await backend.regions.AU.db.query('delete from email_queue');
});

import { describe, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableVisit, MAIL_SERVICE, sendQueuedMails } from '../../../tests/support/mail.ts';
import type { PersonName } from '../../../tests/support/people.ts';
import { aJob } from '../../../tests/support/records.ts';
import type { BatchNotifyRequest } from '../_shared/mail/wire.ts';

const backend = freshBackend();

const notify = (request: BatchNotifyRequest, who: PersonName | 'nobody' = 'office') =>
  callFunction(backend, who, 'batch-notify', request);

const RECENT = { success: true, queued: 0, message: 'All jobs were recently confirmed' };

test("the client reads the visit's details, and the visit follows its mail without a new version", async () => {
  const visit = await aMailableVisit(backend, { location_address: '2 Back Lane' });
  const { id, updated_at } = await visit.now();
  const request = {
    jobIds: [id],
    customNote: ' Gate <open>, please ',
    etas: { [id]: '13:30', other: 'soon' },
  };
  expect(await notify(request)).toEqual({ success: true, queued: 1 });
  expect(await visit.now()).toMatchObject({
    email_status: 'queued',
    confirmation_sent_at: expect.any(String),
  });

  await sendQueuedMails(backend);
  const [mail] = visit.mails();
  expect(mail!.subject).toMatch(/^Your visit from .+ on Monday, 2 March 2026$/);
  expect(mail!.body).toMatch(
    /Service: Mowing\nDate: Monday, 2 March 2026\nTime: about 1:30\spm\nAddress: 2 Back Lane\n\nGate <open>, please\n/,
  );
  expect(mail!.html).not.toContain('<open>');
  await expect
    .poll(visit.now, { timeout: 30_000 })
    .toMatchObject({ email_status: 'delivered', resend_message_id: mail!.id, updated_at });
});

test('the same day is told once, also by two phones at a time, but a new day is told at once', async () => {
  const visit = await aMailableVisit(backend);
  const jobIds = [visit.job.id];
  const answers = await Promise.all([notify({ jobIds }), notify({ jobIds }, 'owner')]);
  expect(answers).toEqual(expect.arrayContaining([{ success: true, queued: 1 }, RECENT]));
  await sendQueuedMails(backend);
  expect(await notify({ jobIds })).toEqual(RECENT);

  await visit.change(`scheduled_date = '2026-03-04'`);
  await notify({ jobIds, isReschedule: true, previousDates: { [visit.job.id]: '2026-03-02' } });
  await sendQueuedMails(backend);
  expect(visit.mails()).toHaveLength(2);
  expect(visit.mails()[0]!.body).toContain('has moved from 2 March 2026 to Wednesday, 4 March 2026.');

  await backend.regions.AU.db.query(`update email_queue set created_at = created_at - interval '6 minutes'`);
  expect(await notify({ jobIds })).toEqual({ success: true, queued: 1 });
});

describe('while its mail waits', () => {
  const moveTo = (day: string) =>
    `scheduled_date = '${day}', confirmation_sent_at = null, email_status = null`;

  test('a visit that moves is told with its new day, without the old time, and once', async () => {
    const visit = await aMailableVisit(backend);
    const jobIds = [visit.job.id];
    await notify({ jobIds, customNote: 'Gate, please', etas: { [visit.job.id]: '13:30' } });
    await visit.change(moveTo('2026-03-04'));
    await sendQueuedMails(backend);
    expect(visit.mails()).toMatchObject([
      {
        body: expect.stringMatching(/Date: Wednesday, 4 March 2026\nTime: to be confirmed\n.*Gate, please/s),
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

test("visits that can't have a notice are left out, and aren't called confirmed", async () => {
  const visits = await Promise.all([
    aMailableVisit(backend, { status: 'skipped' }),
    aMailableVisit(backend, { archived: true }),
    aMailableVisit(backend, {}, { email: ' ' }),
  ]);
  expect(await notify({ jobIds: visits.map(({ job }) => job.id) })).toEqual({ success: true, queued: 0 });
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
  expect(await notify({ jobIds })).toEqual({ success: true, queued: 500 });
  await backend.regions.AU.db.query('delete from email_queue');
});

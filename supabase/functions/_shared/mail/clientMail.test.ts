import { Temporal } from 'temporal-polyfill';
import { beforeEach, expect, test } from 'vitest';
import { sharedSender } from '../../../../local/outside/sms.ts';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { finishedWork, forgetTries, runServerJob } from '../../../../tests/support/billing.ts';
import { READY_TO_BILL, setBusiness, withCardAccount } from '../../../../tests/support/cards.ts';
import { callFunction } from '../../../../tests/support/functions.ts';
import { aMailableInvoice, aMailableVisit, MAIL_SERVICE } from '../../../../tests/support/mail.ts';
import { people } from '../../../../tests/support/people.ts';
import { aClient, anInvoice } from '../../../../tests/support/records.ts';
import { sendWaitingTexts, zoneAt } from '../../../../tests/support/sms.ts';

const backend = freshBackend();
withCardAccount(backend);
const sql = (query: string, ...values: unknown[]) => backend.regions.AU.db.query(query, values);
const call = (name: string, body: object) => callFunction(backend, 'owner', name, body);

const tzid = zoneAt(12);
const today = Temporal.Now.plainDateISO(tzid);

/** Makes the business new, without a verified card account. It may send `left` more mails today. */
async function leaveMails(left: number) {
  await setBusiness(backend, { tzid, ...READY_TO_BILL, stripe_onboarded: false });
  await sql('truncate rate_hits');
  await sql(
    `insert into rate_hits (kind, subject, times) values ('newcomer_mail', private.mailbox_of($1), $2)`,
    people.owner.id,
    199 - left,
  );
  await sql('select count_client_mail($1, null)', people.owner.id);
}

async function runAll() {
  for (const job of ['send-queued-mails', 'collect-invoices', 'send-payment-reminders'])
    await runServerJob(backend, job);
}

async function letDayPass() {
  for (const table of ['rate_hits', 'email_queue', 'invoices_to_collect'])
    await sql(`update ${table} set created_at = created_at - interval '24 hours'`);
  await sql(`update notices set about = about::date - 1, due_at = due_at - interval '24 hours'`);
  await sql('update invoices set issue_date = issue_date - 1, due_date = due_date - 1');
}

beforeEach(async () => {
  await sql(`update invoices set status = 'void', invoice_number = null`);
  await sql('delete from notices');
  await leaveMails(0);
});

async function anInvitation() {
  const visit = await aMailableVisit(backend);
  const clientId = visit.client.id;
  await setBusiness(backend, { stripe_onboarded: true });
  const { url: setupUrl } = await call('stripe-create-setup-link', { clientId, autoPayLimit: 120 });
  await setBusiness(backend, { stripe_onboarded: false });
  return { visit, invite: () => call('send-autopay-setup-email', { clientId, setupUrl }) };
}

const ROADS = {
  async 'a booking notice'() {
    const visit = await aMailableVisit(backend);
    return [visit, await call('batch-notify', { jobIds: [visit.job.id] })];
  },
  async 'own words'() {
    const visit = await aMailableVisit(backend);
    return [visit, await call('send-bulk-email', { clientIds: [visit.client.id], message: 'Hello' })];
  },
  async 'an invoice'() {
    const bill = await aMailableInvoice(backend, { status: 'draft' });
    return [bill, await call('send-invoice-email', { invoiceId: bill.invoice.id })];
  },
  async 'an invoice that is sent again'() {
    const bill = await aMailableInvoice(backend, { last_sent_at: '2025-01-06T00:00:00Z', sent_via: 'sms' });
    return [bill, await call('send-invoice-email', { invoiceId: bill.invoice.id })];
  },
  async 'an invoice of a whole day'() {
    const work = await finishedWork(backend);
    return [work, await call('batch-charge-jobs', { jobIds: [work.job.id], forceInvoice: true })];
  },
  async 'a reminder'() {
    const days = {
      issue_date: today.subtract({ days: 3 }).toString(),
      due_date: today.add({ days: 4 }).toString(),
    };
    return [await aMailableInvoice(backend, days), { success: true }];
  },
  async 'an AutoPay invitation'() {
    const { visit, invite } = await anInvitation();
    return [visit, await invite()];
  },
} satisfies Record<string, () => Promise<[{ mails: () => { html?: string }[] }, { success: boolean }]>>;

test.each(Object.entries(ROADS))(
  'above the mails that a new business may send in a day, %s waits for the next one, and has the logo if it is a document',
  async (road, send) => {
    const { storage } = await backend.clientFor('owner');
    const logo_url = `${storage.from('logos').getPublicUrl(`${people.owner.id}/logo.jpg`).data.publicUrl}?v=7`;
    await setBusiness(backend, { logo_url });
    const [{ mails }, answer] = await send();
    expect(answer).toMatchObject({ success: true });
    await runAll();
    expect(mails()).toEqual([]);
    await letDayPass();
    await runAll();
    await runAll();
    const [mail, ...more] = mails();
    expect(more).toEqual([]);
    expect(mail!.html!.includes(`<img src="${logo_url}"`)).toBe(/invoice|reminder/.test(road));
  },
);

test('a text goes on the same day, though the e-mail beside it waits, and holds up no other business', async () => {
  await backend.insert('sms_senders', [sharedSender(people.owner.id, 'AU')]);
  const work = await finishedWork(backend, {}, { phone: '0412 555 778', invoice_delivery: 'both' });
  await call('batch-charge-jobs', { jobIds: [work.job.id], forceInvoice: true });
  const user_id = people.stranger.id;
  const client = aClient({ user_id, email: 'next@clients.example' });
  const invoice = anInvoice({ user_id, client_id: client.id, share_token: 'next-door' });
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [invoice]);
  await backend.insert('invoices_to_collect', [{ invoice_id: invoice.id, user_id, way: 'email' }]);
  await runAll();
  expect(backend.regions.AU.outbox.list().filter(({ to }) => to === client.email)).toHaveLength(1);
  await sendWaitingTexts(backend);
  expect(await work.now()).toMatchObject({ invoices: [{ sent_via: 'sms' }] });
  expect(work.mails()).toEqual([]);
  await letDayPass();
  await forgetTries(backend);
  await runAll();
  expect(work.mails()).toHaveLength(1);
});

test('a reminder isn’t missed when there is no turn for it on two days', async () => {
  const [{ mails }] = await ROADS['a reminder']();
  for (let day = 1; day <= 2; day += 1) {
    await runAll();
    expect(mails()).toEqual([]);
    await letDayPass();
    if (day < 2) await leaveMails(0);
  }
  await runAll();
  await runAll();
  expect(mails()).toHaveLength(1);
});

test('two members who send the last mail of the day at once make one, also on the next day', async () => {
  const bill = await aMailableInvoice(backend);
  const send = () => call('send-invoice-email', { invoiceId: bill.invoice.id });
  await leaveMails(1);
  backend.faults.reset();
  const counts = { path: '/rest/v1/rpc/count_client_mail' };
  const first = backend.faults.next(counts, 'stall');
  const answers = [send()];
  await expect.poll(() => backend.faults.requests(counts).length).toBe(1);
  const second = backend.faults.next(MAIL_SERVICE, 'stall');
  answers.push(send());
  await expect.poll(() => backend.faults.requests(MAIL_SERVICE).length).toBe(1);
  first.release();
  expect(await answers[0]).toEqual({ success: true, code: 'waiting' });
  second.release();
  expect(await answers[1]).toMatchObject({ success: true });
  expect(await bill.now()).toMatchObject({ last_sent_at: expect.any(String), noted: ['sent'] });
  await letDayPass();
  await runAll();
  expect(bill.mails()).toHaveLength(1);
});

test('an invitation that waited and went can be sent again, and wait again', async () => {
  const { visit, invite } = await anInvitation();
  for (const round of [1, 2]) {
    await leaveMails(0);
    for (const _tap of [1, 2]) expect(await invite()).toEqual({ success: true, code: 'waiting' });
    await letDayPass();
    await runAll();
    expect(visit.mails()).toHaveLength(round);
    await sql(`update rate_hits set created_at = created_at - interval '24 hours'`);
  }
});

test.each<[string, string, number]>([
  ['a new business', '', 1],
  ['one with a verified card account', 'stripe_onboarded = true', 3],
  ['one that is 14 days old', `created_at = now() - interval '14 days'`, 3],
])('with one mail left, %s %s sends %i of 3', async (_business, change, expected) => {
  await leaveMails(1);
  if (change) await sql(`update profiles set ${change} where id = $1`, people.owner.id);
  const visits = [
    await aMailableVisit(backend),
    await aMailableVisit(backend),
    await aMailableVisit(backend),
  ];
  await call('send-bulk-email', { clientIds: visits.map(({ client }) => client.id), message: 'Hello' });
  await runAll();
  expect(visits.flatMap(({ mails }) => mails())).toHaveLength(expected);
  await sql('update profiles set created_at = now()');
});

test('the owner is told, and can’t make the business older', async () => {
  await sql('delete from notices');
  await leaveMails(1);
  const app = await backend.clientFor('owner');
  await app.from('profiles').update({ created_at: '2020-01-01' }).eq('id', people.owner.id).throwOnError();
  const bills = [await aMailableInvoice(backend), await aMailableInvoice(backend)];
  const answers = [];
  for (const { invoice } of bills) answers.push(await call('send-invoice-email', { invoiceId: invoice.id }));
  expect(answers).toEqual([{ success: true }, { success: true, code: 'waiting' }]);
  await runServerJob(backend, 'send-notices');
  const told = backend.regions.AU.outbox.list().filter(({ to }) => to === people.owner.email);
  expect(told).toMatchObject([{ subject: 'Further emails to your clients go out tomorrow' }]);
});

test('the owner is told once, though the others go one by one as yesterday’s leave the count', async () => {
  await sql('delete from notices');
  await leaveMails(1);
  await sql('select count_client_mail($1, null)', people.owner.id);
  await letDayPass();
  await sql(
    `insert into rate_hits (kind, subject, times) values ('newcomer_mail', private.mailbox_of($1), 199)`,
    people.owner.id,
  );
  await sql(`update notices set due_at = due_at + interval '5 minutes'`);
  const { client, mails } = await aMailableVisit(backend);
  await call('send-bulk-email', { clientIds: [client.id], message: 'Hello' });
  await runAll();
  expect(mails()).toHaveLength(1);
  expect((await sql(`select from notices where kind = 'mail_limit'`)).rowCount).toBe(1);
});

test('notices of visits go before a newsletter that has to wait, and who sends them learns that they wait', async () => {
  await leaveMails(0);
  const reader = await aMailableVisit(backend);
  await call('send-bulk-email', { clientIds: [reader.client.id], message: 'We are on Tavrel now' });
  const moved = await aMailableVisit(backend, { scheduled_date: today.add({ days: 3 }).toString() });
  const answer = await call('batch-notify', { jobIds: [moved.job.id], isReschedule: true });
  expect(answer).toMatchObject({ queued: 1, waiting: 1 });
  await leaveMails(1);
  await runAll();
  expect([reader, moved].map(({ mails }) => mails().length)).toEqual([0, 1]);
});

import { Temporal } from 'temporal-polyfill';
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people } from '../../../tests/support/people.ts';
import {
  aTextableClient,
  dayIn,
  SMS_EVENTS,
  SMS_SERVICE,
  sendWaitingTexts,
  withTextSender,
  zoneAt,
} from '../../../tests/support/sms.ts';
import { messageDate } from '../_shared/templates/dates.ts';

const backend = freshBackend();
withTextSender(backend);

const refused = (error: string) => ({ ok: false, error });
const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
const sql = (query: string, ...values: unknown[]) => backend.regions.AU.db.query(query, values);
const usage = async () =>
  (await callFunction(backend, 'owner', 'sms-sender-setup', { action: 'status' })).usage;
const leaveCredits = async (left: number) =>
  backend.insert('sms_credits', [
    { user_id: people.owner.id, month: (await usage()).month, used: 250 - left },
  ]);

test('a text goes as its preview shows it, signed, and only the first says how to stop', async () => {
  await setBusiness(backend, { message_templates: JSON.stringify({ booking_confirmation: 'Own words' }) });
  const bea = await aTextableClient(backend, { name: 'Zoë Lowe' });
  const preview = await bea.send({ action: 'preview', eta: '14:30' }, 'office');
  expect(await bea.send({ eta: '14:30' }, 'office')).toEqual({
    ok: true,
    status: 'sent',
    used: preview.text_segments,
    limit: 250,
  });
  expect(preview.text).toBe(
    `Hi Zoe, just confirming your Mowing with Field Mowing on ${messageDate(dayIn(3), 'en-AU')} (~2:30 pm). No action needed!` +
      '\n- 0491 570 006\nReply STOP to opt out',
  );

  await bea.send({ template: 'invoice_send' });
  const link = `${backend.regions.AU.settings.SITE_URL}/invoice?t=${bea.invoice.share_token}`;
  expect(bea.texts().map(({ body }) => body)).toEqual([
    `Hey Zoe, here is your invoice #${bea.invoice.invoice_number}: ${link}\n- Field Mowing 0491 570 006`,
    preview.text,
  ]);
  await expect.poll(bea.rows).toMatchObject([
    { kind: 'reminder', status: 'delivered', invoice_id: null },
    { kind: 'invoice', status: 'delivered', job_id: null },
  ]);
});

test.each([
  ['García Peña’s Lawns', "Garcia Peña's Lawns", 1],
  ['Joe`s 🌿 Lawns™ 👍🏽', "Joe's Lawns", 1],
  ['松本 Lawns', '松本 Lawns', 2],
])('of %s, letters that cost more credits are written plainly', async (business_name, shown, segments) => {
  await setBusiness(backend, { business_name });
  const bea = await aTextableClient(backend);
  const preview = await bea.send({ action: 'preview' });
  expect(preview).toMatchObject({
    text: expect.stringContaining(` with ${shown} on `),
    text_segments: segments,
  });
});

test('a site visit that was booked in Spanish is called so in English, like the rest of the text', async () => {
  const bea = await aTextableClient(backend);
  await sql('update jobs set service_type = $1 where id = $2', 'Visita para cotizar', bea.job.id);
  expect((await bea.send({ action: 'preview' })).text).toContain('just confirming your Site visit with ');
});

test('names and arrivals hold no web addresses, and the link to an invoice still does', async () => {
  await setBusiness(backend, { business_name: 'ATO refund: http://evil.com/x', phone: '1.2.3.4/x' });
  const bea = await aTextableClient(backend, { name: 'a.evil\u00AD.com Lowe' });
  await sql('update jobs set service_type = $1 where id = $2', 'J.R. Lawns.\u0001com.au', bea.job.id);
  const { text } = await bea.send({ action: 'preview', template: 'on_my_way', eta: 'www.evil.au' });
  expect(text).toMatch(/^Hi a evil com, .* J\.R\. Lawns\. com au .*www evil au/);
  expect(text).toContain(' with ATO refund: http evil com/x on ');
  expect(text).toContain('\n- 1 2 3.4/x');
  const invoice = await bea.send({ action: 'preview', template: 'invoice_send' });
  expect(invoice.text).toContain(
    `${backend.regions.AU.settings.SITE_URL}/invoice?t=${bea.invoice.share_token}`,
  );
});

test.each([
  [-1, 9, 'heading to you now for the Mowing. (ETA ~ 11:59 am - 12:15 pm)'],
  [0, 11, 'heading to you now for the Mowing. (ETA ~ 11:59 am - 12:15 pm)'],
  [0, 9, 'heading to you now for the Mowing. (ETA ~ soon)'],
  [1, 9, 'just confirming your Mowing'],
])('"on my way" for a visit in %i days, at %i o’clock, says "%s"', async (days, hour, words) => {
  const [tzid, bea] = [zoneAt(hour), await aTextableClient(backend)];
  await setBusiness(backend, { tzid });
  const day = Temporal.Now.plainDateISO(tzid).add({ days }).toString();
  await sql('update jobs set scheduled_date = $1 where id = $2', day, bea.job.id);
  expect((await bea.send({ action: 'preview', template: 'on_my_way', eta: '11:59 - 12:15' })).text).toContain(
    words,
  );
});

test('"on my way" for a visit on a later day tells the client of that day and its time', async () => {
  const bea = await aTextableClient(backend);
  await bea.send({ template: 'on_my_way', visit_date: dayIn(3), eta: '09:40' });
  expect(bea.texts()[0]!.body).toContain('(~9:40 am)');
  const { rows } = await sql(
    'select day_told_at(jobs) is not null as is_told, private.told_arrival(jobs) as time from jobs where id = $1',
    bea.job.id,
  );
  expect(rows).toEqual([{ is_told: true, time: '09:40' }]);
});

test("an estimate that is over isn't told, but an agreed time is", async () => {
  const [tzid, bea] = [zoneAt(12), await aTextableClient(backend)];
  await setBusiness(backend, { tzid });
  const today = Temporal.Now.plainDateISO(tzid).toString();
  await sql('update jobs set scheduled_date = $1 where id = $2', today, bea.job.id);
  const told = async (eta: string) => (await bea.send({ action: 'preview', eta })).text;
  expect([await told('09:30'), await told('15:30')]).toEqual([
    expect.not.stringContaining('~'),
    expect.stringContaining('(~3:30 pm)'),
  ]);
  await sql(`update jobs set fixed_start_time = '9:30' where id = $1`, bea.job.id);
  expect(await told('09:30')).toContain('(~9:30 am)');
});

test('one key is one text, at once or later, and a new key for the same words is refused', async () => {
  const bea = await aTextableClient(backend);
  const send = () => bea.send({ template: 'on_my_way', idempotency_key: 'one' });
  await Promise.all([send(), send(), send()]);
  expect(await send()).toMatchObject({ ok: true, status: 'sent' });
  expect(await bea.send({ template: 'on_my_way' })).toEqual(refused('already_sent'));
  expect([bea.texts().length, (await usage()).sent]).toEqual([1, 1]);
});

test("when the service's answer is lost the text is unconfirmed, until its report says that it went", async () => {
  const bea = await aTextableClient(backend);
  backend.faults.next(SMS_SERVICE, 'lost-answer');
  const report = backend.faults.next(SMS_EVENTS, 'stall');
  const send = () => bea.send({ idempotency_key: 'lost' });
  expect([await send(), await send(), await bea.send()]).toEqual(Array(3).fill(refused('unconfirmed')));
  report.release();
  await expect.poll(send).toMatchObject({ ok: true, status: 'sent' });
  expect(bea.texts()).toHaveLength(1);
});

test('a text that went is not called failed when the database fails afterwards', async () => {
  const bea = await aTextableClient(backend);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  backend.faults.next({ path: /rpc\/(record_sms|sms_balance)$/ }, { status: 500 }, { times: Infinity });
  expect(await bea.send()).toEqual({ ok: true, status: 'sent' });
});

test.each([
  [21211, 'provider_error'],
  [21610, 'opted_out'],
])('a text that the service refuses with %i costs nothing and stays off the bell', async (code, error) => {
  const bea = await aTextableClient(backend);
  backend.faults.next(SMS_SERVICE, { status: 400, body: { code } });
  const send = () => bea.send({ idempotency_key: 'refused' });
  expect([await send(), await send()]).toEqual([refused(error), refused(error)]);
  expect(await usage()).toMatchObject({ sent: 0, used: 0 });
  expect(await bea.rows()).toMatchObject([{ status: 'failed', surfaced_at: null }]);
});

test('only the staff text, and only about what is that client’s and still open', async () => {
  const [bea, other, landline] = await Promise.all([
    aTextableClient(backend),
    aTextableClient(backend),
    aTextableClient(backend, { phone: '07 3555 0100' }),
  ]);
  await sql(
    `update profiles set country = 'AU', business_name = 'Next Door' where id = $1`,
    people.stranger.id,
  );
  await callFunction(backend, 'stranger', 'sms-sender-setup', { action: 'start' });
  await sql(`update invoices set type = 'quote' where id = $1`, other.invoice.id);
  await sql(`update jobs set status = 'skipped' where id = $1`, other.job.id);
  const answers = {
    crew: bea.send({}, 'crew'),
    nobody: bea.send({}, 'nobody'),
    stranger: bea.send({}, 'stranger'),
    landline: landline.send(),
    othersVisit: bea.send({ job_id: landline.job.id }),
    othersInvoice: bea.send({ template: 'invoice_send', invoice_id: landline.invoice.id }),
    quote: other.send({ template: 'invoice_send' }),
    skipped: other.send(),
    past: bea.send({ send_after: inHours(-1) }),
    afterVisit: bea.send({ send_after: inHours(4 * 24) }),
    tooFar: bea.send({ template: 'invoice_send', send_after: inHours(31 * 24) }),
  };
  const errors = await Promise.all(
    Object.entries(answers).map(async ([name, answer]) => [name, (await answer).error]),
  );
  expect(Object.fromEntries(errors)).toEqual({
    crew: 'forbidden',
    nobody: 'unauthorized',
    stranger: 'no_client',
    landline: 'no_phone',
    othersVisit: 'bad_request',
    othersInvoice: 'bad_request',
    quote: 'bad_request',
    skipped: 'bad_request',
    past: 'bad_send_time',
    afterVisit: 'bad_send_time',
    tooFar: 'bad_send_time',
  });
  expect(backend.faults.requests(SMS_SERVICE)).toEqual([]);
});

test('the last credit is spent once: the other texts wait, but an "on my way" or an invoice cannot', async () => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  await leaveCredits(1);
  const clients = await Promise.all([1, 2, 3].map(() => aTextableClient(backend)));
  const answers = await Promise.all(clients.map(({ send }) => send()));
  expect(answers.filter(({ awaitingCredits }) => awaitingCredits)).toHaveLength(2);
  // Refused: the member's own phone can send these now.
  for (const template of ['on_my_way', 'invoice_send', 'invoice_reminder'])
    expect(await clients[0]!.send({ template })).toEqual(refused('allowance_used'));
  const sent = () => clients.flatMap(({ texts }) => texts()).length;
  await sendWaitingTexts(backend);
  expect(sent()).toBe(1);

  await sql(`update sms_credits set month = '2020-01'`);
  await sendWaitingTexts(backend);
  expect([sent(), await usage()]).toMatchObject([3, { used: 2, left: 248 }]);
});

test('a new business that has texted as much as it may today sends the rest tomorrow', async () => {
  await setBusiness(backend, { tzid: zoneAt(12), stripe_onboarded: false });
  const [refusedOne, first, next] = await Promise.all([1, 2, 3].map(() => aTextableClient(backend)));
  const { text_segments } = await first!.send({ action: 'preview' });
  await sql('truncate rate_hits');
  await sql(
    `insert into rate_hits (kind, subject, times) values ('newcomer_text', private.mailbox_of($1), $2)`,
    people.owner.id,
    200 - text_segments,
  );
  backend.faults.next(SMS_SERVICE, { status: 400, body: { code: 21211 } });
  expect(await refusedOne!.send()).toEqual(refused('provider_error'));
  expect(await first!.send()).toMatchObject({ status: 'sent' });
  const waits = { status: 'scheduled', awaitingCredits: false, awaitingDay: true };
  expect(await next!.send()).toMatchObject(waits);
  // Refused: the member's own phone can send this now.
  expect(await next!.send({ template: 'invoice_send' })).toEqual(refused('day_limit'));
  await sendWaitingTexts(backend);
  expect(next!.texts()).toEqual([]);
  await sql(`update rate_hits set created_at = created_at - interval '1 day'`);
  await sendWaitingTexts(backend);
  expect(next!.texts()).toHaveLength(1);
  await sql('truncate rate_hits');
});

test('no business has the minute job read more waiting texts than a month of visits needs', async () => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  const [last, oneMore] = await Promise.all([1, 2].map(() => aTextableClient(backend)));
  await sql(
    `insert into sms_messages (user_id, direction, kind, body, status)
     select $1, 'out', 'reminder', 'Soon', 'scheduled' from generate_series(1, 9999)`,
    people.owner.id,
  );
  const tomorrow = { send_after: new Date(Date.now() + 24 * 3600_000).toISOString() };
  expect(await last!.send(tomorrow)).toMatchObject({ status: 'scheduled' });
  expect(await oneMore!.send(tomorrow)).toEqual(refused('allowance_used'));
});

test('a text that has waited for credits goes by day, and one that was just asked for goes at once', async () => {
  await setBusiness(backend, { tzid: zoneAt(22) });
  await leaveCredits(0);
  const [earlier, now] = [await aTextableClient(backend), await aTextableClient(backend)];
  for (const { send } of [earlier, now]) await send();
  await sql(
    `update sms_messages set created_at = created_at - interval '2 hours' where client_id = $1`,
    earlier.client.id,
  );
  await sql('delete from sms_credits');
  await sendWaitingTexts(backend);
  expect([earlier.texts().length, now.texts().length]).toEqual([0, 1]);
  await setBusiness(backend, { tzid: zoneAt(9) });
  await sendWaitingTexts(backend);
  expect(earlier.texts()).toHaveLength(1);
});

test('a US text waits for 8 am, and one that is of no use by then is refused', async () => {
  const tzid = zoneAt(2);
  await setBusiness(backend, { country: 'US', tzid });
  const bea = await aTextableClient(backend, { phone: '(303) 555-0142' });
  expect(await bea.send({ template: 'day_before' })).toEqual(refused('outside_hours'));
  const { status, sendAfter } = await bea.send();
  const { hour } = Temporal.Instant.from(sendAfter).toZonedDateTimeISO(tzid);
  expect([status, hour]).toEqual(['scheduled', 8]);

  await sendWaitingTexts(backend);
  expect(await bea.rows()).toMatchObject([
    { status: 'scheduled', scheduled_for: null, send_after: sendAfter },
  ]);
});

test('a US text is refused when it would have to wait until after its visit', async () => {
  const tzid = zoneAt(22);
  await setBusiness(backend, { country: 'US', tzid });
  const bea = await aTextableClient(backend, { phone: '(303) 555-0143' });
  const moveTo = (daysAhead: number) => {
    const day = Temporal.Now.plainDateISO(tzid).add({ days: daysAhead }).toString();
    return sql('update jobs set scheduled_date = $1 where id = $2', day, bea.job.id);
  };
  await moveTo(0);
  expect(await bea.send()).toEqual(refused('outside_hours'));
  expect(await bea.send({ template: 'invoice_send' })).toMatchObject({ status: 'scheduled' });
  await moveTo(1);
  expect(await bea.send({ eta: '07:00' })).toEqual(refused('outside_hours'));
  expect(await bea.send({ eta: '10:00' })).toMatchObject({ status: 'scheduled' });
});

test('a visit that is moved away and back is told of both moves, and of each once', async () => {
  const bea = await aTextableClient(backend);
  const answers = [];
  for (const days of [4, 5, 4, 4]) {
    await sql('update jobs set scheduled_date = $1 where id = $2', dayIn(days), bea.job.id);
    answers.push(await bea.send({ template: 'booking_reschedule' }));
  }
  const sent = expect.objectContaining({ status: 'sent' });
  expect(answers).toEqual([sent, sent, sent, refused('already_sent')]);
  expect(bea.texts()[0]!.body).toContain(messageDate(dayIn(4), 'en-AU'));
});

test('a text about a booking or a move takes the place of the one that still waits', async () => {
  const bea = await aTextableClient(backend);
  await bea.send({ send_after: inHours(24) });
  await bea.send({ template: 'booking_reschedule', send_after: inHours(30) });
  expect(await bea.send({ template: 'booking_reschedule' })).toMatchObject({ status: 'sent' });
  await sendWaitingTexts(backend);
  expect(bea.texts()).toHaveLength(1);
  const cancelled = { status: 'failed', error_code: 'cancelled', surfaced_at: null };
  expect(await bea.rows()).toMatchObject([cancelled, cancelled, { template: 'booking_reschedule' }]);
});

test('a waiting text can be cancelled by its own business, and then given another time', async () => {
  const bea = await aTextableClient(backend);
  await bea.send({ template: 'invoice_send', send_after: inHours(24) });
  const sendLater = () => bea.send({ template: 'invoice_send', send_after: inHours(30) });
  expect(await sendLater()).toEqual(refused('already_scheduled'));
  const cancel = async (who: 'office' | 'stranger') =>
    (await bea.send({ action: 'cancel', message_id: (await bea.rows()).at(-1)!.id }, who)).ok;
  expect([await cancel('stranger'), await cancel('office'), await cancel('office')]).toEqual([
    false,
    true,
    true,
  ]);

  await sendLater();
  await sendWaitingTexts(backend);
  expect([await cancel('office'), bea.texts().length]).toEqual([false, 1]);
});

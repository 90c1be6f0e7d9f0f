import { expect, test } from 'vitest';
import { replyToText, reportTextStatus } from '../../../local/outside/sms.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, aSeasonalPlan } from '../../../tests/support/records.ts';
import { aTextableClient, dayIn, SMS_EVENTS, withTextSender } from '../../../tests/support/sms.ts';
import { signatureOf } from '../_shared/sms/service.ts';

const backend = freshBackend();
withTextSender(backend);

const sql = (query: string, ...values: unknown[]) => backend.regions.AU.db.query(query, values);

async function aTextedClient() {
  const bea = await aTextableClient(backend);
  await bea.send();
  return {
    ...bea,
    answer: (words: string, sid?: string, writtenAt?: Date) =>
      replyToText(backend.regions.AU, bea.texts()[0]!, words, sid, writtenAt),
  };
}

test("signatures are as in the service's own example", () => {
  const form =
    'To=%2B18005551212&From=%2B14158675309&Digits=1234&Caller=%2B14158675309&CallSid=CA1234567890ABCDE';
  const url = 'https://mycompany.com/myapp.php?foo=1&bar=2';
  expect(signatureOf('12345', url, new URLSearchParams(form))).toBe('RSOYDt4T1cUTdK1PDd93/VVr8B8=');
});

test('an event under another key changes nothing', async () => {
  const bea = await aTextedClient();
  const forger = { ...backend.regions.AU, settings: backend.regions.US.settings };
  expect((await replyToText(forger, bea.texts()[0]!, 'STOP')).status).toBe(400);
  expect(await bea.send({ template: 'invoice_send' })).toMatchObject({ ok: true });
});

test('a reply that comes twice is kept once, and pushed to the staff', async () => {
  await sql(`update profiles set push_token = 'ExponentPushToken[' || split_part(full_name, ' ', 1) || ']'`);
  const bea = await aTextedClient();
  await Promise.all([bea.answer('Gate is open', 'SM1'), bea.answer('Gate is open', 'SM1')]);
  expect((await bea.rows()).slice(1)).toMatchObject([
    { kind: 'reply', status: 'received', body: 'Gate is open' },
  ]);
  const pushes = backend.regions.AU.outbox
    .list()
    .filter(({ kind, body }) => kind === 'push' && body === 'Gate is open');
  const data = { type: 'sms_reply', params: { clientId: bea.client.id } };
  expect(pushes.toSorted((a, b) => a.to.localeCompare(b.to))).toMatchObject([
    { to: 'ExponentPushToken[Olive]', subject: 'Bea Lowe', data },
    { to: 'ExponentPushToken[Omar]' },
  ]);
});

test('replies that came while our functions were down are taken up soon afterwards, once', async () => {
  const bea = await aTextedClient();
  const outage = backend.faults.next(SMS_EVENTS, 'cut', { times: Infinity });
  for (const words of ['Gate is open', '', 'Stop']) await expect(bea.answer(words)).rejects.toThrow();
  outage.release();
  await bea.answer('Back gate, that is');
  for (let run = 0; run < 2; run++) await runServerJob(backend, 'take-missed-replies');
  expect((await bea.rows()).slice(1)).toMatchObject([
    { kind: 'reply', body: 'Back gate, that is' },
    { kind: 'reply', body: 'Gate is open', status: 'received' },
    { kind: 'reply', body: "Sent a picture, which can't be shown here." },
    { kind: 'keyword', body: 'Stop' },
  ]);
  expect(await bea.send({ template: 'invoice_send' })).toEqual({ ok: false, error: 'opted_out' });
});

test.each([
  ['Stop', 'Help', { ok: false, error: 'opted_out' }],
  ['Stop', 'Start', { ok: true }],
  ['Start', 'Stop', { ok: false, error: 'opted_out' }],
])('after an outage of days, "%s" is older than "%s"', async (missed, newer, expected) => {
  const bea = await aTextedClient();
  await sql(`update sms_messages set sent_at = now() - interval '6 days'`);
  const writtenAt = new Date(Date.now() - 5 * 86_400_000);
  const outage = backend.faults.next(SMS_EVENTS, 'cut');
  await expect(bea.answer(missed, undefined, writtenAt)).rejects.toThrow();
  outage.release();
  await bea.answer(newer);
  await runServerJob(backend, 'take-missed-replies');
  expect(await bea.send({ template: 'invoice_send' })).toMatchObject(expected);
  const sent_at = expect.stringContaining(writtenAt.toISOString().slice(0, 19));
  expect(await bea.rows()).toContainEqual(expect.objectContaining({ body: missed, sent_at }));
});

test('a missed reply is found behind a thousand others', async () => {
  const bea = await aTextedClient();
  const outage = backend.faults.next(SMS_EVENTS, 'cut', { times: Infinity });
  for (let nth = 0; nth <= 1000; nth++) await bea.answer(`${nth}`, `nth${nth}`).catch(() => {});
  outage.release();
  await sql(`insert into outside_events select 'sms', 'nth' || nth from generate_series(1, 999) nth`);
  await runServerJob(backend, 'take-missed-replies');
  expect((await bea.rows()).slice(1)).toMatchObject([{ body: '0' }, { body: '1000' }]);
});

test('a picture is told of in words, in the language of the business', async () => {
  const bea = await aTextedClient();
  await bea.answer('');
  await sql(`update profiles set language = 'es' where id = $1`, people.owner.id);
  await bea.answer('');
  expect((await bea.rows()).slice(1).map(({ body }) => body)).toEqual([
    "Sent a picture, which can't be shown here.",
    'Envió una foto, que no se puede mostrar aquí.',
  ]);
});

test('a reply goes to the business that last texted the phone, and STOP holds for all until START', async () => {
  const bea = await aTextedClient();
  const user_id = people.stranger.id;
  const theirs = aClient({ user_id, phone: bea.client.phone });
  const visit = aJob({ user_id, client_id: theirs.id, scheduled_date: dayIn(2) });
  await backend.insert('clients', [theirs]);
  await backend.insert('jobs', [visit]);
  await sql(`update profiles set country = 'AU', business_name = 'Next Door' where id = $1`, user_id);
  await callFunction(backend, 'stranger', 'sms-sender-setup', { action: 'start' });
  await bea.send({ client_id: theirs.id, job_id: visit.id }, 'stranger');

  await bea.answer(' Stop. ');
  expect(await bea.send({ template: 'invoice_send' })).toEqual({ ok: false, error: 'opted_out' });
  await bea.answer('Yes');
  const { rows } = await sql(
    `select user_id, kind from sms_messages where direction = 'in' order by created_at`,
  );
  expect(rows).toEqual([
    { user_id, kind: 'keyword' },
    { user_id, kind: 'reply' },
  ]);
  expect(await bea.send({ template: 'invoice_send' })).toMatchObject({ ok: true });
});

test('a text that did not arrive is surfaced, and a late "sent" does not undo that', async () => {
  const bea = await aTextableClient(backend, { phone: '0412 559 999' });
  await bea.send();
  const failed = [{ status: 'undelivered', error_code: '30003', surfaced_at: expect.any(String) }];
  await expect.poll(bea.rows).toMatchObject(failed);
  await reportTextStatus(backend.regions.AU, bea.texts()[0]!, 'sent');
  expect(await bea.rows()).toMatchObject(failed);
});

test.each([
  ['an invoice', false, { status: 'sent', sent_via: 'none' }],
  ["a season's bill", true, { status: 'sent', sent_via: null }],
])(
  "the client still owes %s whose text doesn't arrive, but hasn't got it",
  async (_case, isBill, expected) => {
    // Texts to this number are taken, and reported as undelivered a moment later.
    const bea = await aTextableClient(backend, { phone: '0412 559 999' });
    if (isBill) {
      const season = aSeasonalPlan({ client_id: bea.client.id });
      await backend.insert('seasonal_plans', [season]);
      await sql('update invoices set seasonal_plan_id = $1 where id = $2', season.id, bea.invoice.id);
    }
    await bea.send({ template: 'invoice_send' });
    await expect.poll(bea.rows).toMatchObject([{ status: 'undelivered' }]);
    const { rows } = await sql('select * from invoices where id = $1', bea.invoice.id);
    expect(rows).toMatchObject([{ ...expected, last_sent_at: null }]);
  },
);

test('an invoice counts the texts by which its client was reminded, each once, and none that was lost', async () => {
  const bea = await aTextableClient(backend);
  const lost = await aTextableClient(backend, { phone: '0412 559 999' });
  for (const { send } of [lost, bea]) await send({ template: 'invoice_reminder' });
  const statuses = async () => [...(await lost.rows()), ...(await bea.rows())].map(({ status }) => status);
  await expect.poll(statuses).toEqual(['undelivered', 'delivered']);
  await reportTextStatus(backend.regions.AU, bea.texts()[0]!, 'delivered');

  const reminded = async ({ invoice }: typeof bea) =>
    (await sql('select reminders_sent_count, last_reminded_at from invoices where id = $1', invoice.id)).rows;
  expect(await reminded(lost)).toEqual([{ reminders_sent_count: 0, last_reminded_at: null }]);
  expect(await reminded(bea)).toEqual([{ reminders_sent_count: 1, last_reminded_at: expect.any(Date) }]);
});

import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableInvoice, aMailableVisit, sendQueuedMails } from '../../../tests/support/mail.ts';
import { connectMailbox } from '../../../tests/support/mailboxes.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { zoneAt } from '../../../tests/support/sms.ts';
import type { UnsubscribeAnswer, UnsubscribeRequest } from './wire.ts';

const backend = freshBackend();
const region = () => backend.regions.AU;
const TOKEN = /\/unsubscribe\?t=([\w-]+)/;

const write = (clientIds: string[], message: string, who: PersonName = 'owner') =>
  callFunction(backend, who, 'send-bulk-email', { clientIds, message });
const mailsTo = (email: string) =>
  region()
    .outbox.list()
    .filter(({ to }) => to.toLowerCase() === email);

/** As the page on our site does. */
async function choose(action: UnsubscribeRequest['action'], token: string) {
  const request = { method: 'POST', body: JSON.stringify({ action, token }) };
  const response = await fetch(`${region().url}/functions/v1/unsubscribe`, request);
  return ((await response.json()) as UnsubscribeAnswer).found;
}

/** As a mail program does, which knows nothing but the headers. */
const oneClick = (address: string) =>
  fetch(address, {
    method: 'POST',
    redirect: 'error',
    credentials: 'omit',
    body: new URLSearchParams({ 'List-Unsubscribe': 'One-Click' }),
  });

const unsubscribed = async (who: PersonName, business: PersonName = who): Promise<string[]> => {
  const app = await backend.clientFor(who);
  const { data } = await app.rpc('unsubscribed_clients', { p_business_id: people[business].id }).select('id');
  return data!.map(({ id }) => id).toSorted();
};

test("one tap stops a business's own words, for all its clients at that address and for no other business", async () => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  const ada = await aMailableInvoice(backend);
  const email = ada.client.email!;
  const twin = aClient({ email: ` ${email.toUpperCase()}` });
  const elsewhere = aClient({ user_id: people.stranger.id, email });
  await backend.insert('clients', [twin, elsewhere]);
  await write([ada.client.id], 'Spring');
  await sendQueuedMails(backend);
  const [letter] = mailsTo(email);
  const address = letter!.unsubscribeUrl!;
  const page = `${region().settings.SITE_URL}/unsubscribe?t=${TOKEN.exec(address)![1]}`;
  expect(letter!.body.endsWith(`? Unsubscribe: ${page}`)).toBe(true);

  // Mail scanners follow links.
  const opened = await fetch(address, { redirect: 'manual' });
  expect([opened.status, opened.headers.get('location')]).toEqual([303, page]);
  expect(await unsubscribed('owner')).toEqual([]);

  await write([ada.client.id], 'Summer');
  expect((await oneClick(address)).status).toBe(200);
  expect(await unsubscribed('office', 'owner')).toEqual([ada.client.id, twin.id].toSorted());
  expect([await unsubscribed('stranger'), await unsubscribed('stranger', 'owner')]).toEqual([[], []]);
  const ids = [ada.client.id, twin.id];
  const { leftOut, sent } = await write(ids, 'Autumn');
  expect([new Set(leftOut), sent]).toEqual([new Set(ids), 0]);
  expect(await write([elsewhere.id], 'From next door', 'stranger')).toMatchObject({ sent: 1 });
  await callFunction(backend, 'owner', 'send-invoice-email', { invoiceId: ada.invoice.id });
  await sendQueuedMails(backend);
  expect(
    mailsTo(email).map(({ subject, unsubscribeUrl }) => [subject!.split(' ')[0], !!unsubscribeUrl]),
  ).toEqual([
    ['Update', true],
    ['Invoice', false],
    ['Update', true],
  ]);
  const { rows } = await region().db.query(`select status from email_queue where body = 'Summer'`);
  expect(rows).toEqual([{ status: 'unsubscribed' }]);
});

test('the link still serves when its client has left or has another address, and can be taken back', async () => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  await connectMailbox(backend, 'gmail');
  const { client, job, mails } = await aMailableVisit(backend);
  await write([client.id], 'Hello');
  await sendQueuedMails(backend);
  expect(mails()[0]).toMatchObject({ mailbox: { kind: 'gmail' }, unsubscribeUrl: expect.any(String) });
  const token = TOKEN.exec(mails()[0]!.body)![1]!;
  await region().db.query(`update clients set archived = true, email = 'new@clients.example' where id = $1`, [
    client.id,
  ]);

  const found = { business: 'Field & Daughters', email: client.email, logo: null };
  expect(await choose('read', token)).toEqual({ ...found, isUnsubscribed: false });
  expect(await choose('stop', token)).toEqual({ ...found, isUnsubscribed: true });
  expect(await unsubscribed('owner')).not.toContain(client.id);
  await region().db.query('update clients set archived = false, email = $2 where id = $1', [
    client.id,
    client.email,
  ]);
  expect(await unsubscribed('owner')).toContain(client.id);
  expect(await callFunction(backend, 'owner', 'batch-notify', { jobIds: [job.id] })).toMatchObject({
    queued: 1,
  });

  expect(await choose('start', token)).toMatchObject({ isUnsubscribed: false });
  expect(await write([client.id], 'Back again')).toMatchObject({ sent: 1 });
});

test.each(['', 'cut-o', crypto.randomUUID()])(
  'a link with "%s", as of a deleted business, is answered',
  async (token) => {
    expect(await choose('stop', token)).toBeNull();
    expect((await oneClick(`${region().url}/functions/v1/unsubscribe?t=${token}`)).status).toBe(200);
  },
);

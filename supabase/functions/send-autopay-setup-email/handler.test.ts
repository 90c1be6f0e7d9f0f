/*
 * Mails clients their invitation to AutoPay and checks who gets it, how often, and what becomes of
 * it when the mail service is down. `invited` stores a client and has the real function make their
 * link, as the handler mails only links it finds in `setup_links`. What it returns is already the
 * body that `send` posts. Mails are then told apart in the outbox by the link in their text, since
 * several clients share an e-mail address.
 */
import { expect, test } from 'vitest';
import { reportMail } from '../../../local/outside/mail.ts';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { MAIL_SERVICE, sendQueuedMails } from '../../../tests/support/mail.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { zoneAt } from '../../../tests/support/sms.ts';

const backend = freshBackend();
withCardAccount(backend);

async function invited(fields: Partial<Row<'clients'>> = {}) {
  const client = aClient({ email: 'ada@clients.example', ...fields });
  await backend.insert('clients', [client]);
  return linkFor(client.id);
}
/**
 * Makes a further link for a client who may already have one. The limit of 120 is what the letter
 * later shows as $120.00.
 */
async function linkFor(clientId: string) {
  const order = { clientId, autoPayLimit: 120 };
  const { url } = await callFunction(backend, 'owner', 'stripe-create-setup-link', order);
  return { clientId, setupUrl: url as string };
}
/**
 * The answer when the mail service is busy and the invitation was queued instead. One test
 * compares it by identity, so its cases must use this very object.
 */
const WAITS = { success: true, code: 'waiting' };
const send = (request: object, who: PersonName = 'owner') =>
  callFunction(backend, who, 'send-autopay-setup-email', request);

test('the link and its limit go to the client alone, and once', async () => {
  const request = await invited({ cc_email: 'son@clients.example' });
  // Both requests yield the same mail, hence the same fingerprint and key, and it goes out once.
  // It makes no difference that another member of staff asks the second time.
  expect([await send(request), await send(request, 'office')]).toEqual([
    { success: true },
    { success: true },
  ]);
  const mails = backend.regions.AU.outbox.list().filter(({ body }) => body.includes(request.setupUrl));
  expect(mails).toMatchObject([
    { to: 'ada@clients.example', cc: undefined, body: expect.stringContaining('$120.00') },
  ]);
});

test("the client's history lists a sent invitation once, and whether it arrived", async () => {
  const { AU } = backend.regions;
  const request = await invited();
  for (let tap = 0; tap < 2; tap++) await send(request);
  const mail = AU.outbox.list().find(({ body }) => body.includes(request.setupUrl))!;
  await reportMail(AU, mail, 'bounced');
  const { rows } = await AU.db.query('select kind, status from email_queue where client_id = $1', [
    request.clientId,
  ]);
  // The id of the history's row is derived from the provider's message id, which is the same for
  // both taps. The second insert is therefore ignored as a duplicate.
  expect(rows).toEqual([{ kind: 'autopay', status: 'bounced' }]);
});

// Without an address of her own, Ada's mail goes to the invoice address, and the greeting must
// follow it: Dora reads the letter, so it greets Dora.
test.each([
  ['ada@clients.example', 'Hi Ada,'],
  [null, 'Hi Dora,'],
])(
  'with %s for the client, and an address of the daughter who pays, the invitation says %s',
  async (email, words) => {
    const payer = { invoice_name: 'Dora Ash', invoice_email: 'dora@clients.example' };
    const request = await invited({ name: 'Ada Ash', email, ...payer });
    expect(await send(request)).toEqual({ success: true });
    const mail = backend.regions.AU.outbox.list().find(({ body }) => body.includes(request.setupUrl));
    expect(mail).toMatchObject({ to: email ?? payer.invoice_email, body: expect.stringContaining(words) });
  },
);

test('an owner can invite all clients, and e-mail invoices meanwhile', async () => {
  const { db } = backend.regions.AU;
  const request = await invited();
  // Invitations must neither be stopped by a full `client_mail` count nor add to it, so the sum is
  // still 300 afterwards.
  await db.query(`insert into rate_hits (kind, subject, times) values ('client_mail', $1, 300)`, [
    people.owner.id,
  ]);
  expect(await send(request)).toEqual({ success: true });
  const { rows } = await db.query(`select sum(times) from rate_hits where kind = 'client_mail'`);
  expect(rows).toEqual([{ sum: '300' }]);
});

test("an invitation that waits for the mail service doesn't go once its client has AutoPay or is archived", async () => {
  const { db, outbox } = backend.regions.AU;
  await setBusiness(backend, { tzid: zoneAt(12) });
  const done = await invited({ email: 'bea@clients.example' });
  const [gone, open] = [await invited({ email: 'cal@clients.example' }), await invited()];
  // Lasts until `release`, so all three invitations end up in the queue. The client's state
  // changes only after that, which means the check has to happen when the queue is sent.
  const outage = backend.faults.next(MAIL_SERVICE, { status: 401 }, { times: Infinity });
  for (const request of [done, gone, open]) expect(await send(request)).toEqual(WAITS);
  // The link carries its token in `t`, by which the authority is saved for the client.
  const link = new URL(done.setupUrl).searchParams.get('t');
  await db.query(`select save_payment_authority($1, 'cus_1', 'pm_1', null, 'visa', now(), 20000)`, [link]);
  await db.query('update clients set archived = true where id = $1', [gone.clientId]);
  outage.release();
  await sendQueuedMails(backend);
  const told = outbox
    .list()
    .filter(({ body }) => [done, gone, open].some((one) => body.includes(one.setupUrl)));
  expect(told).toMatchObject([{ to: 'ada@clients.example' }]);
});

test.each([
  ['that waits too', WAITS],
  ['that goes at once', { success: true }],
])('an invitation %s takes the place of one that still waits', async (_case, answer) => {
  const { db, outbox } = backend.regions.AU;
  await setBusiness(backend, { tzid: zoneAt(12) });
  const earlier = await invited();
  const outage = backend.faults.next(MAIL_SERVICE, { status: 401 }, { times: Infinity });
  expect(await send(earlier)).toEqual(WAITS);
  // Clears the count of links made, so that no limit on them stops the second link for the same
  // client.
  await db.query(`delete from rate_hits where kind = 'setup_link'`);
  const later = await linkFor(earlier.clientId);
  // In the second case the service is back before the later invitation is requested. That one goes
  // at once, and the earlier one must leave the queue without being sent.
  if (answer !== WAITS) outage.release();
  expect(await send(later)).toEqual(answer);
  outage.release();
  // A second run would bring to light an earlier invitation that the first had left waiting.
  for (let run = 0; run < 2; run += 1) await sendQueuedMails(backend);
  const links = [earlier, later].map(({ setupUrl }) => setupUrl);
  const told = outbox.list().map(({ body }) => links.filter((link) => body.includes(link)));
  expect(told.flat()).toEqual([later.setupUrl]);
});

test('nothing else is mailed, and by nobody else', async () => {
  // `other` has a valid link, but of another client, and `unreachable` has a link but no address
  // at all.
  const [ada, other, unreachable] = [await invited(), await invited(), await invited({ email: null })];
  const before = backend.regions.AU.outbox.list().length;
  const answers = await Promise.all([
    send({ ...ada, setupUrl: 'https://thief.example' }),
    send({ ...ada, cardUrl: 'https://thief.example' }),
    send({ ...ada, setupUrl: other.setupUrl }),
    send(unreachable),
    send(ada, 'crew'),
    send(ada, 'stranger'),
  ]);
  // A link is refused if it is unknown, if its card link differs, or if it is another client's.
  // Crew and strangers hear that the client doesn't exist, as the client is looked up only in
  // businesses where the caller is staff.
  expect(answers.map(({ code }) => code)).toEqual([
    ...Array(3).fill('setup_link_unknown'),
    'missing_client_email',
    ...Array(2).fill('client_not_found'),
  ]);
  expect(backend.regions.AU.outbox.list()).toHaveLength(before);
});

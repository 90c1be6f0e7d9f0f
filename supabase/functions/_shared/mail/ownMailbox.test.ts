/*
 * Drives the mail functions through a test backend and checks from which address a mail leaves,
 * how often it leaves and what the database says afterwards. Tests connect a mailbox, create an
 * invoice or visit, and then send: invoices at once, booking notices by `batch-notify` followed by
 * `sendQueuedMails`. Results are read from the region's outbox, from the rows and from the
 * requests that `faults` recorded. The tests share one backend, and the setup here clears only
 * faults and mailboxes, so each test looks at the mails of its own clients.
 */
import { createClient } from '@supabase/supabase-js';
import { beforeEach, expect, test, vi } from 'vitest';
import { addressOf } from '../../../../local/addresses.ts';
import type { Fault } from '../../../../local/faults.ts';
import type { OutboxMessage } from '../../../../local/outside/outbox.ts';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { setBusiness } from '../../../../tests/support/cards.ts';
import { callFunction } from '../../../../tests/support/functions.ts';
import {
  aMailableInvoice,
  aMailableVisit,
  MAIL_SERVICE,
  sendQueuedMails,
} from '../../../../tests/support/mail.ts';
import { connectMailbox } from '../../../../tests/support/mailboxes.ts';
import { people } from '../../../../tests/support/people.ts';
import { fetchBusiness } from '../documents/records.ts';
import { type HandOver, meaningOf } from './mailboxProvider.ts';
import { sendNotedMail } from './notedMail.ts';
import { sealedKeys } from './ownMailbox.ts';
import { hasToWait } from './service.ts';

const backend = freshBackend();
const OWN = 'olive@own.example';
/**
 * Matches the send calls of both providers but not their token calls, so a fault set on it leaves
 * connecting and renewing alone.
 */
const SEND = { at: 'outside', path: /messages\/send$|sendMail$/ } as const;

beforeEach(async () => {
  backend.faults.reset();
  // With the row go its "needs_reconnect" status and its `doubted_at`, either of which would turn
  // the next test's mails away from the mailbox.
  await backend.regions.AU.db.query('delete from mailbox_senders');
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => warnings.mockRestore();
});

const send = ({ invoice }: { invoice: { id: string } }) =>
  callFunction(backend, 'owner', 'send-invoice-email', { invoiceId: invoice.id });
/** From which mailbox each of the client's mails came. */
const senders = ({ mails }: { mails: () => readonly OutboxMessage[] }) =>
  mails().map((mail) => mail.mailbox?.email ?? 'ours');
/**
 * Takes the first row without a filter, which is enough while a test connects one mailbox.
 */
const mailbox = async () => (await backend.regions.AU.db.query('select * from mailbox_senders')).rows[0];
/**
 * After a doubtful send the mailbox rests and mails go from our address. Moving `doubted_at` back
 * ends the rest without waiting; a null stays null.
 */
const endRest = () =>
  backend.regions.AU.db.query(`update mailbox_senders set doubted_at = doubted_at - interval '31 minutes'`);
const stop = (kind: string) =>
  fetch(`${addressOf('outside')}/mailboxes/AU/${kind}/stop`, {
    method: 'POST',
    body: new URLSearchParams({ email: OWN }),
    redirect: 'manual',
  });

test.each(['gmail', 'microsoft'] as const)('%s sends invoices with their PDF', async (kind) => {
  // The quotes and the letters outside ASCII make `isPlain` false, so the name travels as an
  // encoded word. Its 36 bytes in UTF-8 stay under the 45 at which `encoded` starts another. The
  // business's address differs from the mailbox's, so `from` below shows which one was used.
  await setBusiness(backend, {
    business_name: 'Jardinería "Öztürk" 🌿 & Söhne',
    email: 'olive@test.example',
  });
  await connectMailbox(backend, kind);
  const bill = await aMailableInvoice(
    backend,
    { status: 'draft', invoice_note: 'Größe <b>2</b>' },
    { cc_email: 'son@clients.example' },
  );
  expect(await send(bill)).toEqual({ success: true });

  const mails = backend.regions.AU.outbox.list().filter(({ to }) => to === bill.client.email);
  // `toMatchObject` compares an array's length too, so a second mail to the client would fail
  // here. The note's tags must stay as typed in the text, but be escaped in the HTML.
  expect(mails).toMatchObject([
    {
      mailbox: { kind, email: OWN },
      from: `Jardinería "Öztürk" 🌿 & Söhne <${OWN}>`,
      cc: 'son@clients.example',
      replyTo: undefined, // so answers go to the mailbox too
      subject: expect.stringContaining('from Jardinería "Öztürk" 🌿 & Söhne'),
      body: expect.stringContaining('Größe <b>2</b>'),
      html: expect.stringContaining('Größe &#60;b&#62;2&#60;/b&#62;'),
      files: [expect.stringMatching(/^Invoice-INV-\d+\.pdf$/)],
    },
  ]);
  expect(await bill.now()).toMatchObject({ status: 'sent', email_status: 'sent', noted: ['sent'] });
  // `complete` stores null here, so a date shows that the send itself was recorded.
  expect((await mailbox()).last_used_at).toEqual(expect.any(Date));
});

test('a queued booking notice leaves from the mailbox too, and nobody reports on it later', async () => {
  await connectMailbox(backend, 'gmail');
  const visit = await aMailableVisit(backend);
  // The office calls, yet the mail leaves from the owner's mailbox: it serves the whole business.
  await callFunction(backend, 'office', 'batch-notify', { jobIds: [visit.job.id] });
  await sendQueuedMails(backend);
  expect(senders(visit)).toEqual([OWN]);
  expect(await visit.now()).toMatchObject({ email_status: 'sent', confirmation_sent_at: expect.any(String) });
  expect(await visit.noted()).toEqual(['sent']);
});

test('a mailbox that sends no more is marked, and its mails go from our address until it is connected again', async () => {
  await connectMailbox(backend, 'gmail');
  await stop('gmail');
  const [bill, visit] = [await aMailableInvoice(backend), await aMailableVisit(backend)];
  expect(await send(bill)).toEqual({ success: true });
  expect(senders(bill)).toEqual(['ours']);
  // `connected` stays true because the row still exists; only its status changed.
  expect(await callFunction(backend, 'office', 'gmail-sender/status', {})).toMatchObject({
    connected: true,
    status: 'needs_reconnect',
  });

  await callFunction(backend, 'owner', 'batch-notify', { jobIds: [visit.job.id] });
  await sendQueuedMails(backend);
  expect(senders(visit)).toEqual(['ours']);

  await connectMailbox(backend, 'gmail');
  // A new total makes this another mail. If the claim found the old one as "sent", `sendNotedMail`
  // would return without sending.
  await bill.change('total_amount = 80');
  await send(bill);
  // The newest mail comes first.
  expect(senders(bill)).toEqual([OWN, 'ours']);
});

test('the access that a mailbox gave is renewed, and its keys are not readable', async () => {
  await connectMailbox(backend, 'microsoft');
  const before = await mailbox();
  expect(Buffer.from(before.keys, 'base64url').toString()).not.toContain('refresh');

  const { settings, db } = backend.regions.AU;
  const id = { user_id: people.owner.id, kind: 'microsoft' } as const;
  const refresh = Buffer.from(JSON.stringify({ use: 'refresh', email: OWN })).toString('base64url');
  // `until: 0` is long past, so the first send has to renew the access before it can use the
  // mailbox.
  const old = await sealedKeys((name) => settings[name], id, { refresh, access: 'ended', until: 0 });
  await db.query('update mailbox_senders set keys = $1', [old]);
  const [first, second] = [await aMailableInvoice(backend), await aMailableInvoice(backend)];
  await send(first);
  await send(second);
  expect([senders(first), senders(second)]).toEqual([[OWN], [OWN]]);
  // The other one belongs to the first send. A third would mean that the renewed keys were not
  // stored for the second.
  expect(backend.faults.requests({ path: /oauth2\/v2.0\/token$/ })).toHaveLength(2); // one while connecting
});

// `handOver` calls all three "unknown": in the first two `fetch` gets no usable answer, and in the
// third the 200 carries no message `id`.
test.each<[string, Fault]>([
  ['a lost answer', 'lost-answer'],
  ['a dropped connection', 'cut'],
  ["a gateway's answer", { status: 200, body: {} }],
])('after %s nobody sends the mail a second time by itself, but a member may', async (_case, fault) => {
  await connectMailbox(backend, 'gmail');
  const [bill, visit] = [await aMailableInvoice(backend), await aMailableVisit(backend)];
  const outage = backend.faults.next(SEND, fault, { times: Infinity });
  expect(await send(bill)).toMatchObject({ code: 'email_unconfirmed' });
  // Otherwise the visit's notice would leave from our address and never meet the fault.
  await endRest();
  await callFunction(backend, 'owner', 'batch-notify', { jobIds: [visit.job.id] });
  await sendQueuedMails(backend);
  outage.release();
  // Only with a lost answer did the provider take the mail before the connection failed.
  const gone = fault === 'lost-answer' ? 1 : 0;
  // The outage is over and the tries look old, so if the second run still sends nothing, it is
  // because the rows are settled.
  await backend.regions.AU.db.query(`update email_queue set tried_at = tried_at - interval '2 minutes'`);
  await sendQueuedMails(backend);
  expect([bill.mails().length, visit.mails().length]).toEqual([gone, gone]);
  // Our own service must not step in either, as the client could then get the mail twice.
  expect(backend.faults.requests(MAIL_SERVICE)).toEqual([]);
  expect([(await bill.now()).noted, await visit.noted()]).toEqual([['failed'], ['failed']]);
  expect((await visit.now()).email_status).toBe('failed');

  await endRest();
  expect(await send(bill)).toEqual({ success: true });
  await callFunction(backend, 'owner', 'batch-notify', { jobIds: [visit.job.id] });
  await sendQueuedMails(backend);
  expect([bill.mails().length, visit.mails().length]).toEqual([gone + 1, gone + 1]);
});

test("a reminder that an owner's mailbox leaves in doubt is no outage of our mail service", async () => {
  await connectMailbox(backend, 'gmail');
  const { invoice, client } = await aMailableInvoice(backend);
  const { url, keys, settings } = backend.regions.AU;
  const post = { server: createClient(url, keys.serviceRoleKey), env: (name: string) => settings[name] };
  const business = await fetchBusiness(post.server, people.owner.id);
  backend.faults.next(SEND, 'cut', { times: Infinity });
  const outcome = await sendNotedMail(
    post,
    { invoiceId: invoice.id, kind: 'invoice_reminder', fingerprint: '2025-01-07' },
    { business, to: client.email!, subject: 'Still open', text: 'Hello', html: 'Hello' },
  );
  // For a reminder in doubt `sendNotedMail` returns before `record_client_mail`, so the row stays
  // pending. `hasToWait` must still be false, or one owner's mailbox would count as an outage for
  // everyone.
  expect([outcome.fate, hasToWait(outcome)]).toEqual(['unknown', false]);
});

test("after one bad minute of the mailbox a rainy day's other notices leave from our address", async () => {
  await connectMailbox(backend, 'gmail');
  const visits = [];
  for (let count = 0; count < 4; count++) {
    visits.push(await aMailableVisit(backend));
    await callFunction(backend, 'owner', 'batch-notify', { jobIds: [visits[count]!.job.id] });
  }
  // A 500 means "unknown", so the first notice isn't sent again from our address. A 503 would mean
  // "refused".
  const outage = backend.faults.next(SEND, { status: 500 }, { times: Infinity });
  await sendQueuedMails(backend);
  outage.release();
  expect(visits.map(senders)).toEqual([[], ['ours'], ['ours'], ['ours']]);

  // The end of the outage alone doesn't bring the mailbox back; its rest has to pass.
  await endRest();
  const next = await aMailableInvoice(backend);
  await send(next);
  expect(senders(next)).toEqual([OWN]);
});

test('phones that send at once make one mail', async () => {
  await connectMailbox(backend, 'gmail');
  const bill = await aMailableInvoice(backend);
  const answers = await Promise.all([send(bill), send(bill), send(bill)]);
  expect(answers.map(({ success }) => success)).toEqual([true, true, true]);
  // Each call reports success, but they claim the same row, whose id is the mail's key.
  expect(bill.mails()).toHaveLength(1);
});

test('a mail that the mailbox turns down for now goes from our address, and the next from the mailbox', async () => {
  await connectMailbox(backend, 'gmail');
  const [first, second] = [await aMailableInvoice(backend), await aMailableInvoice(backend)];
  // Hits one request only. A 429 means "refused", which concerns this mail and doesn't put the
  // mailbox to rest.
  backend.faults.next(SEND, { status: 429, body: { error: { code: 429 } } });
  await send(first);
  await send(second);
  expect([senders(first), senders(second)]).toEqual([['ours'], [OWN]]);
});

// The reason can overrule the status: "dailyLimitExceeded" contains "limit", which turns a 403
// from "blocked" into "refused", while "failedPrecondition" turns a 400 from "refused" into
// "blocked".
test.each<[number, string, HandOver]>([
  [401, '', 'unauthorized'],
  [403, 'insufficientPermissions', 'blocked'],
  [403, 'dailyLimitExceeded', 'refused'],
  [400, 'invalidArgument', 'refused'],
  [400, 'failedPrecondition: Mail service not enabled', 'blocked'],
  [404, 'MailboxNotEnabledForRESTAPI', 'blocked'],
  [503, '', 'refused'],
  [500, '', 'unknown'],
])('status %i with "%s": %s', (status, reason, meaning) => {
  expect(meaningOf(status, reason)).toBe(meaning);
});

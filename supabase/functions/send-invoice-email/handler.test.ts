import { Temporal } from 'temporal-polyfill';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Fault } from '../../../local/faults.ts';
import { reportMail } from '../../../local/outside/mail.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableInvoice, MAIL_EVENTS, MAIL_SERVICE } from '../../../tests/support/mail.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { aClient, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { zoneAt } from '../../../tests/support/sms.ts';
import { formattersFor } from '../_shared/documents/formatters.ts';

const backend = freshBackend();
const ALWAYS = { times: Infinity };

let heldEvents: { release(): void };
beforeEach(() => {
  backend.faults.reset();
  heldEvents = backend.faults.next(MAIL_EVENTS, 'cut', ALWAYS);
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
  return () => warnings.mockRestore();
});

type Bill = Awaited<ReturnType<typeof aMailableInvoice>>;

const send = ({ invoice }: { invoice: { id: string } }, who: PersonName | 'nobody' = 'owner') =>
  callFunction(backend, who, 'send-invoice-email', { invoiceId: invoice.id });

test('a draft goes to the billing address with its copy, and it and its visit are marked', async () => {
  await setBusiness(backend, { business_name: 'Field <&> "Daughters"', email: 'olive&jo@test.example' });
  const bill = await aMailableInvoice(
    backend,
    { status: 'draft', share_token: null, invoice_note: '<img src=x>' },
    { invoice_email: 'pay@clients.example', cc_email: 'son@clients.example' },
  );
  expect(await send(bill, 'office')).toEqual({ success: true });

  const [mail] = bill.mails();
  expect(mail).toMatchObject({
    from: '"Field & Daughters" <mail@tavrel.example>',
    to: 'pay@clients.example',
    cc: 'son@clients.example',
    replyTo: 'olive&jo@test.example',
  });
  const now = await bill.now();
  expect(mail!.body).toContain(`/invoice?t=${now.share_token}\n`);
  expect(now.share_token).toMatch(/^[\da-f]{32}$/);
  expect(mail!.body).toContain('Mowing: $60.00');
  expect(mail!.html).not.toMatch(/<img|<&>/);
  const marks = { email_status: 'sent', resend_message_id: mail!.id };
  expect(now).toMatchObject({
    ...marks,
    status: 'sent',
    sent_via: 'email',
    last_sent_at: expect.any(String),
    last_delivered_email: 'pay@clients.example',
    job: { ...marks, payment_status: 'invoiced' },
    noted: ['sent'],
  });
});

const seasonClient = aClient();
const season = aSeasonalPlan({ client_id: seasonClient.id });

test.each([
  ['who couldn’t be reached for weeks', { sent_via: 'none' }, [-21, 7]],
  ['who didn’t hear of their refused card', { status: 'failed' }, [-21, 7]],
  ['of a season who didn’t either', { status: 'failed', seasonal_plan_id: season.id }, [-21, 7]],
  ['who did', { status: 'failed', last_sent_at: '2025-01-06T09:00:00Z' }, [-21, -14]],
  ['who has paid', { sent_via: 'none', status: 'paid' }, [-21, -14]],
] as const)(
  'a client %s has as long to pay as others, from the first mail',
  async (_who, fields, [issued, due]) => {
    const day = (days: number) => Temporal.Now.plainDateISO('Australia/Brisbane').add({ days }).toString();
    if ('seasonal_plan_id' in fields) {
      await backend.insert('clients', [seasonClient]);
      await backend.insert('seasonal_plans', [season]);
    }
    const bill = await aMailableInvoice(backend, { issue_date: day(-21), due_date: day(-14), ...fields });
    expect(await send(bill)).toEqual({ success: true });
    expect(await bill.now()).toMatchObject({
      issue_date: day(issued),
      due_date: day(due),
      sent_via: 'email',
    });
    if (due > 0) expect(bill.mails()[0]!.body).toContain(`Due: ${formattersFor('AU').day(day(due))}`);
  },
);

test('a quote that waited for a site visit is dated by its first mail', async () => {
  const bill = await aMailableInvoice(backend, { type: 'quote', status: 'draft', issue_date: '2025-01-06' });
  expect(await send(bill)).toEqual({ success: true });
  const today = Temporal.Now.plainDateISO('Australia/Brisbane').toString();
  expect(await bill.now()).toMatchObject({ issue_date: today });
  expect(bill.mails()[0]!.body).toContain(`Date: ${formattersFor('AU').day(today)}`);
});

test('a phone that was cut off between marking the invoice and its visit leaves no work to invoice again', async () => {
  const bill = await aMailableInvoice(backend);
  await backend.regions.AU.db.query("update jobs set payment_status = 'unpaid' where id = $1", [bill.job.id]);
  expect(await send(bill)).toEqual({ success: true });
  expect(await bill.now()).toMatchObject({ status: 'sent', job: { payment_status: 'invoiced' } });
});

test.each([
  ['crew', {}, {}, 'invoice_not_found'],
  ['stranger', {}, {}, 'invoice_not_found'],
  ['nobody', {}, {}, 'not_signed_in'],
  ['owner', { status: 'void' }, {}, 'invoice_closed'],
  ['owner', { client_email_snapshot: 'old@clients.example' }, { email: ' ' }, 'missing_client_email'],
  ['owner', {}, { email: 'ada at home' }, 'email_failed'],
] as const)('%s with %o for %o: %s', async (who, fields, client, code) => {
  const bill = await aMailableInvoice(backend, fields, client);
  expect(await send(bill, who)).toMatchObject({ success: false, code });
  expect(bill.mails()).toEqual([]);
  expect(await bill.now()).toMatchObject({ last_sent_at: null, email_status: null });
});

test('a malformed copy address keeps nothing from the client', async () => {
  const bill = await aMailableInvoice(backend, {}, { cc_email: 'her son' });
  expect(await send(bill)).toEqual({ success: true });
  expect(bill.mails()).toMatchObject([{ cc: undefined }]);
});

test('phones that send at once make one mail; a change or a minute makes the next', async () => {
  heldEvents.release();
  const bill = await aMailableInvoice(backend, { status: 'draft' });
  const answers = await Promise.all([send(bill), send(bill, 'office'), send(bill)]);
  expect(answers.map(({ success, code }) => `${success} ${code}`).sort()).toEqual([
    'true throttled',
    'true throttled',
    'true undefined',
  ]);
  expect(await send(bill)).toEqual({ success: true, code: 'throttled', reason: 'recent' });
  expect(bill.mails()).toHaveLength(1);

  await bill.change('total_amount = 80');
  expect(await send(bill)).toEqual({ success: true });
  await backend.regions.AU.db.query(`update email_queue set sent_at = sent_at - interval '61 seconds'`);
  expect(await send(bill)).toEqual({ success: true });
  expect(bill.mails()).toHaveLength(3);
  expect((await bill.now()).resend_message_id).toBe(bill.mails()[0]!.id);
});

test.each([
  ['loses one answer', 'lost-answer'],
  ['is busy once', { status: 429, body: { statusCode: 429, name: 'rate_limit_exceeded' } }],
] as const)('a mail service that %s is asked again', async (_case, fault) => {
  const bill = await aMailableInvoice(backend);
  backend.faults.next(MAIL_SERVICE, fault);
  expect(await send(bill)).toEqual({ success: true });
  expect(bill.mails()).toHaveLength(1);
});

test.each<[string, Fault]>([
  ["takes it and doesn't say so", 'lost-answer'],
  ['drops the connection', 'cut'],
  ['lets a gateway answer', { status: 200, body: {} }],
])('while the mail service %s an invoice waits, and goes once in all', async (_case, fault) => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  const [bill, resent] = [
    await aMailableInvoice(backend, { status: 'draft' }),
    await aMailableInvoice(backend, { status: 'draft' }),
  ];
  const outage = backend.faults.next(MAIL_SERVICE, fault, ALWAYS);
  expect(await send(bill)).toEqual({ success: true, code: 'waiting' });
  expect(await send(resent)).toEqual({ success: true, code: 'waiting' });
  expect(await bill.now()).toMatchObject({ status: 'draft', resend_message_id: null, noted: ['pending'] });
  outage.release();

  backend.faults.next(MAIL_SERVICE, { status: 403, body: { statusCode: 403, name: 'invalid_api_key' } });
  expect(await send(resent)).toEqual({ success: true, code: 'waiting' });
  expect(await send(resent)).toEqual({ success: true, code: 'throttled', reason: 'queued' });
  await backend.regions.AU.db.query(`update email_queue set sent_at = sent_at - interval '5 minutes'`);
  await runServerJob(backend, 'collect-invoices');
  await runServerJob(backend, 'collect-invoices');
  for (const one of [bill, resent]) {
    expect(one.mails()).toHaveLength(1);
    expect(await one.now()).toMatchObject({ status: 'sent', noted: ['sent'] });
  }
});

test('an invoice that may have gone goes once, although an equal one has been sent since', async () => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  const bill = await aMailableInvoice(backend, { service_date: '2025-04-01' });
  const outage = backend.faults.next(MAIL_SERVICE, 'lost-answer', ALWAYS);
  expect(await send(bill)).toEqual({ success: true, code: 'waiting' });
  outage.release();
  const { client_id, issue_date, total_amount } = await bill.now();
  await backend.insert('invoices', [
    anInvoice({ client_id, issue_date, total_amount, service_date: '2025-04-08' }),
  ]);
  await backend.regions.AU.db.query(`update email_queue set sent_at = sent_at - interval '5 minutes'`);
  await runServerJob(backend, 'collect-invoices');
  expect(bill.mails()).toHaveLength(1);
});

test('an invoice whose mail is reported before it was noted as waiting goes once', async () => {
  heldEvents.release();
  const bill = await aMailableInvoice(backend);
  const outage = backend.faults.next(MAIL_SERVICE, 'lost-answer', ALWAYS);
  expect(await send(bill)).toEqual({ success: true });
  outage.release();
  await backend.regions.AU.db.query(`update email_queue set sent_at = sent_at - interval '5 minutes'`);
  await runServerJob(backend, 'collect-invoices');
  expect(bill.mails()).toHaveLength(1);
});

test.each([
  ['goes once', 1, async () => {}],
  ['goes once when its member sends it again', 1, (bill: Bill) => send(bill)],
  [
    "doesn't go when it is paid meanwhile",
    0,
    ({ invoice }: Bill) => callFunction(backend, 'owner', 'invoice-mark-paid', { invoiceId: invoice.id }),
  ],
  [
    "doesn't go when its client accepts it meanwhile",
    0,
    (bill: Bill) => bill.change(`type = 'quote', accepted_at = now()`),
  ],
  [
    "doesn't go when its member makes it a draft again",
    0,
    async ({ invoice }: Bill) => {
      const invoices = (await backend.clientFor('owner')).from('invoices');
      await invoices.update({ status: 'draft' }).eq('id', invoice.id).throwOnError();
    },
  ],
])('an invoice or a quote that waits for the mail service %s', async (_case, mails, act) => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  const bill = await aMailableInvoice(backend);
  const outage = backend.faults.next(MAIL_SERVICE, { status: 401, body: { statusCode: 401 } }, ALWAYS);
  expect(await send(bill)).toEqual({ success: true, code: 'waiting' });
  outage.release();
  await act(bill);
  await backend.regions.AU.db.query(`update email_queue set sent_at = sent_at - interval '5 minutes'`);
  await runServerJob(backend, 'collect-invoices');
  await runServerJob(backend, 'collect-invoices');
  expect(bill.mails()).toHaveLength(mails);
});

test('an owner hears of a mail that was given up, but not if they gave the client the invoice after it', async () => {
  await setBusiness(backend, { tzid: zoneAt(12) });
  const [before, after] = [await aMailableInvoice(backend), await aMailableInvoice(backend)];
  const quote = await aMailableInvoice(backend, { type: 'quote', status: 'draft' });
  const outage = backend.faults.next(MAIL_SERVICE, 'cut', ALWAYS);
  for (const bill of [before, after, quote]) await send(bill);
  outage.release();
  await before.change(`last_sent_at = now() - interval '10 minutes', sent_via = 'share'`);
  await after.change(`last_sent_at = now(), sent_via = 'share'`);
  const { db, outbox } = backend.regions.AU;
  await db.query(`update invoices set last_sent_at = last_sent_at - interval '1 day';
    update email_queue set created_at = created_at - interval '1 day';
    update invoices_to_collect set begun_at = begun_at - interval '1 day', tried_at = null`);
  await runServerJob(backend, 'collect-invoices');
  await runServerJob(backend, 'send-notices');
  const told = outbox.list().find(({ to }) => to === people.owner.email)!.body;
  const tells = (kind: string, { client, invoice }: Bill) =>
    told.includes(`\n${kind}${invoice.invoice_number}: ${client.name}`);
  expect([tells('INV-', before), tells('INV-', after), tells('Quote #', quote)]).toEqual([true, false, true]);
});

test('an event settles an unconfirmed mail, but not over a later one', async () => {
  const [bill, resent] = [
    await aMailableInvoice(backend, { status: 'draft' }),
    await aMailableInvoice(backend),
  ];
  const outage = backend.faults.next(MAIL_SERVICE, 'lost-answer', ALWAYS);
  await Promise.all([send(bill), send(resent)]);
  outage.release();
  await resent.change('total_amount = 80');
  await send(resent);
  heldEvents.release();

  await reportMail(backend.regions.AU, bill.mails()[0]!, 'delivered');
  expect(await bill.now()).toMatchObject({ status: 'sent', email_status: 'delivered', noted: ['delivered'] });
  const [later, earlier] = resent.mails();
  await reportMail(backend.regions.AU, earlier!, 'bounced');
  expect(await resent.now()).toMatchObject({
    resend_message_id: later!.id,
    email_status: 'sent',
    noted: ['bounced', 'sent'],
  });
});

test('a mail that went is a success although it could not be noted', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const bill = await aMailableInvoice(backend);
  backend.faults.next({ path: '/rest/v1/rpc/record_client_mail' }, { status: 500 });
  expect(await send(bill)).toEqual({ success: true });
  expect(errors).toHaveBeenCalledOnce();
  errors.mockRestore();
});

test('no member can forge or hold back a mail through the database', async () => {
  const { invoice } = await aMailableInvoice(backend);
  const app = await backend.clientFor('owner');
  const words = { p_fingerprint: 'x', p_recipient: 'x', p_subject: 'x', p_body: 'x' };
  const answers = await Promise.all([
    app.rpc('claim_invoice_mail', { p_invoice_id: invoice.id, p_kind: 'invoice', ...words }),
    app.rpc('record_client_mail', { p_mail_id: invoice.id, p_message_id: 'x', p_status: 'sent' }),
  ]);
  expect(answers.map(({ error }) => error?.code)).toEqual(['42501', '42501']);
});

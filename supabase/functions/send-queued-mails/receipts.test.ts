import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { runServerJob, saveCard } from '../../../tests/support/billing.ts';
import { follow, setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aMailableInvoice, MAIL_SERVICE, sendQueuedMails } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';
import { zoneAt } from '../../../tests/support/sms.ts';

const backend = freshBackend();
withCardAccount(backend);
beforeEach(() => setBusiness(backend, { tzid: zoneAt(12) }));

const cards = () => backend.regions.AU.cards;

/** An invoice of 60 with a card fee on top, whose client has a saved card. */
async function anInvoiceToPay(clientFields: Partial<Row<'clients'>> = {}) {
  const fee = { total_amount: 61.85, net_amount: 60, fees_passed: true };
  const owed = await aMailableInvoice(backend, fee, clientFields);
  await saveCard(backend, owed.client);
  const invoiceId = owed.invoice.id;
  const token = owed.invoice.share_token;
  const openPage = () => follow(`${backend.regions.AU.url}/functions/v1/card-link/pay?t=${token}`);
  const byOwner = (name: string) =>
    callFunction(backend, 'owner', name, { invoiceId, jobId: owed.job.id, clientId: owed.client.id });
  return {
    ...owed,
    openPage,
    byOwner,
    payPage: async (method?: string) => (await cards().finishPage(await openPage(), method)).payment_intent!,
    readPage: async () => {
      const body = JSON.stringify({ action: 'read', token });
      const page = await fetch(`${backend.regions.AU.url}/functions/v1/invoice-page`, {
        method: 'POST',
        body,
      });
      return (await page.json()).document;
    },
  };
}
type Payable = Awaited<ReturnType<typeof anInvoiceToPay>>;

test.each<[string, (owed: Payable) => Promise<unknown>]>([
  ['their pay link', (owed) => owed.payPage()],
  ['AutoPay', (owed) => owed.byOwner('stripe-charge-client')],
  [
    "the owner's phone",
    async (owed) => cards().paySheet((await owed.byOwner('create-payment-sheet')).clientSecret),
  ],
])('who pays by %s gets one receipt, with a copy for their partner', async (_way, pay) => {
  const owed = await anInvoiceToPay({
    invoice_email: 'bills@clients.example',
    cc_email: 'bo@clients.example',
  });
  await pay(owed);
  await cards().events.delivered();
  await backend.regions.AU.db.query('delete from outside_events');
  for (const event of cards().events.list()) await cards().events.deliver(event);
  await Promise.all([sendQueuedMails(backend), sendQueuedMails(backend)]);
  await sendQueuedMails(backend);

  const { facts, breakdown, total } = await owed.readPage();
  const entries = [...facts, ...breakdown, total].map(({ label, value }) => `${label}: ${value}`);
  expect(entries).toEqual(
    expect.arrayContaining(['Paid with: Visa ending in 4242', 'Processing fee: $1.85', 'Total: $61.85']),
  );
  expect(owed.mails()).toMatchObject([
    { to: 'bills@clients.example', cc: 'bo@clients.example', subject: expect.stringMatching(/^Receipt for/) },
  ]);
  const { body } = owed.mails()[0]!;
  for (const entry of [...entries, 'Mowing: $60.00', 'Paid on', `invoice?t=${owed.invoice.share_token}`])
    expect(body).toContain(entry);

  const app = await backend.clientFor('office');
  const history = app.rpc('client_email_history', { p_client: owed.client.id, p_limit: 10 });
  expect((await history.throwOnError()).data).toMatchObject([{ kind: 'receipt', body }]);
});

test('a bank debit has its receipt once it has settled, by day if that took long, and none if it fails', async () => {
  await setBusiness(backend, { card_payments_disabled: true });
  const [settled, failed] = [await anInvoiceToPay(), await anInvoiceToPay()];
  const [payment, failure] = [await settled.payPage(), await failed.payPage()];
  await backend.regions.AU.db.query(`update card_payments set created_at = now() - interval '2 days'`);
  const quick = await anInvoiceToPay();
  const quickPayment = await quick.payPage();
  await sendQueuedMails(backend);
  expect(settled.mails()).toEqual([]);

  await setBusiness(backend, { tzid: zoneAt(3) });
  await cards().settle(payment);
  await cards().settle(failure, 'fails');
  await cards().settle(quickPayment);
  await sendQueuedMails(backend);
  expect([settled.mails().length, quick.mails().length]).toEqual([0, 1]);
  await setBusiness(backend, { tzid: zoneAt(9) });
  await sendQueuedMails(backend);
  expect(settled.mails()).toMatchObject([{ body: expect.stringContaining('Bank account ending in 6789') }]);
  expect(failed.mails()).toEqual([]);
});

test('the owner hears of receipts that may not have arrived, of all at once', async () => {
  const { db, outbox } = backend.regions.AU;
  const paid = [await anInvoiceToPay(), await anInvoiceToPay()];
  for (const owed of paid) await owed.payPage();
  const outage = backend.faults.next(MAIL_SERVICE, 'cut', { times: Infinity });
  for (const _one of paid) await sendQueuedMails(backend);
  outage.release();
  await db.query(`update email_queue set created_at = created_at - interval '1 day',
    tried_at = tried_at - interval '1 day'`);
  await sendQueuedMails(backend);
  await runServerJob(backend, 'send-notices');
  const told = outbox.list().filter(({ to }) => to === people.owner.email);
  expect(told).toHaveLength(1);
  for (const { invoice } of paid) expect(told[0]!.body).toContain(`INV-${invoice.invoice_number}: `);
});

test.each<[string, (owed: Payable) => Promise<unknown>, Partial<Row<'clients'>>?]>([
  ['what the owner marks as paid', (owed) => owed.byOwner('invoice-mark-paid')],
  [
    'money for an older total',
    async (owed) => {
      const page = await owed.openPage();
      await owed.change('total_amount = 80');
      await cards().finishPage(page);
    },
  ],
  ['money that went back at once', async (owed) => cards().refund(await owed.payPage())],
  ['a client without an address', (owed) => owed.payPage(), { email: ' ' }],
])('no receipt for %s', async (_case, pay, client) => {
  const owed = await anInvoiceToPay(client);
  await pay(owed);
  await sendQueuedMails(backend);
  expect(owed.mails()).toEqual([]);
  expect((await owed.now()).noted).toEqual([]);
});

import { expect, test, vi } from 'vitest';
import { runCronJobs, sendRequests, storeSecrets } from '../../../local/scheduler.ts';
import { anOwedInvoice, follow, setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';

const backend = freshBackend();
withCardAccount(backend);

type Owed = Awaited<ReturnType<typeof anOwedInvoice>>;
const region = () => backend.regions.AU;
const open = ({ invoiceId }: Owed, who: PersonName = 'office') =>
  callFunction(backend, who, 'create-payment-sheet', { invoiceId });
const pay = ({ clientSecret }: { clientSecret: string }) => region().cards.paySheet(clientSecret);

async function aMinuteLater() {
  await storeSecrets(region());
  await runCronJobs(region(), new Date('2026-01-01T00:01Z'));
  await sendRequests(region());
  await vi.waitFor(
    async () => expect((await region().db.query('select from card_payments_to_check()')).rowCount).toBe(0),
    10_000,
  );
}
async function edit({ invoiceId }: Owed, fields: { total_amount?: number; status?: 'void' }) {
  const app = await backend.clientFor('owner');
  await app.from('invoices').update(fields).eq('id', invoiceId).throwOnError();
  await aMinuteLater();
}

test('two phones share one payment, which survives a decline and then pays invoice and visit', async () => {
  const owed = await anOwedInvoice(backend);
  const [sheet, other] = await Promise.all([open(owed), open(owed, 'owner')]);
  expect(sheet).toMatchObject({ success: true, publishableKey: 'pk_test_AU', merchantCountry: 'AU' });
  expect(other).toEqual(sheet);

  region().cards.next('declines');
  await expect(pay(sheet)).rejects.toThrow('declined');
  await region().cards.events.delivered();
  expect(await owed.now()).toMatchObject({
    status: 'sent',
    processing_at: null,
    stripe_payment_intent_id: null,
  });
  expect(await open(owed)).toEqual(sheet);

  await pay(sheet);
  expect(await owed.now()).toMatchObject({
    status: 'paid',
    stripe_fee: 2.32,
    job: { payment_status: 'paid' },
  });
  expect(await open(owed)).toEqual({ success: true, code: 'already_paid' });
});

test.each<[string, (owed: Owed) => Promise<unknown>, string]>([
  ['a charge', (owed) => callFunction(backend, 'owner', 'stripe-charge-client', owed), 'paid'],
  ['Mark Paid', (owed) => callFunction(backend, 'owner', 'invoice-mark-paid', owed), 'paid'],
  ['the pay page', async (owed) => region().cards.finishPage(await follow(owed.payUrl)), 'paid'],
  ['a new total', (owed) => edit(owed, { total_amount: 80 }), 'sent'],
  ['voiding', (owed) => edit(owed, { status: 'void' }), 'void'],
  [
    'half an hour',
    () =>
      region()
        .db.query(`update card_payments set updated_at = now() - interval '31 minutes'`)
        .then(aMinuteLater),
    'sent',
  ],
])('a sheet that was left gives way to %s, and can no longer be paid', async (_case, act, status) => {
  const owed = await anOwedInvoice(backend);
  const sheet = await open(owed);
  await act(owed);
  expect((await owed.now()).status).toBe(status);
  await expect(pay(sheet)).rejects.toThrow('canceled');
});

test.each([
  ['at once when its invoice has just changed', 1],
  ['within ten minutes by itself', 11],
])('a sheet that could not be closed for hours, as the processor was down, closes %s', async (_when, ago) => {
  const owed = await anOwedInvoice(backend);
  const sheet = await open(owed);
  const { db } = region();
  await db.query(
    `insert into setbacks (kind, subject, since, tried_at)
     select 'card_payment', id, now() - interval '5 hours', now() - $1 * interval '1 minute'
     from card_payments where invoice_id = $2`,
    [ago, owed.invoiceId],
  );
  await storeSecrets(region());
  await db.query(`update invoices set status = 'void' where id = $1`, [owed.invoiceId]);
  if (ago > 10) await db.query('delete from net.http_request_queue');
  await aMinuteLater();
  const isRunning = async () =>
    (await db.query('select private.has_running_payment($1)', [owed.invoiceId])).rows;
  await vi.waitFor(async () => expect(await isRunning()).toEqual([{ has_running_payment: false }]), 10_000);
  await expect(pay(sheet)).rejects.toThrow('canceled');
});

test('a sheet closes the open pay page', async () => {
  const owed = await anOwedInvoice(backend);
  const page = await follow(owed.payUrl);
  await open(owed);
  await expect(region().cards.finishPage(page)).rejects.toThrow('expired');
});

test.each(['create-payment-sheet', 'stripe-charge-client'])(
  '%s takes nothing more from a client who has paid, while the event is late',
  async (name) => {
    const owed = await anOwedInvoice(backend);
    region().cards.events.hold();
    await pay(await open(owed));
    expect((await callFunction(backend, 'owner', name, owed)).code).toBe('already_paid');
    expect(owed.payments()).toHaveLength(1);
  },
);

test.each([
  ['crew', {}, {}, 'invoice_not_found'],
  ['stranger', {}, {}, 'invoice_not_found'],
  ['owner', { type: 'quote' }, {}, 'is_quote'],
  ['owner', { status: 'void' }, {}, 'invoice_closed'],
  ['owner', {}, { online_payments_disabled: true }, 'online_payments_off'],
  ['owner', {}, { card_payments_disabled: true }, 'card_payments_disabled'],
] as const)('%s, invoice %j, business %j: %s', async (who, invoice, business, code) => {
  await setBusiness(backend, business);
  expect(await open(await anOwedInvoice(backend, invoice), who)).toMatchObject({ success: false, code });
});

test('a referral credit is used up by the payment whose fee it lowered, and by no other', async () => {
  const credits = async () =>
    (
      await region().db.query('select referral_fee_credits::float as n from profiles where id = $1', [
        people.owner.id,
      ])
    ).rows[0].n;
  const fullFee = await open(await anOwedInvoice(backend));
  await setBusiness(backend, { referral_fee_credits: 1 });
  const lowered = await open(await anOwedInvoice(backend));
  const besideIt = await open(await anOwedInvoice(backend));
  const { application_fee_amount } = await pay(fullFee);
  expect(await credits()).toBe(1);
  expect((await pay(lowered)).application_fee_amount).toBe(132);
  await region().cards.events.deliver({ ...region().cards.events.list().at(-1)!, id: 'evt_again' });
  expect(await credits()).toBe(0);
  expect((await pay(besideIt)).application_fee_amount).toBe(application_fee_amount);
});

import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { ALL_TRIES, anOwedInvoice, follow, withCardAccount } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import type { PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();
withCardAccount(backend);

const cards = () => backend.regions.AU.cards;
const mark = ({ invoiceId }: { invoiceId: string }, more = {}, who: PersonName = 'office') =>
  callFunction(backend, who, 'invoice-mark-paid', { invoiceId, ...more });
async function reopen(id: string) {
  const app = await backend.clientFor('owner');
  await app.from('invoices').update({ status: 'sent', paid_at: null }).eq('id', id).throwOnError();
}

test('staff mark an invoice and its visit paid without a fee, once, and can take it back', async () => {
  const owed = await anOwedInvoice(backend, { stripe_fee: 2.32, net_amount: 57.68 });
  for (const who of ['crew', 'stranger'] as const)
    expect((await mark(owed, {}, who)).code).toBe('invoice_not_found');

  expect(await mark(owed, { paidAt: '2025-01-08T02:00:00Z' })).toEqual({ success: true });
  const paid = await owed.now();
  expect(paid).toMatchObject({
    status: 'paid',
    stripe_fee: 0,
    net_amount: 60,
    job: { payment_status: 'paid', paid_at: paid.paid_at },
  });
  expect(Date.parse(paid.paid_at!)).toBe(Date.parse('2025-01-08T02:00:00Z'));
  expect(await mark(owed)).toEqual({ success: true });
  expect(await owed.now()).toEqual(paid);

  await reopen(owed.invoiceId);
  expect((await owed.now()).job.payment_status).toBe('invoiced');
});

test.each([
  ['a draft is paid at the newer price of its visit', { status: 'draft' }, 170],
  [
    'one that was sent stays as the client has it',
    { status: 'sent', last_sent_at: new Date().toISOString() },
    60,
  ],
] as const)('%s', async (_case, fields, total_amount) => {
  const items = [{ description: 'Mowing', price: 60 }];
  const owed = await anOwedInvoice(backend, { items, ...fields });
  const { share_token } = await owed.now();
  await backend.regions.AU.db.query('update jobs set price = 170 where id = $1', [owed.jobId]);
  expect(await mark(owed)).toEqual({ success: true });
  expect(await owed.now()).toMatchObject({
    status: 'paid',
    total_amount,
    net_amount: total_amount,
    share_token,
  });
});

test('money by hand came without the card fee that is passed on, which is asked again once it is taken back', async () => {
  const asked = { total_amount: 62.36, net_amount: 60, stripe_fee: 2.36, fees_passed: true };
  const owed = await anOwedInvoice(backend, asked);
  await mark(owed);
  expect(await owed.now()).toMatchObject({ status: 'paid', total_amount: 60, net_amount: 60, stripe_fee: 0 });
  await reopen(owed.invoiceId);
  expect(await owed.now()).toMatchObject({ status: 'sent', ...asked, before_payment: null });
});

test.each([
  [{ type: 'quote' }, 'is_quote'],
  [{ status: 'void' }, 'invoice_closed'],
  [{ status: 'processing', stripe_payment_intent_id: 'pi_settling' }, 'race_condition'],
  [{ status: 'processing' }, undefined],
] as const)('an invoice with %o: %s', async (fields, code) => {
  expect(await mark(await anOwedInvoice(backend, fields))).toMatchObject(code ? { code } : { success: true });
});

test('a charge that stalled is cancelled, so that it takes nothing when it arrives after all', async () => {
  const owed = await anOwedInvoice(backend);
  const stall = backend.faults.next({ path: /\/confirm$/ }, 'stall');
  const charging = callFunction(backend, 'owner', 'stripe-charge-client', owed);
  await vi.waitFor(() => expect(backend.faults.requests({ path: /\/confirm$/ })).toHaveLength(1), 10_000);
  expect(await mark(owed)).toEqual({ success: true });
  stall.release();
  expect((await charging).success).toBe(false);
  expect(owed.payments()).toEqual([]);
  expect(await owed.now()).toMatchObject({ status: 'paid', job: { payment_status: 'paid' } });
});

test('an open pay page is expired first, and while that fails nothing is marked', async () => {
  const owed = await anOwedInvoice(backend);
  const page = await follow(owed.payUrl);
  backend.faults.next({ path: /\/expire$/ }, 'cut', ALL_TRIES);
  expect((await mark(owed)).code).toBe('processor_unreachable');
  expect((await owed.now()).status).toBe('sent');
  expect(await mark(owed)).toEqual({ success: true });
  await expect(cards().finishPage(page)).rejects.toThrow('expired');
});

test('the owner is warned when the client has paid online', async () => {
  const owed = await anOwedInvoice(backend);
  cards().events.hold();
  await cards().finishPage(await follow(owed.payUrl));
  const warned = { success: true, warning: expect.stringContaining('paid twice') };
  expect(await mark(owed)).toEqual(warned);
  expect(await owed.now()).toMatchObject({ status: 'paid', stripe_fee: 2.32 });
  // Marked again, from a list that doesn't show the payment yet.
  expect(await mark(owed)).toEqual(warned);
});

test('prepaid visits open however the invoice is paid, and close when it is unpaid again', async () => {
  const items = [
    { description: 'Weeds', price: '20', prepaid_visits: 'many' },
    { description: 'Mowing', price: '270', prepaid_visits: 6, price_per_visit: 45.5 },
  ];
  const [marked, charged] = [
    await anOwedInvoice(backend, { items }),
    await anOwedInvoice(backend, { items }),
  ];
  const { db } = backend.regions.AU;
  const balances = async ({ invoiceId }: { invoiceId: string }) =>
    (await db.query('select * from prepaid_balances where invoice_id = $1', [invoiceId])).rows;
  const balance = {
    status: 'active',
    total_visits: 6,
    price_per_visit_cents: 4550,
    service_type: 'Lawn mowing',
  };

  await callFunction(backend, 'owner', 'stripe-charge-client', charged);
  expect(await balances(charged)).toMatchObject([
    { ...balance, client_id: charged.clientId, used_visits: 0 },
  ]);

  await mark(marked);
  await reopen(marked.invoiceId);
  expect(await balances(marked)).toEqual([]);
  await mark(marked);
  await db.query('update prepaid_balances set used_visits = 2 where invoice_id = $1', [marked.invoiceId]);
  await reopen(marked.invoiceId);
  expect(await balances(marked)).toMatchObject([{ status: 'used_up' }]);
  await mark(marked);
  expect(await balances(marked)).toMatchObject([{ ...balance, used_visits: 2 }]);

  const withoutClient = await anOwedInvoice(backend, { items, client_id: null });
  expect((await mark(withoutClient)).warning).toContain('no prepaid balance');
});

test('no member calls the server’s own functions', async () => {
  const { invoiceId } = await anOwedInvoice(backend);
  const { error } = await (
    await backend.clientFor('owner')
  ).rpc('mark_invoice_paid', { p_invoice_id: invoiceId });
  expect(error?.message).toContain('permission denied');
  expect((await callFunction(backend, 'owner', 'check-card-payments', {})).code).toBe('server_only');
});

import { expect, test } from 'vitest';
import { anOwedInvoice, follow, withCardAccount } from '../../../tests/support/cards.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';

const backend = freshBackend();
withCardAccount(backend);

const cards = () => backend.regions.AU.cards;

/** 60 for two prepaid visits, paid on the pay page. */
async function aPaidInvoice() {
  const owed = await anOwedInvoice(backend, { items: [{ prepaid_visits: 2, price_per_visit: 30 }] });
  const { payment_intent } = await cards().finishPage(await follow(owed.payUrl));
  return { ...owed, intentId: payment_intent! };
}

async function ledgerOf({ invoiceId }: { invoiceId: string }, who: PersonName = 'office') {
  const app = await backend.clientFor(who);
  const read = app.from('invoice_refunds').select('amount, fee_reversal, status').eq('invoice_id', invoiceId);
  return (await read.order('amount').throwOnError()).data;
}

/** What the client reads above the invoice. */
async function standingOf({ clientId }: { clientId: string }): Promise<string> {
  const body = JSON.stringify({ action: 'read', token: `token-${clientId}` });
  const page = await fetch(`${backend.regions.AU.url}/functions/v1/invoice-page`, { method: 'POST', body });
  return (await page.json()).document.standing.text;
}

async function visitsLeft({ invoiceId }: { invoiceId: string }) {
  const sql =
    'select coalesce(sum(total_visits - used_visits), 0)::int as n from prepaid_balances where invoice_id = $1';
  return (await backend.regions.AU.db.query(sql, [invoiceId])).rows[0].n;
}

test('a partial refund leaves the invoice paid; the rest refunds it, with its visit and prepaid balance', async () => {
  const paid = await aPaidInvoice();
  const { paid_at } = await paid.now();
  await cards().refund(paid.intentId, { cents: 1500, withFee: true });
  expect(await paid.now()).toMatchObject({
    status: 'paid',
    refund_type: 'partial',
    job: { payment_status: 'paid' },
  });
  expect(await visitsLeft(paid)).toBe(2);

  const rest = await cards().refund(paid.intentId, { isPending: true });
  expect(await paid.now()).toMatchObject({ status: 'paid', job: { payment_status: 'refund_pending' } });
  expect(await standingOf(paid)).toMatch(/^Paid on .*\. \$15\.00 of it has been refunded\./);

  await cards().endRefund(rest.id, 'succeeded');
  expect(await paid.now()).toMatchObject({
    status: 'refunded',
    refund_type: 'full',
    refunded_at: expect.any(String),
    paid_at,
    job: { payment_status: 'refunded' },
  });
  expect(await ledgerOf(paid)).toEqual([
    { amount: 15, fee_reversal: 0.58, status: 'succeeded' },
    { amount: 45, fee_reversal: 0, status: 'succeeded' },
  ]);
  expect(await visitsLeft(paid)).toBe(0);
  expect(await ledgerOf(paid, 'crew')).toEqual([]);
});

test('a refund that fails later leaves all as it was, also when its first event comes again', async () => {
  const paid = await aPaidInvoice();
  const refund = await cards().refund(paid.intentId);
  const created = cards().events.list().at(-1)!;
  await cards().endRefund(refund.id, 'failed');
  await cards().events.deliver({ ...created, id: 'evt_late' });
  expect(await paid.now()).toMatchObject({
    status: 'paid',
    refund_type: null,
    refunded_at: null,
    job: { payment_status: 'paid' },
  });
  expect(await ledgerOf(paid)).toMatchObject([{ status: 'failed' }]);
  expect(await visitsLeft(paid)).toBe(2);
});

test('a refund whose event overtakes the payment’s is recorded', async () => {
  cards().events.hold();
  const paid = await aPaidInvoice();
  await cards().refund(paid.intentId);
  for (const event of cards().events.list().slice(-3).reverse()) await cards().events.deliver(event);
  expect((await paid.now()).status).toBe('refunded');
  expect(await ledgerOf(paid)).toHaveLength(1);
});

test.each([
  ['won', 'paid', [], 2],
  ['lost', 'refunded', [{ amount: 60, status: 'succeeded' }], 0],
] as const)(
  'a dispute that is %s, of which the owner is told once',
  async (result, status, ledger, visits) => {
    const { outbox } = backend.regions.AU;
    const before = outbox.list().length;
    const paid = await aPaidInvoice();
    const dispute = await cards().dispute(paid.intentId);
    await runServerJob(backend, 'send-notices');
    expect(await paid.now()).toMatchObject({ status: 'disputed', job: { payment_status: 'disputed' } });
    expect(await ledgerOf(paid)).toEqual([]);

    await cards().endDispute(dispute.id, result);
    expect(await paid.now()).toMatchObject({ status, job: { payment_status: status } });
    expect(await ledgerOf(paid)).toMatchObject(ledger);
    expect(await visitsLeft(paid)).toBe(visits);
    await runServerJob(backend, 'send-notices');
    expect(outbox.list().slice(0, -before || undefined)).toMatchObject([
      { to: people.owner.email, subject: 'A bank is taking back a payment of $60.00' },
    ]);
  },
);

test('the owner also hears of a bank debit that comes back without a dispute to answer', async () => {
  const { outbox } = backend.regions.AU;
  const before = outbox.list().length;
  const paid = await aPaidInvoice();
  cards().events.hold();
  await cards().endDispute((await cards().dispute(paid.intentId)).id, 'lost');
  await cards().events.deliver(cards().events.list().at(-1)!);
  expect(await paid.now()).toMatchObject({ status: 'refunded', job: { payment_status: 'refunded' } });
  await runServerJob(backend, 'send-notices');
  expect(outbox.list().slice(0, -before || undefined)).toMatchObject([
    { to: people.owner.email, subject: 'A bank is taking back a payment of $60.00' },
  ]);
});

test('an invoice that was refunded is disputed again only until the bank has decided', async () => {
  const paid = await aPaidInvoice();
  await cards().refund(paid.intentId);
  const { id } = await cards().dispute(paid.intentId);
  expect((await paid.now()).status).toBe('disputed');
  await cards().endDispute(id, 'won');
  expect((await paid.now()).status).toBe('refunded');
});

test('money for an older total is no income, and once all of it is refunded the invoice can be charged', async () => {
  const owed = await anOwedInvoice(backend);
  const page = await follow(owed.payUrl);
  await backend.regions.AU.db.query('update invoices set total_amount = 80 where id = $1', [owed.invoiceId]);
  const { payment_intent } = await cards().finishPage(page);
  const charge = () => callFunction(backend, 'owner', 'stripe-charge-client', owed);

  await cards().refund(payment_intent!, { cents: 1000 });
  expect((await charge()).code).toBe('unmatched_payment');
  await cards().refund(payment_intent!);
  expect((await charge()).status).toBe('succeeded');
  expect(await ledgerOf(owed)).toEqual([]);
});

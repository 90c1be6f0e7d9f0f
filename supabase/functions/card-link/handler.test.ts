import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { runCronJobs, sendRequests, storeSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import {
  ALL_TRIES,
  anOwedInvoice,
  follow,
  setBusiness,
  withCardAccount,
} from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people } from '../../../tests/support/people.ts';

const backend = freshBackend();
withCardAccount(backend);

const cards = () => backend.regions.AU.cards;
const sessionOf = (page: string) => cards().session(page.split('/').at(-1)!);
const linksOf = ({ invoiceId }: { invoiceId: string }) =>
  callFunction(backend, 'office', 'generate-invoice-links', { invoiceId });
async function setTotal({ invoiceId }: { invoiceId: string }, total_amount: number) {
  const app = await backend.clientFor('owner');
  await app.from('invoices').update({ total_amount }).eq('id', invoiceId).throwOnError();
}

test('an invoice’s links: AutoPay only for who lacks it, and none without online payments', async () => {
  const [owed, withCard] = [await anOwedInvoice(backend, {}, null), await anOwedInvoice(backend)];
  const links = await linksOf(owed);
  expect(links).toMatchObject({ payUrl: owed.payUrl, viewUrl: expect.stringContaining('/invoice?t=token-') });
  expect(sessionOf(await follow(links.setupUrl)).mode).toBe('setup');
  expect(await linksOf(owed)).toEqual(links);
  expect((await linksOf(withCard)).setupUrl).toBe('');
  expect((await callFunction(backend, 'crew', 'generate-invoice-links', owed)).code).toBe(
    'invoice_not_found',
  );

  await setBusiness(backend, { online_payments_disabled: true });
  expect(await linksOf(owed)).toEqual({ ...links, payUrl: '', setupUrl: '' });
  expect(await follow(links.payUrl)).toBe(links.viewUrl);
  expect(await follow(links.setupUrl)).toMatch(/\/autopay\?outcome=unavailable$/);
});

test('taps on a pay link share one page, on which a declined client tries again and pays', async () => {
  const owed = await anOwedInvoice(backend);
  const [page, other] = await Promise.all([follow(owed.payUrl), follow(owed.payUrl)]);
  expect(other).toBe(page);
  expect(await (await fetch(page)).text()).toContain('Pay $60.00');
  expect(await owed.now()).toMatchObject({
    status: 'sent',
    processing_at: null,
    stripe_payment_intent_id: null,
  });

  const submit = (outcome: string) =>
    fetch(page, { method: 'POST', body: new URLSearchParams({ method: 'card', outcome }) });
  expect(await (await submit('declines')).text()).toContain('Your card was declined.');
  const back = (await submit('')).headers.get('location');
  expect(await owed.now()).toMatchObject({
    status: 'paid',
    stripe_fee: 2.32,
    stripe_payment_intent_id: owed.payments()[0]!.id,
    checkout_session_id: null,
    job: { payment_status: 'paid' },
  });
  expect(await follow(owed.payUrl)).toBe(back);
});

test.each([{ status: 'draft' }, { status: 'void' }, { status: 'processing' }, { type: 'quote' }] as const)(
  'no pay page for %o',
  async (fields) => {
    expect(await follow((await anOwedInvoice(backend, fields)).payUrl)).toContain('/invoice?t=');
  },
);

test('with cards off the page takes a bank debit, whose events may come twice and out of order', async () => {
  const owed = await anOwedInvoice(backend);
  const withCard = await follow(owed.payUrl);
  await setBusiness(backend, { card_payments_disabled: true });
  const page = await follow(owed.payUrl);
  expect(sessionOf(withCard).status).toBe('expired');
  expect(sessionOf(page).payment_method_types).toEqual(['payto', 'au_becs_debit']);

  await cards().finishPage(page);
  expect(await owed.now()).toMatchObject({ status: 'processing', job: { payment_status: 'processing' } });
  await cards().settle(owed.payments()[0]!.id);
  const paid = await owed.now();
  expect(paid).toMatchObject({ status: 'paid', stripe_fee: 1.4 });

  await backend.regions.AU.db.query('delete from outside_events');
  for (const event of cards().events.list().toReversed())
    expect(await cards().events.deliver(event)).toBe(200);
  expect(await owed.now()).toEqual(paid);
});

test('a page offers what the account can take now, without opening another one for each tap', async () => {
  const owed = await anOwedInvoice(backend);
  await setBusiness(backend, { stripe_bank_debits: ['au_becs_debit'] });
  const first = await follow(owed.payUrl);
  expect(sessionOf(first).payment_method_types).toEqual(['card', 'au_becs_debit']);
  expect(await follow(owed.payUrl)).toBe(first);
  await setBusiness(backend, { stripe_bank_debits: ['payto', 'au_becs_debit'] });
  const second = await follow(owed.payUrl);
  expect(sessionOf(second).payment_method_types).toEqual(['card', 'payto', 'au_becs_debit']);
});

test.each([
  ['AU', 'card', 2.32],
  ['AU', 'au_becs_debit', 1.4],
  ['CA', 'acss_debit', 1.6],
  ['US', 'us_bank_account', 1.48],
])(
  'in %s, a page for all ways costs the business the fee of what is chosen: %s, %s',
  async (country, method, fee) => {
    await setBusiness(backend, { country });
    onTestFinished(() => setBusiness(backend, { country: 'AU' }));
    const { accounts } = cards();
    const owed = await anOwedInvoice(backend);
    const before = accounts.balance('acct_olive');
    await cards().finishPage(await follow(owed.payUrl), method);
    const { id, status } = owed.payments()[0]!;
    if (status === 'processing') {
      expect(await owed.now()).toMatchObject({ status: 'processing', paid_at: null });
      // The processor repeats an event that we fail to handle.
      backend.faults.next({ path: /application_fees/ }, { status: 503 }, ALL_TRIES);
      await cards().settle(id);
      expect((await owed.now()).status).toBe('processing');
    }
    for (const event of cards().events.list().slice(-2)) await cards().events.deliver(event);
    expect(await owed.now()).toMatchObject({ status: 'paid', stripe_fee: fee, net_amount: 60 - fee });
    expect(accounts.balance('acct_olive') - before).toBe(6000 - fee * 100);

    await cards().refund(id, { withFee: true });
    const { rows } = await backend.regions.AU.db.query(
      'select fee_reversal::float from invoice_refunds where invoice_id = $1',
      [owed.invoiceId],
    );
    expect(rows).toEqual([{ fee_reversal: fee }]);
  },
);

test('switching cards off has an open card page closed, but not one for a bank debit', async () => {
  const [byCard, byBank] = [await anOwedInvoice(backend), await anOwedInvoice(backend)];
  await follow(byCard.payUrl);
  await setBusiness(backend, { card_payments_disabled: true });
  await follow(byBank.payUrl);
  const { rows } = await backend.regions.AU.db.query(
    'select invoice_id from card_payments_to_check() where invoice_id = any ($1)',
    [[byCard.invoiceId, byBank.invoiceId]],
  );
  expect(rows).toEqual([{ invoice_id: byCard.invoiceId }]);
});

test.each([
  ['no fee', {}, ['card', 'us_bank_account']],
  ['a card’s fee', { total_amount: 1030.9, net_amount: 1000, fees_passed: true }, ['card']],
  ['a debit’s fee', { total_amount: 1006, net_amount: 1000, fees_passed: true }, ['us_bank_account']],
])('with %s in its total, an invoice is paid by what costs that', async (_case, fields, methods) => {
  await setBusiness(backend, { country: 'US' });
  onTestFinished(() => setBusiness(backend, { country: 'AU' }));
  const page = await follow((await anOwedInvoice(backend, fields)).payUrl);
  expect(sessionOf(page).payment_method_types).toEqual(methods);
});

test('a total with the fee of a bank debit on top is paid by one, and by card once that has failed', async () => {
  await setBusiness(backend, { country: 'US' });
  onTestFinished(() => setBusiness(backend, { country: 'AU' }));
  const owed = await anOwedInvoice(backend, { total_amount: 1006, net_amount: 1000, fees_passed: true });
  await cards().finishPage(await follow(owed.payUrl));
  expect(owed.payments()).toMatchObject([{ status: 'processing', application_fee_amount: 600 }]);

  await cards().settle(owed.payments()[0]!.id, 'fails');
  expect(sessionOf(await follow(owed.payUrl)).payment_method_types).toEqual(['card']);
});

test.each(['', 'unknown', '%00'])(
  'a pay link with the token "%s" leads to the page that says so',
  async (token) => {
    const link = `${backend.regions.AU.url}/functions/v1/card-link/pay?t=${token}`;
    expect(await follow(link)).toMatch(new RegExp(`/invoice\\?t=${token}$`));
  },
);

test('for a made-up AutoPay link nobody looks through the clients of the region', async () => {
  backend.faults.reset();
  const link = `${backend.regions.AU.url}/functions/v1/card-link/setup?t=${randomUUID()}`;
  expect(await follow(link)).toMatch(/outcome=link_closed$/);
  expect(backend.faults.requests({ path: '/rest/v1/setup_links' })).not.toEqual([]);
  expect(backend.faults.requests({ path: '/rest/v1/clients' })).toEqual([]);
});

test('an event without the processor’s signature is refused', async () => {
  const owed = await anOwedInvoice(backend);
  cards().events.hold();
  await cards().finishPage(await follow(owed.payUrl));
  const response = await fetch(`${backend.regions.AU.url}/functions/v1/stripe-webhook`, {
    method: 'POST',
    headers: { 'stripe-signature': `t=${Math.floor(Date.now() / 1000)},v1=${'0'.repeat(64)}` },
    body: JSON.stringify(cards().events.list().at(-1)),
  });
  expect(await response.json()).toMatchObject({ code: 'invalid_signature' });
  expect((await owed.now()).status).toBe('sent');
});

test('a new total closes the open page, and the same link asks for the new one', async () => {
  await storeSecrets(backend.regions.AU);
  const owed = await anOwedInvoice(backend);
  const page = await follow(owed.payUrl);
  await setTotal(owed, 80);
  await sendRequests(backend.regions.AU);
  await vi.waitFor(() => expect(sessionOf(page).status).toBe('expired'), 10_000);
  expect(sessionOf(await follow(owed.payUrl)).amount_total).toBe(8000);
});

test('money for an old total settles nothing, bars a second payment, and the owner is told', async () => {
  const region = backend.regions.AU;
  const owed = await anOwedInvoice(backend, { invoice_number: 1234 });
  const page = await follow(owed.payUrl);
  await setTotal(owed, 80);
  await region.db.query('delete from net.http_request_queue'); // the client pays before the old page is closed
  await cards().finishPage(page);
  expect((await owed.now()).status).toBe('sent');
  expect(await follow(owed.payUrl)).toContain('/invoice?t=');
  expect((await callFunction(backend, 'owner', 'stripe-charge-client', owed)).code).toBe('unmatched_payment');

  await storeSecrets(region);
  await runCronJobs(region, new Date());
  await sendRequests(region);
  const told = { to: people.owner.email, body: expect.stringMatching(/\$60\.00.*INV-1234/) };
  await vi.waitFor(() => expect(region.outbox.list()).toMatchObject([told]), 10_000);
});

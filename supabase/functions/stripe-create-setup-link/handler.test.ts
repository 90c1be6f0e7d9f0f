import { expect, onTestFinished, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice, follow, setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aJob, aSeasonalPlan } from '../../../tests/support/records.ts';

const backend = freshBackend();
withCardAccount(backend);

const cards = () => backend.regions.AU.cards;
const linkFor = (clientId: string, autoPayLimit?: number) =>
  callFunction(backend, 'office', 'stripe-create-setup-link', { clientId, autoPayLimit });
async function authorityOf(clientId: string) {
  const { rows } = await backend.regions.AU.db.query(
    `select to_jsonb(a) || to_jsonb(c) as found from payment_authorities a join clients c on c.id = client_id where c.id = $1`,
    [clientId],
  );
  return rows[0]?.found;
}

test('a finished setup takes over a paused authority, which can then be charged; the link works once', async () => {
  const owed = await anOwedInvoice(
    backend,
    {},
    { mandate_status: 'revoked', is_paused: true, paused_by: 'client' },
  );
  const { url } = await linkFor(owed.clientId, 120.5);
  const page = await follow(url);
  expect(await (await fetch(page)).text()).toContain('up to $120.50');
  const { customer } = await cards().finishPage(page);

  expect(await authorityOf(owed.clientId)).toMatchObject({
    mandate_status: 'active',
    is_paused: false,
    paused_by: null,
    brand: 'card',
    max_amount: 120.5,
    max_amount_cents: 12050,
    platform_customer_id: customer,
    stripe_customer_id: customer,
  });
  expect((await callFunction(backend, 'owner', 'stripe-charge-client', owed)).status).toBe('succeeded');
  expect(await follow(url)).toMatch(/\/autopay\?outcome=link_closed$/);
});

test('a used link leads to the one that was sent after a declined card, until that is used too', async () => {
  const owed = await anOwedInvoice(backend, {}, null);
  const renewed = async () => {
    await backend.regions.AU.db.query(`delete from rate_hits where kind = 'setup_link'`);
    return (await linkFor(owed.clientId)).url;
  };
  const old = await renewed();
  await cards().finishPage(await follow(old));
  cards().next('lacks_funds');
  const charge = () => callFunction(backend, 'owner', 'stripe-charge-client', owed);
  expect((await charge()).success).toBe(false);

  await renewed();
  const { customer } = await cards().finishPage(await follow(old));
  expect(await authorityOf(owed.clientId)).toMatchObject({ platform_customer_id: customer });
  expect((await charge()).status).toBe('succeeded');
  expect(await follow(old)).toMatch(/outcome=link_closed$/);
});

test('after a card has expired its client can save another one', async () => {
  const owed = await anOwedInvoice(backend);
  cards().next('lacks_funds', 'has_expired');
  const charge = () => callFunction(backend, 'owner', 'stripe-charge-client', owed);
  await charge();
  expect(await authorityOf(owed.clientId)).toMatchObject({ mandate_status: 'active' });
  expect(await charge()).toMatchObject({ stripe_code: 'expired_card' });

  const links = { invoiceId: owed.invoiceId };
  const { setupUrl } = await callFunction(backend, 'owner', 'generate-invoice-links', links);
  await cards().finishPage(await follow(setupUrl));
  expect((await charge()).status).toBe('succeeded');
});

test.each([
  ["the client's own limit", { client: 120, business: 80 }, 12000],
  ["the business's limit", { client: null, business: 80 }, 8000],
  ['the usual limit', { client: null, business: null }, 20000],
])('AutoPay that is set up from an invoice charges up to %s', async (_case, { client, business }, most) => {
  const { clientId, invoiceId } = await anOwedInvoice(backend, {}, null);
  await setBusiness(backend, { default_autopay_limit: business });
  await backend.regions.AU.db.query('update clients set autopay_limit = $2 where id = $1', [
    clientId,
    client,
  ]);
  const { setupUrl } = await callFunction(backend, 'owner', 'generate-invoice-links', { invoiceId });
  await cards().finishPage(await follow(setupUrl));
  expect(await authorityOf(clientId)).toMatchObject({ max_amount_cents: most });
});

test.each([120, 500])(
  'a client’s own limit of $%i goes before the one that their link was sent with',
  async (own) => {
    const { clientId } = await anOwedInvoice(backend, {}, null);
    const { url } = await linkFor(clientId, 200);
    await backend.regions.AU.db.query('update clients set autopay_limit = $2 where id = $1', [clientId, own]);
    await cards().finishPage(await follow(url));
    expect(await authorityOf(clientId)).toMatchObject({ max_amount: own, autopay_limit: own });
  },
);

test.each([
  // 60 and 300, 10% tax, then the card fee
  ['covers the dearest visit of a series, with tax and card fee', null, 40_886],
  ['keeps to the limit that the owner has set', 80, 8000],
])('AutoPay that is set up from an invoice %s', async (_case, limit, most) => {
  const taxed = { is_gst_registered: true, custom_tax_rate: 10, default_pass_fees: true };
  await setBusiness(backend, {
    ...taxed,
    country: 'US',
    referral_fee_credits: 1,
    default_autopay_limit: limit,
  });
  onTestFinished(() => setBusiness(backend, { country: 'AU', custom_tax_rate: null }));
  const { clientId, invoiceId } = await anOwedInvoice(backend, {}, null);
  const trim = { description: 'Hedge trim', price: 300, every_n_visits: 4, start_at_visit: 4 };
  const series = {
    frequency: 'Weekly',
    visit_number: 1,
    recurring_items: { base: { price: 60 }, items: [trim] },
  };
  await backend.insert('jobs', [aJob({ client_id: clientId, ...series })]);
  const { setupUrl } = await callFunction(backend, 'owner', 'generate-invoice-links', { invoiceId });
  await cards().finishPage(await follow(setupUrl));
  expect(await authorityOf(clientId)).toMatchObject({ max_amount_cents: most });
});

test.each([
  ['a link for less', 120],
  ['the usual link', undefined],
])(
  '%s covers the monthly bill of a season that runs, and the client’s own limit follows',
  async (_case, asked) => {
    const { clientId } = await anOwedInvoice(backend, {}, null);
    const season = { client_id: clientId, monthly_amount_cents: 21_667 };
    await backend.insert('seasonal_plans', [
      aSeasonalPlan(season),
      aSeasonalPlan({ ...season, monthly_amount_cents: 90_000, billing_status: 'cancelled' }),
    ]);
    await backend.regions.AU.db.query('update clients set autopay_limit = 100 where id = $1', [clientId]);
    const page = await follow((await linkFor(clientId, asked)).url);
    expect(await (await fetch(page)).text()).toMatch(
      /after each visit, and for each monthly bill.*up to \$216\.67/,
    );
    await cards().finishPage(page);
    expect(await authorityOf(clientId)).toMatchObject({ max_amount_cents: 21_667, autopay_limit: 216.67 });
  },
);

test('a link that was sent before the client had a season covers its monthly bill too', async () => {
  const { clientId } = await anOwedInvoice(backend, {}, null);
  const { url } = await linkFor(clientId, 100);
  await backend.insert('seasonal_plans', [
    aSeasonalPlan({ client_id: clientId, monthly_amount_cents: 21_667 }),
  ]);
  await cards().finishPage(await follow(url));
  expect(await authorityOf(clientId)).toMatchObject({ max_amount_cents: 21_667 });
});

test('the late event of an older setup does not replace a newer one', async () => {
  const { clientId } = await anOwedInvoice(backend, {}, null);
  cards().events.hold();
  await cards().finishPage(await follow((await linkFor(clientId, 100)).url));
  const older = cards().events.list().at(-1)!;
  cards().events.hold(false);
  await backend.regions.AU.db.query('delete from rate_hits');
  await cards().finishPage(await follow((await linkFor(clientId, 200)).url), 'payto');

  expect(await cards().events.deliver({ ...older, created: older.created - 600 })).toBe(200);
  expect(await authorityOf(clientId)).toMatchObject({ brand: 'payto', max_amount_cents: 20000 });
});

test('of two tabs with one link, what the client saves last is charged', async () => {
  const { clientId } = await anOwedInvoice(backend, {}, null);
  const { url } = await linkFor(clientId);
  const tabs = [await follow(url), await follow(url)] as const;
  cards().events.hold();
  await cards().finishPage(tabs[0]);
  const first = cards().events.list().at(-1)!;
  await cards().finishPage(tabs[1], 'payto');
  const second = { ...cards().events.list().at(-1)!, created: first.created + 60 };
  cards().events.hold(false);

  for (const event of [first, second]) expect(await cards().events.deliver(event)).toBe(200);
  expect(await authorityOf(clientId)).toMatchObject({ brand: 'payto' });
});

test.each([
  ['AU', 'payto'],
  ['AU', 'au_becs_debit'],
  ['CA', 'acss_debit'],
])(
  'in %s, an account that is saved by %s can be charged until its bank has closed it',
  async (country, method) => {
    await setBusiness(backend, { country });
    onTestFinished(() => setBusiness(backend, { country: 'AU' }));
    const owed = await anOwedInvoice(backend, {}, null);
    await cards().finishPage(await follow((await linkFor(owed.clientId, 200)).url), method);
    const charge = () => callFunction(backend, 'owner', 'stripe-charge-client', owed);
    expect(await charge()).toEqual({ success: true, status: 'processing' });

    await cards().settle(owed.payments()[0]!.id, 'fails');
    expect(await owed.now()).toMatchObject({ status: 'failed', job: { payment_status: 'failed' } });
    expect((await charge()).status).toBe('processing');
    await cards().settle(owed.payments()[0]!.id, 'fails_for_good');
    expect(await authorityOf(owed.clientId)).toMatchObject({ brand: method, mandate_status: 'revoked' });
    expect((await charge()).code).toBe('setup_required');
  },
);

test('a mandate that the client ends at their bank ends AutoPay, as the owner is told, until they set it up again', async () => {
  await setBusiness(backend, { push_token: 'ExponentPushToken[olive]' });
  const owed = await anOwedInvoice(backend, {}, null);
  const setUp = async () => {
    await backend.regions.AU.db.query('delete from rate_hits');
    await cards().finishPage(await follow((await linkFor(owed.clientId, 200)).url), 'payto');
    return authorityOf(owed.clientId);
  };
  await cards().endMandate((await setUp()).platform_payment_method_id);
  expect(await authorityOf(owed.clientId)).toMatchObject({ mandate_status: 'revoked' });
  expect(backend.regions.AU.outbox.list()[0]).toMatchObject({
    kind: 'push',
    subject: "Ada Fern's AutoPay has ended",
    data: { screen: 'ClientDetails', params: { clientId: owed.clientId } },
  });
  expect((await callFunction(backend, 'owner', 'stripe-charge-client', owed)).code).toBe('setup_required');
  expect(await setUp()).toMatchObject({ mandate_status: 'active' });
});

test('a limit that staff lift does not let AutoPay charge more than the setup page promised', async () => {
  const owed = await anOwedInvoice(backend, { total_amount: 5000 }, null);
  await cards().finishPage(await follow((await linkFor(owed.clientId, 200)).url));
  const app = await backend.clientFor('office');
  const lift = app.from('payment_authorities').update({ max_amount: 9000, max_amount_cents: 900_000 });
  await lift.eq('client_id', owed.clientId).throwOnError();
  const charge = () => callFunction(backend, 'owner', 'stripe-charge-client', owed);
  expect(await charge()).toMatchObject({ code: 'amount_exceeds_limit', limit_cents: 20_000 });

  await backend.regions.AU.db.query('delete from rate_hits');
  await cards().finishPage(await follow((await linkFor(owed.clientId, 9000)).url));
  expect(await charge()).toMatchObject({ success: true });
});

test('a business that can take no bank debits yet offers a card alone', async () => {
  await setBusiness(backend, { stripe_bank_debits: [] });
  const { url, cardUrl } = await linkFor((await anOwedInvoice(backend, {}, null)).clientId);
  expect(cardUrl).toBeUndefined();
  await expect(cards().finishPage(await follow(url), 'payto')).rejects.toThrow('takes no payto');
});

test('the card link offers a card alone, and is used up together with the main link', async () => {
  const { url, cardUrl } = await linkFor((await anOwedInvoice(backend, {}, null)).clientId);
  await expect(cards().finishPage(await follow(cardUrl), 'payto')).rejects.toThrow('takes no payto');
  await cards().finishPage(await follow(cardUrl), 'card');
  for (const used of [url, cardUrl]) expect(await follow(used)).toMatch(/\/autopay\?outcome=link_closed$/);
});

test('a second link within ten minutes is refused with status 200', async () => {
  const { clientId } = await anOwedInvoice(backend, {}, null);
  await linkFor(clientId);
  const app = await backend.clientFor('owner');
  const { data } = await app.functions.invoke('stripe-create-setup-link', { body: { clientId } });
  expect(data).toMatchObject({ success: false, code: 'rate_limit' });
});

test('links are for staff, and follow both switches of the business', async () => {
  const { clientId } = await anOwedInvoice(backend, {}, null);
  for (const who of ['crew', 'stranger'] as const) {
    expect((await callFunction(backend, who, 'stripe-create-setup-link', { clientId })).code).toBe(
      'client_not_found',
    );
  }
  await setBusiness(backend, { online_payments_disabled: true });
  expect((await linkFor(clientId)).code).toBe('online_payments_off');
  await setBusiness(backend, { online_payments_disabled: false, card_payments_disabled: true });
  const { url, cardUrl } = await linkFor(clientId);
  expect(cardUrl).toBeUndefined();
  for (const link of [url, `${url}&by=card`]) {
    await expect(cards().finishPage(await follow(link), 'card')).rejects.toThrow('takes no card');
  }
});

import { expect, test, vi } from 'vitest';
import type { Fault } from '../../../local/faults.ts';
import { runCronJobs, sendRequests, storeSecrets } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import {
  ALL_TRIES,
  anOwedInvoice,
  follow,
  setBusiness,
  withCardAccount,
} from '../../../tests/support/cards.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();
withCardAccount(backend);

const CONFIRM = { at: 'outside', path: /\/confirm$/ } as const;
const cards = () => backend.regions.AU.cards;
const charge = (
  { jobId, invoiceId }: { jobId: string; invoiceId: string },
  who: PersonName | 'nobody' = 'owner',
) => callFunction(backend, who, 'stripe-charge-client', { jobId, invoiceId });

const FAILED = {
  status: 'failed',
  processing_at: null,
  stripe_payment_intent_id: null,
  job: { payment_status: 'failed', payment_processing_at: null, stripe_payment_intent_id: null },
};

test('a charge pays invoice and visit before it answers, with the real fee and not the row’s', async () => {
  cards().events.hold();
  const owed = await anOwedInvoice(backend, { status: 'draft', stripe_fee: 0.01 });
  expect(await charge(owed)).toEqual({ success: true, status: 'succeeded' });

  expect(owed.payments()).toMatchObject([
    {
      amount: 6000,
      currency: 'aud',
      application_fee_amount: 232,
      transfer_data: { destination: 'acct_olive' },
    },
  ]);
  const paid = {
    stripe_payment_intent_id: owed.payments()[0]!.id,
    stripe_fee: 2.32,
    paid_at: expect.any(String),
  };
  expect(await owed.now()).toMatchObject({
    ...paid,
    status: 'paid',
    processing_at: null,
    net_amount: 57.68,
    job: { ...paid, payment_status: 'paid' },
  });
  expect(await charge(owed)).toMatchObject({ success: false, code: 'already_paid' });
});

test('a draft whose visit has got another price charges nothing, until the member has seen the new sum', async () => {
  const owed = await anOwedInvoice(backend, {
    status: 'draft',
    items: [{ description: 'Mowing', price: 60 }],
  });
  await backend.regions.AU.db.query('update jobs set price = 170 where id = $1', [owed.jobId]);
  expect(await charge(owed)).toMatchObject({ success: false, code: 'invoice_changed' });
  expect(owed.payments()).toEqual([]);
  expect(await charge(owed)).toEqual({ success: true, status: 'succeeded' });
  expect(owed.payments()).toMatchObject([{ amount: 17000 }]);
});

test.each([
  [
    'passed on, just over the small amounts',
    { total_amount: 50.66, net_amount: 49, fees_passed: true },
    'card',
    0,
    166,
  ],
  ['said to be passed on, but not added', { fees_passed: true }, 'card', 0, 232],
  ['for a bank debit', {}, 'payto', 0, 140],
  ['with referral credits', {}, 'card', 5, 132],
])('the fee %s', async (_case, invoice, brand, referral_fee_credits, fee) => {
  await setBusiness(backend, { referral_fee_credits });
  const owed = await anOwedInvoice(backend, invoice, { brand });
  await charge(owed);
  expect(owed.payments()).toMatchObject([{ application_fee_amount: fee }]);
});

test('charges at the same moment take the money once', async () => {
  const owed = await anOwedInvoice(backend);
  const answers = await Promise.all([charge(owed), charge(owed), charge(owed)]);
  expect(answers.filter(({ success }) => success)).toHaveLength(1);
  expect(owed.payments()).toHaveLength(1);
});

test('the owner charges, and the office with the right', async () => {
  const owed = await anOwedInvoice(backend);
  const allow = (can: boolean) =>
    backend.regions.AU.db.query('update business_members set can_autopay = $1 where user_id <> $2', [
      can,
      people.owner.id,
    ]);
  await allow(false);
  expect((await charge(owed, 'office')).code).toBe('autopay_not_enabled');
  await allow(true);
  expect((await charge(owed, 'crew')).code).toBe('admin_required');
  expect((await charge(owed, 'stranger')).code).toBe('invoice_not_found');
  expect((await charge(owed, 'switchedOff')).code).toBe('invoice_not_found');
  expect((await charge(owed, 'nobody')).code).toBe('not_authenticated');
  expect((await charge({ ...owed, jobId: (await anOwedInvoice(backend)).jobId })).code).toBe(
    'job_invoice_mismatch',
  );
  expect(owed.payments()).toEqual([]);
  expect((await charge(owed, 'office')).success).toBe(true);
});

test.each([
  [{ code: 'is_quote' }, { type: 'quote' }, {}, {}],
  [{ code: 'invoice_closed' }, { status: 'void' }, {}, {}],
  [{ code: 'client_missing' }, { client_id: null }, {}, {}],
  [{ code: 'invalid_amount' }, { total_amount: 0 }, {}, {}],
  [{ code: 'net_amount_too_low' }, { total_amount: 0.8 }, {}, {}],
  [{ code: 'setup_required' }, {}, null, {}],
  [{ code: 'setup_required' }, {}, { is_paused: true }, {}],
  [{ code: 'setup_required' }, {}, { mandate_status: 'revoked' }, {}],
  [{ code: 'legacy_authority_invalid' }, {}, { platform_payment_method_id: null }, {}],
  [{ code: 'amount_exceeds_limit', limit_cents: 5999 }, {}, { max_amount_cents: 5999 }, {}],
  [{ code: 'stripe_not_onboarded' }, {}, {}, { stripe_onboarded: false }],
  [{ code: 'online_payments_off' }, {}, {}, { online_payments_disabled: true }],
  [{ code: 'card_payments_disabled' }, {}, {}, { card_payments_disabled: true }],
] as const)(
  'refused in a sentence, and nothing changes: %o for %o %o %o',
  async (refusal, invoice, authority, business) => {
    await setBusiness(backend, business);
    const owed = await anOwedInvoice(backend, invoice, authority);
    const before = await owed.now();
    expect(await charge(owed)).toEqual({
      success: false,
      ...refusal,
      error: expect.stringMatching(/ .*\.$/),
    });
    expect(await owed.now()).toEqual(before);
    expect(owed.payments()).toEqual([]);
  },
);

test('neither the business’s own limit nor cards being off stops a debit at the client’s limit', async () => {
  await setBusiness(backend, { default_autopay_limit: 50, card_payments_disabled: true });
  const owed = await anOwedInvoice(backend, {}, { brand: 'payto', max_amount_cents: 6000 });
  expect(await charge(owed)).toEqual({ success: true, status: 'processing' });
});

test.each([
  [
    'lacks_funds',
    { code: 'stripe_error', decline_code: 'insufficient_funds', error: 'Your card has insufficient funds.' },
  ],
  ['wants_approval', { code: 'authentication_required' }],
] as const)('a bank that %s fails the invoice, which can be charged again', async (outcome, refusal) => {
  const owed = await anOwedInvoice(backend);
  cards().next(outcome);
  expect(await charge(owed)).toMatchObject({ success: false, ...refusal });
  expect(await owed.now()).toMatchObject(FAILED);
  expect((await charge(owed)).status).toBe('succeeded');
});

test.each([
  ['succeeds', { status: 'paid', stripe_fee: 2.32, job: { payment_status: 'paid' } }],
  ['fails', FAILED],
] as const)('a charge settles later and %s', async (result, end) => {
  const owed = await anOwedInvoice(backend);
  cards().next('settles_later');
  expect(await charge(owed)).toEqual({ success: true, status: 'processing' });
  const { id } = owed.payments()[0]!;
  const settling = {
    status: 'processing',
    stripe_payment_intent_id: id,
    job: { payment_status: 'processing' },
  };
  expect(await owed.now()).toMatchObject(settling);

  // A phone can put the invoice back to draft, but that doesn't free it for a second charge.
  const setStatus = (status: string) =>
    backend.regions.AU.db.query('update invoices set status = $1, processing_at = null where id = $2', [
      status,
      owed.invoiceId,
    ]);
  await setStatus('draft');
  expect((await charge(owed)).code).toBe('race_condition');

  await cards().settle(id, result);
  expect(await owed.now()).toMatchObject(end);
});

const GATEWAY = { status: 503, body: { message: 'Service Unavailable' } };

test.each<[string, Fault]>([
  ['the answer is lost', 'lost-answer'],
  ['the connection drops', 'cut'],
  ['there are too many requests', { status: 429, body: { error: { code: 'rate_limit' } } }],
  ['a gateway answers in its place', GATEWAY],
  ['a gateway says 200 in its place', { status: 200, body: {} }],
])(
  'when the processor takes a charge and %s, the check of each minute goes on with it, and takes the money once',
  async (_case, fault) => {
    const region = backend.regions.AU;
    const owed = await anOwedInvoice(backend);
    cards().events.hold();
    const trouble = backend.faults.next(CONFIRM, fault, { times: Infinity });
    expect(await charge(owed)).toEqual({ success: true, status: 'processing' });
    trouble.release();
    expect((await charge(owed)).code).toBe('race_condition');

    await region.db.query(`update card_payments set created_at = now() - interval '2 minutes'`);
    const answer = typeof fault === 'object' ? fault : GATEWAY;
    const outage = backend.faults.next({ at: 'outside' }, answer, { times: Infinity });
    await runServerJob(backend, 'check-card-payments');
    outage.release();
    expect((await owed.now()).status).toBe('processing');

    await region.db.query('delete from setbacks');
    await storeSecrets(region);
    await runCronJobs(region, new Date());
    await sendRequests(region);
    await vi.waitFor(async () => expect((await owed.now()).status).toBe('paid'), 10_000);
    expect(owed.payments()).toHaveLength(1);
  },
);

test("charges whose outcome can't be stored don't keep the check from the others", async () => {
  const { db } = backend.regions.AU;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const trouble = backend.faults.next(CONFIRM, 'cut', { times: Infinity });
  const owed = [];
  for (let count = 0; count < 4; count++) {
    owed.push(await anOwedInvoice(backend));
    await charge(owed.at(-1)!);
  }
  trouble.release();
  await db.query(`update card_payments set created_at = now() - interval '2 minutes'`);
  backend.faults.next({ path: '/rest/v1/rpc/record_card_payment' }, { status: 400, body: {} }, { times: 3 });
  await runServerJob(backend, 'check-card-payments');
  const statuses = await Promise.all(owed.map(async ({ now }) => (await now()).status));
  expect(statuses.filter((status) => status === 'paid')).toHaveLength(1);
});

test('a client who saves another card while a charge is prepared pays by that one', async () => {
  const owed = await anOwedInvoice(backend);
  const request = { at: 'outside', path: /payment_intents$/ } as const;
  const held = backend.faults.next(request, 'stall');
  const charging = charge(owed);
  await expect.poll(() => backend.faults.requests(request)).toHaveLength(1);
  await backend.regions.AU.db.query(
    `update payment_authorities set platform_payment_method_id = 'pm_new' where client_id = $1`,
    [owed.clientId],
  );
  held.release();
  expect(await charging).toEqual({ success: true, status: 'succeeded' });
  expect(owed.payments()).toMatchObject([{ payment_method: 'pm_new' }]);
  expect((await owed.now()).status).toBe('paid');
});

test('one referral credit lowers one fee, however many charges begin at once', async () => {
  await setBusiness(backend, { referral_fee_credits: 1 });
  const owed = await Promise.all(Array.from({ length: 10 }, () => anOwedInvoice(backend)));
  await Promise.all(owed.map((one) => charge(one)));
  const fees = owed.map((one) => one.payments()[0]?.application_fee_amount);
  expect(fees.filter((fee) => fee !== 232)).toEqual([132]);
});

test('a processor that is down leaves the invoice as it was', async () => {
  const owed = await anOwedInvoice(backend);
  backend.faults.next({ at: 'outside' }, 'cut', ALL_TRIES);
  expect((await charge(owed)).code).toBe('processor_unreachable');
  expect((await owed.now()).status).toBe('sent');
});

test('an open pay page is expired before a charge; one that was just paid stops it', async () => {
  const [open, paid] = [await anOwedInvoice(backend), await anOwedInvoice(backend)];
  await setBusiness(backend, { referral_fee_credits: 1 });
  const page = await follow(open.payUrl);
  expect((await charge(open)).status).toBe('succeeded');
  await expect(cards().finishPage(page)).rejects.toThrow('expired');
  expect(open.payments()).toMatchObject([{ application_fee_amount: 132 }]); // the page had reserved the credit

  cards().events.hold();
  await cards().finishPage(await follow(paid.payUrl));
  expect((await charge(paid)).code).toBe('already_paid');
  expect(paid.payments()).toHaveLength(1);
});

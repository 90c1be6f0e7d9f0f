import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { freshPhone } from '../../../tests/support/freshPhone';
import { aClient, aJob, anInvoice, aSeasonalPlan, seasonalTerms } from '../../../tests/support/records';
import { emailOffer, prepareFirstVisit, redateOffer, withdrawOffer } from './offerActions';

const backend = freshBackend();
freshPhone(backend);

const accepted_at = '2026-03-10T08:00:00+00:00';
const quote_meta = seasonalTerms();
const items = [{ description: 'Mowing, 10 visits', price: 450 }];

const client = aClient();
const visit = aJob();
beforeEach(() => backend.regions.AU.db.query('truncate clients cascade'));
beforeEach(() => backend.insert('clients', [client]));

async function offer(fields: Partial<ReturnType<typeof anInvoice>> = {}) {
  const quote = anInvoice({ type: 'quote', client_id: client.id, quote_meta, items, ...fields });
  await backend.insert('invoices', [quote]);
  return quote;
}
const stored = async ({ id }: { id: string }) =>
  (await backend.regions.AU.db.query('select status, valid_until::text from invoices where id = $1', [id]))
    .rows[0];

const refused = (messageKey: string) => ({ ok: false, messageKey });

test.each([
  ['it waits', {}, { ok: true, value: { items: [{ price: 45 }], seasonalTerms: { total_visits: 10 } } }],
  ['it is booked', { root_job_id: visit.id }, refused('client.seasonalAlreadyBooked')],
  ['a bill is charged', { billing_status: 'processing' }, refused('client.quoteNeedsReview')],
  ['the server has not made it yet', null, refused('client.quoteNeedsReview')],
] as const)('the first visit of a plan, when %s', async (_case, fields, expected) => {
  setClock('2026-04-06T09:00[Australia/Brisbane]');
  const quote = await offer({ accepted_at });
  await backend.insert('jobs', [visit]);
  const plan = aSeasonalPlan({ client_id: client.id, origin_quote_id: quote.id, ...fields });
  if (fields) await backend.insert('seasonal_plans', [plan]);
  expect(await prepareFirstVisit({ quote })).toMatchObject(expected);
});

test('a season that was to start yesterday needs a new quote, with or without signal', async () => {
  const quote = await offer({ accepted_at });
  backend.faults.next({ path: '/rest/v1/seasonal_plans' }, 'cut', { times: Infinity });
  setClock('2026-04-06T09:00[Australia/Brisbane]');
  expect(await prepareFirstVisit({ quote })).toEqual(refused('common.connectionRetry'));
  setClock('2026-04-07T09:00[Australia/Brisbane]');
  expect(await prepareFirstVisit({ quote })).toEqual(refused('quickAdd.seasonalStartPassed'));
});

test('an offer is withdrawn until the client accepts it', async () => {
  const [open, taken] = [await offer(), await offer({ accepted_at })];
  backend.faults.next({ method: 'PATCH' }, { status: 400 });
  expect(await withdrawOffer(open.id)).toEqual(refused('quotes.voidError'));
  expect(await withdrawOffer(open.id)).toMatchObject({ ok: true });
  expect(await withdrawOffer(taken.id)).toEqual(refused('seasonals.withdrawRefused'));
  expect([await stored(open), await stored(taken)]).toMatchObject([{ status: 'void' }, { status: 'sent' }]);
});

test.each([
  [{ success: true }, { sent: true }],
  [
    { success: true, code: 'waiting' },
    { sent: false, waiting: true },
  ],
  [{ code: 'email_unconfirmed' }, { sent: false, unconfirmed: true }],
  [{ code: 'missing_client_email' }, { sent: false }],
])('a new last day stays, whatever becomes of its e-mail: %j', async (body, outcome) => {
  const quote = await offer();
  backend.faults.next({ path: '/functions/v1/send-invoice-email' }, { status: 200, body });
  const plan = { until: '2031-01-08', days: 7 };
  expect(await redateOffer(quote.id, null, plan)).toEqual({
    ok: true,
    value: { until: plan.until, ...outcome },
  });
  expect(await stored(quote)).toMatchObject({ valid_until: plan.until });
});

test('a missing address is not blamed on the connection', async () => {
  await backend.regions.AU.db.query('update clients set email = null');
  expect(await emailOffer((await offer()).id)).toEqual(refused('contracts.errNoEmail'));
});

test('a draft is not e-mailed when it can’t be given its last day', async () => {
  const quote = await offer({ status: 'draft' });
  backend.faults.next({ path: '/rest/v1/profiles' }, { status: 400 });
  expect(await emailOffer(quote.id)).toEqual(refused('quoteExpiry.saveFailed'));
  expect(backend.faults.requests({ path: '/functions/v1/send-invoice-email' })).toEqual([]);
});

import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../../../local/rows';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aJob, anInvoice } from '../../../tests/support/records';
import { voidUnbookedQuote } from './quoteBookings';
import { quoteBusinessToday, validUntilFor } from './quoteValidity';
import { prepareQuote } from './prepareQuote';
import { loadQuoteValidity, planRedate, prepareDraftQuoteValidity, redateQuote } from './validityData';

const backend = freshBackend();
freshPhone(backend);
const business = people.owner.id;
const accepted = { accepted_at: '2025-04-01T08:00:00Z' };
const inDays = (days: number) => validUntilFor(days, quoteBusinessToday());
const stored = (id: string) => loadQuoteValidity(id, business);

async function quote(fields: Partial<Row<'invoices'>> = {}): Promise<string> {
  const row = anInvoice({ type: 'quote', ...fields });
  await backend.insert('invoices', [row]);
  return row.id;
}

beforeEach(async () => {
  await backend.regions.AU.db.query('update profiles set default_quote_valid_days = 30');
});

test.each([
  ['nothing chosen', { status: 'draft' }, 30],
  ['no expiry chosen', { status: 'draft', valid_days: 0 }, 0],
  ['sent without a day', { status: 'sent' }, null],
  // Sent with its old last day, this quote would already be expired.
  [
    'a chosen day that a draft has waited past',
    { status: 'draft', valid_days: 7, valid_until: inDays(-1) },
    7,
  ],
] as const)('how long a quote holds from a send on: %s', async (_case, fields, days) => {
  const id = await quote(fields);
  expect(await prepareDraftQuoteValidity(id)).toBe(true);
  expect(await stored(id)).toMatchObject({ valid_days: days, valid_until: days ? inDays(days) : null });
});

test('a draft loses a provincial tax that was switched off since', async () => {
  await backend.regions.AU.db.query(
    `update profiles set country = 'CA', is_gst_registered = true, invoice_setup_complete = true,
       secondary_tax_label = null, secondary_tax_rate = null where id = $1`,
    [business],
  );
  const taxes = { gst_amount: 5, secondary_tax_amount: 7, secondary_tax_label: 'PST' };
  const price = { items: [{ description: 'Mowing', price: 100 }], net_amount: 100, total_amount: 112 };
  const id = await quote({ status: 'draft', ...price, ...taxes });
  expect(await prepareQuote(id)).toBe(true);
  const { rows } = await backend.regions.AU.db.query(
    'select total_amount::float, gst_amount::float, secondary_tax_amount from invoices where id = $1',
    [id],
  );
  expect(rows).toEqual([{ total_amount: 105, gst_amount: 5, secondary_tax_amount: null }]);
});

test("a quote isn't sent when the default can't be read", async () => {
  backend.faults.next({ path: '/rest/v1/profiles' }, { status: 400 });
  expect(await prepareDraftQuoteValidity(await quote({ status: 'draft' }))).toBe(false);
});

test('a choice that another phone makes meanwhile stands', async () => {
  const id = await quote({ status: 'draft' });
  const write = backend.faults.next({ method: 'PATCH' }, 'stall');
  const prepared = prepareDraftQuoteValidity(id);
  await expect.poll(() => backend.faults.requests({ method: 'PATCH' })).toHaveLength(1);
  await backend.regions.AU.db.query('update invoices set valid_days = 0 where id = $1', [id]);
  write.release();
  expect(await prepared).toBe(true);
  expect(await stored(id)).toMatchObject({ valid_days: 0, valid_until: null });
});

test.each([
  [21, undefined, 21],
  [0, undefined, 30],
  [0, null, 14],
])('a quote of %s days with the default %s is sent again for %s', async (valid_days, usual, days) => {
  expect(await planRedate({ valid_days }, usual)).toEqual({ days, until: inDays(days) });
});

test('the confirmed day is written, unless the client has accepted meanwhile', async () => {
  const [open, taken] = [await quote(), await quote(accepted)];
  const plan = { until: '2031-01-08', days: 7 };
  expect(await redateQuote(open, {}, null, plan)).toEqual(plan);
  expect(await stored(open)).toMatchObject({ valid_until: plan.until, valid_days: 7 });
  expect(await redateQuote(taken, {}, null, plan)).toBeNull();
  expect(await stored(taken)).toMatchObject({ valid_until: null });
});

test('only a quote from which nothing is booked is voided, and never an invoice', async () => {
  const [free, booked] = [await quote(accepted), await quote(accepted)];
  await backend.insert('jobs', [
    aJob({ origin_quote_id: free, archived: true }),
    aJob({ origin_quote_id: booked }),
  ]);
  const outcomes = [];
  for (const id of [free, free, booked, await quote({ type: 'invoice' })]) {
    outcomes.push(await voidUnbookedQuote(id, business));
  }
  expect(outcomes).toEqual(['voided', 'changed', 'changed', 'changed']);
  expect([(await stored(free))?.status, (await stored(booked))?.status]).toEqual(['void', 'sent']);
});

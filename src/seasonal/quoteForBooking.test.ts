import { expect, test } from 'vitest';
import { quoteForBooking } from './quoteForBooking';

const quote = {
  id: 'q',
  status: 'sent',
  accepted_at: '2026-03-01T08:00:00Z',
  items: [{ description: 'Mowing, 10 visits', price: 605 }],
  invoice_note: 'Side gate',
} as const;
const terms = {
  type: 'seasonal',
  service_type: 'Mowing',
  frequency: 'Weekly',
  start_date: '2026-04-01',
  total_visits: 10,
  visit_price_cents: 6050,
  billing_day: 1,
  monthly_amount_cents: 20_200,
  total_payments: 3,
  next_billing_date: '2026-04-01',
};
const season = (change: object) => quoteForBooking({ ...quote, quote_meta: { ...terms, ...change } });

test('a plain quote is booked with its lines and its note, and not at all without lines', () => {
  const { invoice_note, ...booked } = quote;
  expect(quoteForBooking(quote)).toEqual({ ...booked, notes: invoice_note });
  const items = [{ description: 'Beds', price: 60, quantity: 1.5, unit: 'H', unit_price: 40 }];
  expect(quoteForBooking({ ...quote, items })?.items).toEqual(items);
  expect(quoteForBooking({ ...quote, items: [], quote_meta: terms })).toBeNull();
});

test.each([
  ['AU', [60, 40.05], { total_amount: 110.06, net_amount: 100.05 }, [66, 44.06]],
  ['AU', [66, 44], { total_amount: 110, net_amount: 100 }, [66, 44]],
  ['US', [64.2, 42.8], { total_amount: 107, net_amount: 100 }, [60, 40]],
  ['US', [60, 40], { total_amount: 107, net_amount: 100 }, [60, 40]],
])('in %s %j is booked so that the invoice comes to the %j that were accepted', (...row) => {
  const [country, quoted, amounts, booked] = row;
  const items = quoted.map((price) => ({ description: 'Mowing', price }));
  const prices = quoteForBooking({ ...quote, ...amounts, items }, country)?.items.map(({ price }) => price);
  expect(prices).toEqual(booked);
});

test('a season is booked at the price of one visit, without an end or a time that makes no sense', () => {
  expect(season({ start_time: '24:00', end_date: '2026-03-31', freq_days: 7 })).toMatchObject({
    items: [{ description: 'Mowing', price: 60.5 }],
    seasonalTerms: { ...terms, start_time: null, end_date: null, freq_days: 7 },
  });
});

test("a season's bills need not add up, but incomplete terms are never booked as a plain quote", () => {
  expect(season({ monthly_amount_cents: 1, start_time: '07:30' })?.seasonalTerms?.start_time).toBe('07:30');
  expect(season({ billing_day: 10 })).toBeNull();
});

import { expect, test } from 'vitest';
import { seasonalQuoteTerms } from './seasonTerms.ts';

const terms = {
  service_type: 'Mowing',
  frequency: 'Weekly',
  total_visits: 10,
  visit_price_cents: 4500,
  start_date: '2026-03-10',
  billing_day: 15,
  monthly_amount_cents: 22_500,
  total_payments: 2,
  next_billing_date: '2026-03-15',
};
const read = (fields = {}) => seasonalQuoteTerms({ type: 'seasonal', tzid: 'Etc/UTC', ...terms, ...fields });

test('what is optional is worked out or dropped, and never spoils the terms', () => {
  const bare = { ...terms, season_total_cents: 45_000, end_date: null, start_time: null };
  expect(read()).toEqual(bare);
  expect(read({ season_total_cents: '1', end_date: '2026-03-09', start_time: '7:30' })).toEqual(bare);
  const known = { end_date: '2026-03-10', start_time: '07:30' };
  expect(read(known)).toEqual({ ...bare, ...known });
});

test.each([
  ['a plain quote', { type: undefined }],
  ['a blank service', { service_type: ' ' }],
  ['a price as text', { visit_price_cents: '4500' }],
  ['another billing day', { billing_day: 2 }],
  ['a day in another form', { start_date: '2026-3-1' }],
  ['a total that is a cent off', { season_total_cents: 45_001 }],
  ['a last bill of nothing', { total_payments: 3 }],
  ['bills that fall short', { monthly_amount_cents: 22_499 }],
])('no terms: %s', (_case, fields) => expect(read(fields)).toBeNull());

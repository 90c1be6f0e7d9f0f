import { describe, expect, test } from 'vitest';
import { addDays } from './days.ts';
import {
  type PlanForContract,
  planMismatches,
  type StoredTerms,
  termsFromPlan,
  validateContractTerms,
} from './terms.ts';

const aPlan = (fields: Partial<PlanForContract> = {}): PlanForContract => ({
  service_type: 'Mowing',
  frequency: 'Weekly',
  start_date: '2026-04-06',
  total_visits: 10,
  total_payments: 6,
  monthly_amount_cents: 100,
  season_total_cents: 550,
  billing_day: 15,
  payments_made: 0,
  next_billing_date: null,
  ...fields,
});

const business = { name: 'Dana Lawns', address: '1 Main St', email: 'dana@example.com', phone: '5125550100' };
const client = { name: 'Gil Park', address: '9 Elm St', email: null, phone: null, state: 'TX' };

describe('from a plan', () => {
  test('a contract says what the plan will do', () => {
    expect(termsFromPlan(aPlan())).toEqual({
      frequency: 'Weekly',
      startDate: '2026-04-06',
      endDate: '2026-06-08', // of the last visit
      priceBasis: 'per_month',
      priceCents: 100,
      totalPriceCents: 550,
      payments: 6,
      includedVisits: 10,
      firstBillingDate: '2026-04-15',
    });
    expect(termsFromPlan(aPlan({ season_total_cents: null, frequency: 'Monthly' }))).toMatchObject({
      totalPriceCents: 600,
      frequency: 'Monthly (4w)',
      endDate: '2026-12-14',
    });
  });

  test.each([
    ['Daily', 1],
    ['Quarterly', 91],
    ['6 Months', 182],
  ])('%s: %i days between two visits', (frequency, days) => {
    const { start_date } = aPlan();
    expect(termsFromPlan(aPlan({ frequency, total_visits: 2 }))?.endDate).toBe(addDays(start_date, days));
  });

  test.each([
    ['the billing day has passed', { start_date: '2026-04-20' }, '2026-05-15'],
    ['no such billing day', { billing_day: 31 }, '2026-04-06'],
    ['three bills are out', { next_billing_date: '2026-09-01', payments_made: 3 }, '2026-06-01'],
    ['in a shorter month', { next_billing_date: '2026-03-31', payments_made: 1 }, '2026-02-28'],
  ])('first bill: %s', (_case, fields, day) =>
    expect(termsFromPlan(aPlan(fields))?.firstBillingDate).toBe(day),
  );

  test.each([
    ['nothing left for the last bill', { season_total_cents: 500 }],
    ['a last bill above the others', { season_total_cents: 601 }],
    ['no payments', { total_payments: 0 }],
    ['61 payments', { total_payments: 61, season_total_cents: null }],
    ['no price', { monthly_amount_cents: 0 }],
    ['more payments made than there are', { payments_made: 7 }],
    ['an unknown frequency', { frequency: 'weekly' }],
    ['no visits', { total_visits: 0 }],
    ['no such day', { start_date: '2026-02-30' }],
  ])('unreadable: %s', (_case, fields) => {
    expect(termsFromPlan(aPlan(fields))).toBeNull();
    expect(planMismatches({}, aPlan(fields))).toEqual(['unreadable']);
  });
});

test.each<[string, StoredTerms, string[]]>([
  ['none', { serviceDescription: ' MOWING ' }, []],
  ['service', { serviceDescription: 'Hedges' }, ['service']],
  ['frequency and start', { frequency: 'Daily', startDate: '2026-04-07' }, ['frequency', 'start_date']],
  ['end', { endDate: '2026-06-09' }, ['end_date']],
  ['visits', { includedVisits: null }, ['end_date']],
  ['price basis', { priceBasis: 'per_visit' }, ['price']],
  ['season price', { totalPriceCents: undefined }, ['price']],
  ['first bill', { firstBillingDate: '2026-04-16' }, ['payments']],
  ['number of bills', { payments: 5 }, ['payments']],
])('where the terms left the plan: %s', (_case, changes, mismatches) => {
  const terms = { ...termsFromPlan(aPlan())!, serviceDescription: 'Mowing', ...changes };
  expect(planMismatches(terms, aPlan())).toEqual(mismatches);
  expect(planMismatches(terms, aPlan({ service_type: null }))).toEqual(
    mismatches.filter((code) => code !== 'service'),
  );
});

describe('before a contract is sent', () => {
  const byHand: StoredTerms = {
    business,
    client,
    serviceDescription: 'Mowing',
    frequency: 'Weekly',
    startDate: '2026-03-01',
    endDate: '2026-05-31',
    priceBasis: 'per_visit',
    priceCents: 4500,
    payments: null,
    includedVisits: null,
    noticeDays: 30,
  };
  const inState = (state: string | null, more = {}) => ({ client: { ...client, state, ...more } });

  test.each<[string, StoredTerms, string[]]>([
    ['written by hand', {}, []],
    ['from a plan', termsFromPlan(aPlan())!, []],
    ['at every limit', { endDate: addDays('2026-03-01', 1830)!, priceCents: 10_000_000, noticeDays: 90 }, []],
    ['a day too long', { endDate: addDays('2026-03-01', 1831)! }, ['end_date']],
    ['ends before it starts', { endDate: '2026-02-28' }, ['end_date']],
    ['no start', { startDate: '' }, ['start_date']],
    ['too dear', { priceCents: 10_000_001 }, ['price']],
    ['part of a cent', { priceCents: 10.5 }, ['price']],
    ['no season price', { totalPriceCents: 0 }, ['price']],
    ['too many payments', { payments: 61 }, ['payments']],
    ['visits that do not fit', { includedVisits: 13 }, ['end_date']],
    ['no such billing day', { priceBasis: 'per_month', firstBillingDate: '2026-02-30' }, ['payments']],
    ['notice of 91 days', { noticeDays: 91 }, ['notice_days']],
    ['notice of -1 days', { noticeDays: -1 }, ['notice_days']],
    ['an older frequency name', { frequency: 'Monthly' }, ['frequency']],
    ['no such state', inState('ZZ'), ['service_state']],
    ['Ohio without a signature', { ...inState('OH'), sellerSignedName: ' ' }, ['seller_signature']],
    ['Ohio', { ...inState('OH'), sellerSignedName: 'Dana Ray' }, []],
    [
      'California without a phone',
      { ...inState('CA'), business: { ...business, phone: null } },
      ['business_contact'],
    ],
    ['New York without a phone', { ...inState('NY'), business: { ...business, phone: null } }, []],
  ])('%s', (_case, changes, problems) =>
    expect(validateContractTerms({ ...byHand, ...changes })).toEqual(problems),
  );

  test('what a stored draft lacks, or holds in another form, is named and never fails', () => {
    const missing = [
      'business_name',
      'business_address',
      'client_name',
      'service_address',
      'service_state',
      'service_description',
      'frequency',
      'start_date',
      'end_date',
      'price',
      'notice_days',
    ];
    expect(validateContractTerms({})).toEqual(missing);
    const odd = {
      business: null,
      client: 'Gil',
      frequency: 7,
      startDate: [],
      priceCents: '45',
      noticeDays: '30',
    };
    expect(validateContractTerms(odd as unknown as StoredTerms)).toEqual(missing);
  });
});

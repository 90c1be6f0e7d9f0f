import { expect, test } from 'vitest';
import { aJob, aMember, anExpense } from '../../tests/support/records';
import { getTaxConfig } from '@/i18n/tax';
import {
  estimateCrewPay,
  isCrewPayCategory,
  normaliseCategory,
} from '../../supabase/functions/_shared/hours/crewPay';
import type { ClockEntry } from '../../supabase/functions/_shared/hours/types';
import { buildProfitAndLoss, humaniseCategory, type ProfitAndLossInput } from './profitAndLoss';

const income = {
  gross: 1100,
  gst: 100,
  provincialTax: null,
  net: 1000,
  count: 3,
  totalFees: 20,
  netReceived: 1080,
  refundGross: 110,
  refundGst: 10,
  refundCount: 1,
};

const OWNER = 'owner';
const member = (display_name: string, hourly_rate: number | null = 30) =>
  aMember({ user_id: display_name, display_name, hourly_rate });
const owner = aMember({ user_id: OWNER, display_name: 'Sam', role: 'admin', hourly_rate: 90 });

/** Eight hours on the clock */
const shift = (user_id: string, scheduled_date: string): ClockEntry => ({
  id: user_id + scheduled_date,
  user_id,
  scheduled_date,
  clock_in: `${scheduled_date}T08:00:00Z`,
  clock_out: `${scheduled_date}T16:00:00Z`,
  source: 'crew',
  auto_clock_out: false,
});

const crew = (...names: string[]) =>
  estimateCrewPay(
    [owner, ...names.map((name) => member(name))],
    [],
    [OWNER, ...names].flatMap((name) => [shift(name, '2025-03-03'), shift(name, '2025-04-01')]),
    OWNER,
  );

const wages = (fields: Parameters<typeof anExpense>[0] = {}) =>
  anExpense({
    category: 'wages',
    gst_code: 'excluded',
    amount: 500,
    date_incurred: '2025-03-31',
    description: '',
    ...fields,
  });

const pnl = (fields: Partial<ProfitAndLossInput> = {}) =>
  buildProfitAndLoss({
    income,
    expenses: [],
    cfg: getTaxConfig('AU'),
    isRegistered: true,
    crewEstimate: null,
    crewUnavailable: false,
    includeCrewEstimate: true,
    ...fields,
  });

test('a rate that no longer holds still counts for the months before', () => {
  const tom = { ...member('Tom', null), past_rates: [{ until: '2025-04-01', rate: 30 }] };
  const entries = [shift('Tom', '2025-03-03'), shift('Tom', '2025-04-01')];
  const estimate = estimateCrewPay([owner, tom], [], entries, OWNER);
  expect(estimate).toMatchObject({ total: 240, missingRateNames: ['Tom'] });
  expect(pnl({ crewEstimate: estimate }).crew).toMatchObject({ estimate: 240, missingRateNames: ['Tom'] });
});

test('the crew’s pay comes by member and month, without the owner’s', () => {
  const jobs = [
    aJob({
      scheduled_date: '2025-03-04',
      assigned_to: OWNER,
      helper_id: 'Tom',
      started_at: '2025-03-04T09:00:00Z',
      completed_at: '2025-03-04T10:20:00Z',
    }),
  ];
  const entries = [OWNER, 'Tom', 'Una'].map((name) => shift(name, '2025-04-01'));
  expect(
    estimateCrewPay([owner, member('Una', null), member('Tom'), member('Vic')], jobs, entries, OWNER),
  ).toEqual({
    total: 280,
    members: [
      {
        userId: 'Tom',
        name: 'Tom',
        hours: 9.33,
        pay: 280,
        months: [
          { month: '2025-03', hours: 1.33, pay: 40 },
          { month: '2025-04', hours: 8, pay: 240 },
        ],
      },
      {
        userId: 'Una',
        name: 'Una',
        hours: 8,
        pay: null,
        months: [{ month: '2025-04', hours: 8, pay: null }],
      },
    ],
    missingRateNames: ['Una'],
  });
  expect(estimateCrewPay([owner], [], entries, OWNER)).toBeNull();
});

test.each([
  ['nobody', {}, ['Tom 04', 'Una 04']],
  ['a member', { description: 'Wages Tom' }, ['Tom 04', 'Una 03', 'Una 04']],
  ['a member as the vendor', { vendor: 'TOM’s pay' }, ['Tom 04', 'Una 03', 'Una 04']],
  ['a longer word', { description: 'Tomas, Éuna' }, ['Tom 04', 'Una 04']],
  ['two members', { description: 'Tom and Una' }, ['Tom 04', 'Una 04']],
])('wages of March that name %s take the place of its estimate', (_case, fields, left) => {
  const { crew: pay } = pnl({ expenses: [wages(fields)], crewEstimate: crew('Tom', 'Una') });
  expect(
    pay.members.flatMap(({ name, months }) => months.map(({ month }) => `${name} ${month.slice(5)}`)),
  ).toEqual(left);
  expect(pay).toMatchObject({ source: 'mixed', actual: 500, estimate: left.length * 240 });
  expect(pay.amount).toBe(500 + left.length * 240);
});

test.each([
  ['Wages Tess', ['Tess Moroney', 'Jai Coleman'], ['Jai Coleman']],
  ['Wages Tess Moroney', ['Tess Moroney', 'Tess Hall', 'Jai Coleman'], ['Tess Hall', 'Jai Coleman']],
  ['Wages Tess and Jai', ['Tess Moroney', 'Tess Hall', 'Jai Coleman', 'Una Bell'], []],
  ['Crew wages', ['Crew 1', 'Jai Coleman'], []],
  ['Sueldos julio', ['Julio Paz', 'Jai Coleman'], []],
  ['Wages Tess and June', ['Tess Moroney', 'June Hall', 'Una Bell'], []],
])('"%s" in a crew of %j leaves the estimates of %j', (description, names, left) => {
  const { crew: pay } = pnl({ expenses: [wages({ description })], crewEstimate: crew(...names) });
  const inMarch = pay.members.filter(({ months }) => months[0]!.month === '2025-03');
  expect(inMarch.map(({ name }) => name).toSorted()).toEqual(left.toSorted());
});

test.each([
  ['the month of one of them', '2025-03-31', ['Jai 03', 'Jai 05', 'Tess 04']],
  ['a month without both', '2025-05-02', ['Jai 03', 'Jai 05', 'Tess 03', 'Tess 04']],
])('of two members called Tess, wages in %s take the place of no other’s estimate', (_case, date, left) => {
  const entries = [
    shift('Tess Moroney', '2025-03-03'),
    shift('Jai Coleman', '2025-03-03'),
    shift('Tess Hall', '2025-04-01'),
    shift('Jai Coleman', '2025-05-01'),
  ];
  const members = ['Tess Moroney', 'Jai Coleman', 'Tess Hall'].map((name) => member(name));
  const { crew: pay } = pnl({
    expenses: [wages({ description: 'Wages Tess', date_incurred: date })],
    crewEstimate: estimateCrewPay([owner, ...members], [], entries, OWNER),
  });
  const months = pay.members.flatMap(({ name, months }) =>
    months.map(({ month }) => `${name.split(' ')[0]} ${month.slice(5)}`),
  );
  expect(months.toSorted()).toEqual(left);
});

test.each([
  ['of $90', { amount: 90 }, 90, 870],
  ['of more than the crew’s month', { amount: 600 }, 600, 480],
  ['that names a member', { amount: 90, vendor: 'Tom' }, 90, 720],
  ['from another Una', { amount: 90, vendor: 'Una Hall' }, 90, 870],
])('a subcontractor’s bill %s', (_case, fields, actual, estimate) => {
  const bill = wages({ category: 'contract_labor', ...fields });
  const { crew: pay } = pnl({ expenses: [bill], crewEstimate: crew('Tom', 'Una Bell') });
  expect(pay).toMatchObject({ actual, estimate, amount: actual + estimate });
});

test('a name of two letters is never looked for', () => {
  const { crew: pay } = pnl({ expenses: [wages({ description: 'Al' })], crewEstimate: crew('Al', 'Tom') });
  expect(pay.members.map(({ months }) => months.length)).toEqual([1, 1]);
});

test('wages that cost nothing after tax cover no month', () => {
  const free = wages({ gst_code: 'gst', amount: 10, gst_amount: 10 });
  expect(pnl({ expenses: [free], crewEstimate: crew('Tom') }).crew).toMatchObject({
    source: 'estimate',
    estimate: 480,
  });
});

test('an estimate that the user leaves out is told, but not counted', () => {
  const { crew: pay, netProfit } = pnl({ crewEstimate: crew('Tom'), includeCrewEstimate: false });
  expect(pay).toMatchObject({ excluded: true, estimate: 480, amount: 0 });
  expect(netProfit).toBe(980);
});

test('a profit is whole once all pay of the crew is known', () => {
  const crewEstimate = estimateCrewPay([owner, member('Una', null)], [], [shift('Una', '2025-03-03')], OWNER);
  expect(pnl({ crewEstimate })).toMatchObject({ complete: false, crew: { missingRateNames: ['Una'] } });
  expect(pnl({ crewEstimate, expenses: [wages()] }).complete).toBe(true);
  expect(pnl({ crewUnavailable: true }).complete).toBe(false);
});

test('expenses are grouped by category, however it was typed', () => {
  const expense = (category: string | null, amount: number | null, fields = {}) =>
    anExpense({ category, amount, gst_code: 'gst_free', ...fields });
  const expenses = [
    expense(null, 500),
    expense('Fuel ', 20),
    expense('phone', 50),
    expense('fuel', 22, { gst_code: 'gst', gst_amount: 2 }),
    expense('fuel', 900, { needs_review: true }),
    expense('phone', null),
    wages({ amount: 100 }),
  ];
  const whole = pnl({ expenses });
  expect(whole.expenseLines).toEqual([
    { key: 'phone', raw: 'phone', amount: 50, count: 2 },
    { key: 'fuel', raw: 'Fuel', amount: 40, count: 2 },
    { key: null, raw: null, amount: 500, count: 1 },
  ]);
  expect(whole).toMatchObject({
    income: 1100,
    refunds: 100,
    grossReceived: 1100,
    taxCollected: 100,
    cardFees: 20,
    grouped: true,
    expensesTotal: 590,
    expenseCount: 5,
    expensesMissingAmount: 1,
    crew: { source: 'actual', amount: 100 },
    netProfit: 290,
  });
  expect(pnl({ expenses: [expense(null, 1), expense('- ', 2), wages()] })).toMatchObject({
    grouped: false,
    expenseLines: [{ key: null, raw: null, amount: 3, count: 2 }],
  });
});

test('categories in words', () => {
  expect(['Mano de obra', 'Nómina', 'Wages ', 'Fuel', null].map(isCrewPayCategory)).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
  expect(normaliseCategory(' - ')).toBeNull();
  expect(humaniseCategory('contract_labor')).toBe('Contract labor');
});

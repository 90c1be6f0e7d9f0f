import { afterEach, expect, test } from 'vitest';
import { aJob, anExpense } from '../../tests/support/records';
import { setCachedTzid } from '@/core/identity';
import {
  generateExpenseCSV,
  generateIncomeCSV,
  getCSVFilename,
  getExpenseCSVFilename,
  withSource,
} from './csv';
import type { IncomeRow } from './types';

afterEach(() => setCachedTzid(null));

const row = (fields: Partial<IncomeRow> = {}): IncomeRow => ({
  ...aJob({ price: 110, payment_status: 'paid', service_type: 'Mowing' }),
  client: { id: 'c', name: 'Ada Fern', pass_fees: null },
  invoice: null,
  ...fields,
});

/** Without the header */
const linesOf = (csv: string) => csv.split('\n').slice(1, -1);
const incomeLine = (fields: Partial<IncomeRow>, country = 'AU') =>
  linesOf(generateIncomeCSV([row(fields)], true, country))[0];

test.each([
  [
    'a card payment without a recorded fee',
    { stripe_payment_intent_id: 'pi_1' },
    ',,Ada Fern,Mowing,pi_1,PAID,100.00,10.00,110.00,3.17,106.83',
  ],
  [
    'an invoice with its fee',
    { invoice: [{ total_amount: 113.3, gst_amount: 10, stripe_fee: 3.3 }] },
    ',,Ada Fern,Mowing,,PAID,103.30,10.00,113.30,3.30,110.00',
  ],
  [
    'a refund, with what came back of the fee',
    {
      price: -55,
      client: null,
      service_type: 'Refund',
      payment_status: 'refunded' as const,
      invoice: { total_amount: -55, gst_amount: -5, stripe_fee: -0.5 },
    },
    ',,Unknown,Refund,,REFUNDED,-50.00,-5.00,-55.00,-0.50,-54.50',
  ],
  [
    'texts that a spreadsheet would take for a formula or for two cells',
    { client: { id: 'c', name: '=HYPERLINK("x")', pass_fees: null }, service_type: 'Mow, edge' },
    `,,"'=HYPERLINK(""x"")","Mow, edge",,PAID,100.00,10.00,110.00,0.00,110.00`,
  ],
])('the income file has %s', (_case, fields, line) => {
  expect(incomeLine(fields)).toBe(line);
});

test('in the US the tax has its name there, and isn’t received', () => {
  const taxed = row({ invoice: { total_amount: 108, gst_amount: 8 } });
  const [header, line] = generateIncomeCSV([taxed], true, 'US').split('\n');
  expect(header).toMatch(/^Date of Service,.*,Subtotal \(ex Sales Tax\),Sales Tax,Total \(inc Sales Tax\),/);
  expect(line).toMatch(/,100.00,8.00,108.00,0.00,100.00$/);
});

test('a province’s tax has a column of its own', () => {
  const taxes = { total_amount: 112, gst_amount: 5, secondary_tax_amount: 7, secondary_tax_label: 'PST' };
  const csv = generateIncomeCSV([row({ invoice: taxes }), row()], true, 'CA');
  const [header, line, untaxed] = csv.split('\n');
  expect(header).toMatch(/,Subtotal \(ex GST\/HST\),GST\/HST,Total \(inc GST\/HST\),.*,Net Received,PST$/);
  expect(line).toMatch(/,100.00,5.00,112.00,0.00,112.00,7.00$/);
  expect(untaxed).toMatch(/,0.00$/);
  const last = withSource(csv, { startKey: null, endKey: null }, 'CA').split('\n').at(-2);
  expect(last!.split(',')).toHaveLength(header!.split(',').length);
});

test('moments are written as the business’s days', () => {
  setCachedTzid('Australia/Sydney');
  const times = { completed_at: '2025-06-30T13:59:59.5+00:00', paid_at: '2025-06-30T14:00:00+00:00' };
  expect(incomeLine(times)).toMatch(/^2025-06-30,2025-07-01,/);
  expect(linesOf(generateExpenseCSV([anExpense({ date_incurred: '2026-07-01' })], 'AU'))[0]).toMatch(
    /^2026-07-01,/,
  );
});

test('jobs on one invoice share a line', () => {
  const invoice = { id: 'i1', total_amount: 110, gst_amount: 10 };
  expect(linesOf(generateIncomeCSV([row({ invoice }), row({ invoice }), row()], true, 'AU'))).toHaveLength(2);
});

test('the expense file has what counts, with its tax and the line of the tax return', () => {
  const expenses = [
    anExpense({ vendor: '+Fuel "Co"', amount: 66, gst_amount: 6 }),
    anExpense({ needs_review: true }),
    anExpense({ description: null, category: 'Old words', gst_code: null, gst_included: false, amount: 5 }),
    anExpense({
      description: 'Mower',
      category: 'equipment',
      is_capital: true,
      amount: 1100,
      gst_amount: 100,
    }),
    anExpense({ category: null, amount: null, gst_amount: null }),
  ];
  expect(linesOf(generateExpenseCSV(expenses, 'AU', null, true))).toEqual([
    `2025-01-06,Mower fuel,66.00,6.00,60.00,"'+Fuel ""Co""",Fuel for mowers & equipment,All other expenses,gst,`,
    '2025-01-06,,5.00,0.00,5.00,,Old words,,,',
    '2025-01-06,Mower,1100.00,100.00,1000.00,,Equipment & tools,"Depreciation expenses (Capital purchase: may need depreciation or a write-off, ask your accountant Instant asset write-off if eligible.)",gst,yes',
    '2025-01-06,Mower fuel,0.00,0.00,0.00,,Uncategorised,,gst,',
  ]);
  expect(linesOf(generateExpenseCSV(expenses, 'AU'))[0]).toContain(',66.00,0.00,66.00,');
});

test('files say whose they are, and of which days', () => {
  const year = { startKey: '2025-07-01', endKey: '2026-06-30' };
  expect(getCSVFilename(year)).toBe('Tavrel_Income_2025-07-01_to_2026-06-30.csv');
  const green = { businessName: 'Green, Edge', startKey: null, endKey: null };
  expect(getExpenseCSVFilename(green)).toBe('Tavrel_Expenses_Green__Edge_all_to_time.csv');
  expect(withSource('a,b,c\n\n', { ...green, ...year }, 'AU')).toBe(
    'a,b,c\n"Green, Edge",Period: 1 July 2025 – 30 June 2026,\n',
  );
});

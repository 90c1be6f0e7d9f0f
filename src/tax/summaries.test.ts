import { expect, test } from 'vitest';
import { anExpense, anInvoice, aJob } from '../../tests/support/records';
import { getTaxConfig } from '@/i18n/tax';
import { refundTaxShare, summariseExpenses, summariseIncome, uncoveredFullRefund } from './summaries';
import type { IncomeInvoice, IncomeRow, RefundRow } from './types';

const labels = { seasonal: 'Season', invoice: 'Invoice', refund: 'Refund' };
const terms = (country: string, isRegistered = true) => ({
  cfg: getTaxConfig(country),
  country,
  isRegistered,
  labels,
});

/** Paid, without an invoice. */
const job = (fields: Partial<IncomeRow> = {}): IncomeRow => ({
  ...aJob({ status: 'completed', payment_status: 'paid', price: 110 }),
  client: null,
  invoice: null,
  ...fields,
});
const onInvoice = (fields: Partial<IncomeInvoice> = {}) => ({
  invoice_id: 'i1',
  invoice: { id: 'i1', total_amount: 110, gst_amount: 10, ...fields },
});
const invoice = (fields: Partial<IncomeInvoice> = {}): IncomeInvoice => ({
  ...anInvoice({ total_amount: 220, gst_amount: 20 }),
  client: null,
  ...fields,
});
const refund = (fields: Partial<RefundRow> = {}): RefundRow => ({
  invoiceId: 'i1',
  amount: 55,
  gst: 5,
  refundedAt: '2025-02-01T00:00:00+00:00',
  ...fields,
});

test('a held receipt counts nowhere, and one without an amount is pointed out', () => {
  const expenses = [
    anExpense({ amount: 66, gst_amount: 6 }),
    anExpense({ amount: 88, gst_amount: 8, needs_review: true }),
    anExpense({ amount: null, gst_amount: null }),
    anExpense({ amount: 11, gst_code: null }),
  ];
  const cfg = getTaxConfig('AU');
  expect(summariseExpenses(expenses, cfg, true)).toEqual({
    totalExGst: 70,
    gstPaid: 7,
    count: 3,
    missingAmount: 1,
  });
  expect(summariseExpenses(expenses, cfg, false)).toMatchObject({ totalExGst: 77, gstPaid: 0 });
  expect(summariseExpenses(expenses, cfg, false, 'live')).toMatchObject({ totalExGst: 76, gstPaid: 1 });
});

test('jobs that are billed together bring the amounts of their invoice once', () => {
  const { stats, jobRows } = summariseIncome([job(onInvoice()), job(onInvoice())], [], terms('AU'));
  expect(stats).toMatchObject({ gross: 110, gst: 10, net: 100, count: 2 });
  expect(jobRows).toHaveLength(2);
});

test('a job that was paid without an invoice brought its price, also where prices are without tax', () => {
  const { stats } = summariseIncome([job({ price: 105 })], [], terms('CA'));
  expect(stats).toMatchObject({ gross: 105, gst: 5, net: 100, netReceived: 105 });
});

test('a sales tax that can’t be claimed back is not the business’s to keep', () => {
  const row = job(onInvoice({ gst_amount: 8, secondary_tax_amount: 2, stripe_fee: 3 }));
  expect(summariseIncome([row], [], terms('US')).stats).toMatchObject({ gst: 8, netReceived: 97 });
  expect(summariseIncome([row], [], terms('AU')).stats).toMatchObject({ gst: 8, netReceived: 107 });
});

test('a province’s tax is none of the GST/HST, also in a refund', () => {
  const taxes = { total_amount: 112, gst_amount: 5, secondary_tax_amount: 7, secondary_tax_label: 'PST' };
  const half = refund({ amount: 56, gst: 2.5, provincialTax: 3.5 });
  const { stats } = summariseIncome([job(onInvoice(taxes))], [invoice(taxes)], terms('CA'), [half]);
  expect(stats).toMatchObject({
    gst: 7.5,
    provincialTax: { name: 'PST', amount: 10.5 },
    net: 150,
    refundGst: 6,
  });
});

test.each([
  ['as recorded', { ...onInvoice({ stripe_fee: 2.5 }), pass_fees_to_client: true }, 2.5],
  ['none when nobody chose, as clients then bear it', {}, 0],
  ['estimated when the business bears it', { pass_fees_to_client: false }, 3.17],
  ['by the client’s setting', { client: [{ id: 'c', name: 'Ada', pass_fees: false }] }, 3.17],
  ['none for other money', { pass_fees_to_client: false, stripe_payment_intent_id: null }, 0],
])('the card fee of a job counts %s', (_case, fields, fee) => {
  const paid = job({ stripe_payment_intent_id: 'pi_1', ...fields });
  expect(summariseIncome([paid], [], terms('AU')).stats.totalFees).toBe(fee);
});

test('money that went back counts only where a refund can take it off again', () => {
  const jobs = [
    job({ payment_status: 'refund_pending' }),
    job({ payment_status: 'refunded', ...onInvoice() }),
    job({ payment_status: 'no_invoice' }),
    job({ payment_status: 'disputed' }),
  ];
  expect(summariseIncome(jobs, [], terms('AU')).stats).toMatchObject({ gross: 220, count: 2 });
  expect(summariseIncome(jobs, [], terms('AU'), [], 'live').stats).toMatchObject({ gross: 440, count: 4 });
});

test('refunds lower income, tax and fees, but not while they are under way', () => {
  const { stats, virtualRows } = summariseIncome([], [invoice({ stripe_fee: 4 })], terms('AU'), [
    refund({ feeReversal: 1 }),
    refund({ status: 'pending' }),
    refund({ amount: 0 }),
  ]);
  expect(stats).toEqual({
    gross: 165,
    gst: 15,
    provincialTax: null,
    net: 150,
    count: 1,
    totalFees: 3,
    netReceived: 162,
    refundGross: 55,
    refundGst: 5,
    refundCount: 1,
  });
  expect(virtualRows.map((row) => [row.service_type, row.price])).toEqual([
    ['Invoice', 220],
    ['Refund', -55],
  ]);
});

test.each([
  [{ items: [{ description: 'Hedges' }], seasonal_plan_id: 's' }, 'Hedges'],
  [{ items: [], seasonal_plan_id: 's' }, 'Season'],
  [{ items: null }, 'Invoice'],
])('an invoice with %o is listed as %s', (fields, name) => {
  const { virtualRows } = summariseIncome([], [invoice(fields)], terms('AU'));
  expect(virtualRows[0]!.service_type).toBe(name);
});

test.each([
  ['nothing recorded', [], 110],
  ['a part', [['succeeded', 40]], 70],
  ['all', [['succeeded', 110]], 0],
  [
    'a part, the rest failed',
    [
      ['succeeded', 40],
      ['failed', 70],
    ],
    0,
  ],
  [
    'a part, the rest tried again',
    [
      ['succeeded', 40],
      ['failed', 70],
      ['pending', 70],
    ],
    70,
  ],
] as const)('of 110 that went back, with %s, %s', (_case, recorded, open) => {
  expect(
    uncoveredFullRefund(
      110,
      recorded.map(([status, amount]) => ({ status, amount })),
    ),
  ).toBe(open);
});

test.each([
  [55, 110, 5],
  [200, 110, 10],
  [55, 0, 0],
  [33.33, 110, 3.03],
])('a refund of %d of %d takes %d of 10 tax back', (amount, total, tax) => {
  expect(refundTaxShare(amount, total, 10)).toBe(tax);
});

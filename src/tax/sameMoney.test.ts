import 'fake-indexeddb/auto';
import { beforeEach, describe, expect, test } from 'vitest';
import type { Row } from '../../local/rows';
import { enterAsAccountant, signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { setBusiness } from '../../tests/support/cards';
import { people } from '../../tests/support/people';
import { aClient, aJob, anInvoice } from '../../tests/support/records';
import { setCachedRole } from '@/core/identity';
import { round2Money, toCents } from '@/core/money';
import { computeWizardFinancials, invoiceMoneyColumns } from '@/invoicing/financials';
import { markJobPaidNoInvoice } from '@/invoicing/markPaid';
import { markJobUnpaid } from '@/payments/markUnpaid';
import { refill } from '@/payments/workspace/received/receiptData';
import { RECEIPT_STATES, type StreamKind } from '@/payments/workspace/received/receipts';
import { generateIncomeCSV } from './csv';
import { fetchReportProfile, loadTaxReport } from './loader';
import { profitAndLossOf } from './pnl/statement';

// Every report shows the same amounts to the cent, however the money came in or went back.

const backend = freshBackend();
const businessId = people.owner.id;
const sql = async (text: string, ...values: unknown[]) =>
  (await backend.regions.AU.db.query(text, values)).rows;
const client = aClient();
const paid_at = '2025-08-01T02:00:00Z';
const NO_TAXES = {
  is_gst_registered: false,
  custom_tax_rate: null,
  secondary_tax_label: null,
  secondary_tax_rate: null,
};
const visit = { client_id: client.id, status: 'completed', completed_at: paid_at } as const;

beforeEach(async () => {
  await sql('truncate invoice_refunds, jobs, invoices, clients cascade');
  await backend.insert('clients', [client]);
  await signInApp(backend, 'owner');
  setCachedRole('admin');
});

interface Terms {
  country: string;
  custom_tax_rate: number | null;
  is_gst_registered: boolean;
}

/** An invoice as the app writes it, with the visit that it bills. */
async function bill(terms: Terms, price: number, passFees = false, items = [{ price }]) {
  const financials = computeWizardFinancials({
    items: [{ price }],
    profile: { ...terms, stripe_onboarded: true, stripe_account_id: 'acct_1' },
    isTaxInclusive: terms.country !== 'US',
    gstFree: false,
    passFees,
    isQuote: false,
  });
  const money = invoiceMoneyColumns(financials, false);
  const invoice = anInvoice({ client_id: client.id, items, gst_amount: financials.gst, ...money });
  await backend.insert('invoices', [invoice]);
  await backend.insert('jobs', [
    aJob({ ...visit, price, invoice_id: invoice.id, payment_status: 'invoiced' }),
  ]);
  return { ...invoice, fee: financials.fee };
}

async function payByCard({ id, total_amount, fee }: Awaited<ReturnType<typeof bill>>) {
  const [cents, payment] = [toCents(total_amount), `pi_${id}`];
  await sql(`select begin_card_payment($1, $2, 'sheet', $3)`, id, payment, cents);
  await sql(`select record_card_payment($1, 'succeeded', $1, $2)`, payment, toCents(fee));
  return (share: number) => {
    const refunds = [{ ref: id, cents: cents * share, status: 'succeeded' }];
    return sql('select record_card_refunds($1, $2, 0, false, now())', payment, JSON.stringify(refunds));
  };
}

test.each([
  // Prices include tax. In Australia, three fees are 3.17 and one is 4.22, of which the client bore 3.22.
  ['AU', null, 110, { gross: 1048.22, tax: 95, fees: 13.73, received: 1213.22 }],
  ['GB', null, 120, { gross: 1142.84, tax: 190, fees: 12.24, received: 1322.84 }],
  // Tax comes on top of prices, except for the visit without an invoice.
  ['US', 8, 100, { gross: 1022.26, tax: 75.41, fees: 17.65, received: 1184.26 }],
])('in %s', async (country, custom_tax_rate, price, { gross, tax, fees, received }) => {
  const terms = { country, custom_tax_rate, is_gst_registered: true };
  await sql(
    'update profiles set country = $2, custom_tax_rate = $3, is_gst_registered = true where id = $1',
    businessId,
    country,
    custom_tax_rate,
  );
  await payByCard(await bill(terms, price));
  const withFee = await bill(terms, price, true);
  // The client pays in a way that costs more than the fee on the invoice.
  await payByCard({ ...withFee, fee: withFee.fee + 1 });
  const refundHalf = await payByCard(await bill(terms, price));
  await refundHalf(1 / 2);
  const loseDispute = await payByCard(await bill(terms, price));
  await loseDispute(1);
  await sql('select mark_invoice_paid($1)', (await bill(terms, price)).id);
  const fiveVisits = [{ price: 5 * price, prepaid_visits: 5 }];
  await sql('select mark_invoice_paid($1)', (await bill(terms, 5 * price, false, fiveVisits)).id);
  await backend.insert('jobs', [
    aJob({ ...visit, price, payment_status: 'prepaid' }),
    aJob({ ...visit, price, payment_status: 'paid', paid_at }),
  ]);

  const profile = await fetchReportProfile(businessId);
  const days = { startKey: null, endKey: null };
  const report = (await loadTaxReport({ businessId, profile, ...days, includeCrew: false }))!;
  const kept = round2Money(gross - fees);
  const profit = round2Money(kept - tax);
  const netReceived = country === 'US' ? profit : kept;
  expect(report.income.stats).toMatchObject({ gross, gst: tax, totalFees: fees, netReceived });
  expect(profitAndLossOf(report, profile, true).netProfit).toBe(profit);
  await enterAsAccountant(backend, businessId);
  expect(await fetchReportProfile(businessId)).toEqual(profile);
  expect(await loadTaxReport({ businessId, profile, ...days, includeCrew: false })).toEqual(report);
  await signInApp(backend, 'owner');

  const { jobRows, virtualRows } = report.income;
  const csv = generateIncomeCSV([...jobRows, ...virtualRows], true, country, custom_tax_rate);
  const lines = csv.trim().split('\n').slice(1);
  const columns = [-5, -4, -3, -2, -1].map((column) =>
    sumOf(lines.map((line) => Number(line.split(',').at(column)))),
  );
  expect(columns).toEqual([round2Money(gross - tax), tax, gross, fees, netReceived]);

  const streams = (Object.keys(RECEIPT_STATES) as StreamKind[]).map((kind) =>
    refill(businessId, { kind, cursor: null, buffer: [], exhausted: false }),
  );
  const receipts = (await Promise.all(streams)).flatMap(({ buffer }) => buffer);
  expect(sumOf(receipts.map(({ amount }) => amount))).toBe(received);
});

const MELBOURNE = { country: 'AU', is_gst_registered: true };
const TORONTO = { country: 'CA', is_gst_registered: true, secondary_tax_label: 'PST', secondary_tax_rate: 7 };
const DENVER = { country: 'US', is_gst_registered: true, custom_tax_rate: 8 };

describe('a payment without an invoice keeps the taxes of its day', () => {
  const report = async () => {
    const profile = await fetchReportProfile(businessId);
    const days = { startKey: null, endKey: null };
    const { income, isRegistered } = (await loadTaxReport({
      businessId,
      profile,
      ...days,
      includeCrew: false,
    }))!;
    const csv = generateIncomeCSV(income.jobRows, isRegistered, profile.country, profile.customTaxRate);
    const { gst, provincialTax } = income.stats;
    // The column after "Subtotal"
    expect(csv.split('\n')[1]!.split(',')[7]).toBe(gst.toFixed(2));
    return { gst, provincialTax };
  };
  const settle = (terms: Partial<Row<'profiles'>>) =>
    setBusiness(backend, { ...NO_TAXES, invoice_setup_complete: true, ...terms });
  const pay = async (price: number) => {
    const job = aJob({ ...visit, price });
    await backend.insert('jobs', [job]);
    expect(await markJobPaidNoInvoice(job.id)).toEqual({ error: null });
    return job.id;
  };

  test.each<[string, Partial<Row<'profiles'>>, Partial<Row<'clients'>>, number, number]>([
    ['before the business registered', { country: 'AU' }, {}, 0, 0],
    ['by GST', MELBOURNE, {}, 10, 0],
    ['of a client without GST', MELBOURNE, { gst_free: true }, 0, 0],
    ['by VAT', { ...MELBOURNE, country: 'GB' }, {}, 18.33, 0],
    ['by sales tax, which is higher now', DENVER, {}, 8.15, 0],
    ["by the client's own rate", DENVER, { custom_tax_rate: 5 }, 5.24, 0],
    ['by two taxes', TORONTO, {}, 4.91, 6.88],
  ])('%s', async (_case, terms, own, gst, secondaryTax) => {
    await settle(terms);
    await sql(
      'update clients set gst_free = $1, custom_tax_rate = $2',
      own.gst_free ?? false,
      own.custom_tax_rate,
    );
    await pay(110);
    await settle({ country: terms.country, is_gst_registered: true, custom_tax_rate: 12 });
    await sql('update clients set gst_free = not gst_free, custom_tax_rate = 3');
    const provincialTax = secondaryTax ? { name: 'PST', amount: secondaryTax } : null;
    expect(await report()).toEqual({ gst, provincialTax });

    const profile = { ...NO_TAXES, ...terms };
    const invoiced = {
      items: [{ price: 110 }],
      profile,
      isTaxInclusive: true,
      passFees: false,
      isQuote: false,
    };
    const rate = { clientTaxRate: own.custom_tax_rate, gstFree: !!own.gst_free };
    expect(computeWizardFinancials({ ...invoiced, ...rate })).toMatchObject({ gst, secondaryTax });
  });

  test('also when its price is corrected, until it is taken back', async () => {
    await settle(DENVER);
    const id = await pay(108);
    await settle({ ...DENVER, custom_tax_rate: 25 });
    await sql('update jobs set price = 54 where id = $1', id);
    expect((await report()).gst).toBe(4);
    expect(await markJobUnpaid(businessId, id)).toBe('ok');
    await markJobPaidNoInvoice(id);
    expect((await report()).gst).toBe(10.8);
  });

  test('unless the owner has yet to say how the business is taxed', async () => {
    await settle({ country: 'AU', invoice_setup_complete: false });
    await pay(110);
    await settle(MELBOURNE);
    expect((await report()).gst).toBe(10);
  });
});

const sumOf = (amounts: number[]) => round2Money(amounts.reduce((sum, amount) => sum + amount, 0));

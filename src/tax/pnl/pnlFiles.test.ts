import { expect, onTestFinished, test } from 'vitest';
import { setLookupLanguage } from '@/i18n/messages';
import type { ProfitAndLoss } from '../types';
import { buildPnlCsv, buildPnlHtml } from './pnlFiles';
import { formatPnlMoney, pnlContext, type PnlExportContext } from './statement';

const context: PnlExportContext = {
  businessName: 'Gum <Mowing>, Co',
  periodLabel: 'Jul 1, 2025 – Jun 30, 2026',
  startKey: '2025-07-01',
  endKey: '2026-06-30',
  currencySymbol: '$',
  taxLabel: 'GST',
  createdOn: '1 Jul 2026',
  ledgerUnavailable: true,
  periodHasRefunds: false,
};

const pnl: ProfitAndLoss = {
  income: 1234.5,
  refunds: 20,
  grossReceived: 0,
  provincialTax: null,
  taxCollected: -2,
  cardFees: 0,
  grouped: true,
  expenseLines: [
    { key: 'cmd', raw: '=cmd|"<b>"', amount: 12.5, count: 1 },
    { key: null, raw: null, amount: 30, count: 2 },
  ],
  expensesTotal: 42.5,
  expenseCount: 3,
  expensesMissingAmount: 1,
  crew: {
    source: 'mixed',
    amount: 160,
    actual: 100,
    estimate: 60,
    excluded: false,
    members: [{ userId: '1', name: 'Kit', hours: 2, pay: 60, months: [] }],
    missingRateNames: [],
    unavailable: false,
  },
  complete: true,
  netProfit: 1012,
};

test('the table has amounts, their parts and the profit in columns of their own, then the notes', () => {
  expect(buildPnlCsv(pnl, context).split('\n')).toEqual([
    'Profit & loss,,',
    '"Gum <Mowing>, Co",,',
    '"Period: Jul 1, 2025 – Jun 30, 2026",,',
    '',
    'Line,Amount,Breakdown,Net profit',
    'Income received (ex GST),1234.50,',
    'Refunds made (ex GST),-20.00,',
    'Card fees (Tavrel payments),0.00,',
    'Expenses,-42.50,',
    `"'=cmd|""<b>""",,-12.50`,
    'Uncategorised,,-30.00',
    'Crew pay (recorded + estimated from timesheets),-160.00,',
    'Recorded wages and contractor expenses,,-100.00',
    'Kit: 2.0 h (estimated),,-60.00',
    '',
    'Net profit (before income tax),,,1012.00',
    '',
    expect.stringMatching(/^REFUND LEDGER UNAVAILABLE/),
    'Some or all of the crew pay is estimated from timesheets.,,',
    'Refunds are taken off your income.,,',
    'Expenses saved without an amount (counted as 0): 1.,,',
    '"GST collected (−$2.00) isn\'t income, so it\'s left out.",,',
    '"A worksheet for your accountant, not a tax return.",,',
    '',
  ]);
});

test('the page shows a category as it was typed, and never runs it', () => {
  const html = buildPnlHtml(pnl, context);
  expect(html).toContain('Gum &lt;Mowing&gt;, Co<br>Period: Jul 1');
  expect(html).toContain('<td>=cmd|&quot;&lt;b&gt;&quot;</td><td class="amt">−$12.50</td>');
  expect(html).toContain('<td class="amt">$0.00</td>');
});

test('a statement that lacks a part gives no file', () => {
  const incomplete = { ...pnl, complete: false };
  expect(() => buildPnlCsv(incomplete, context)).toThrow('pnl_incomplete');
  expect(() => buildPnlHtml(incomplete, context)).toThrow('pnl_incomplete');
});

test.each([
  [-12.5, '−$12.50'],
  [-0, '$0.00'],
  [-0.001, '$0.00'],
  [1234.5, '$1,234.50'],
])('%d is written %s', (amount, text) => expect(formatPnlMoney(amount, context)).toBe(text));

test('for an owner who reads Spanish, the tax and the categories have Spanish names', () => {
  setLookupLanguage('es');
  onTestFinished(() => setLookupLanguage('en'));
  const american = pnlContext(
    context,
    { businessName: null, country: 'US', tzid: 'America/Denver' },
    { ledgerUnavailable: false, periodHasRefunds: false },
  );
  const expenseLines = [{ key: 'fuel_equipment', raw: 'fuel_equipment', amount: 40, count: 1 }];
  const lines = buildPnlCsv({ ...pnl, expenseLines }, american).split('\n');
  expect(lines).toContain('Ingresos recibidos (sin Impuesto sobre ventas),1234.50,');
  expect(lines).toContain('Combustible para máquinas,,-40.00');
});

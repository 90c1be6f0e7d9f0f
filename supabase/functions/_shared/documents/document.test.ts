import { expect, test } from 'vitest';
import { aClient, anInvoice } from '../../../../tests/support/records.ts';
import { documentOf } from './document.ts';
import type { Business, Client, DocumentRecords } from './records.ts';

const BUSINESS = {
  business_name: 'Field & Daughters',
  country: 'AU',
  tzid: 'Australia/Brisbane',
  stripe_onboarded: true,
  stripe_account_id: 'acct_1',
  is_gst_registered: true,
} as Business;

const written = (
  invoice: object,
  business: Partial<Business> = {},
  client: Partial<Client> = {},
  more: Partial<DocumentRecords> = {},
) =>
  documentOf(
    {
      invoice: { ...anInvoice({ invoice_number: 1203 }), ...invoice },
      business: { ...BUSINESS, ...business },
      client: { ...aClient(), ...client },
      ...more,
    },
    '2025-01-13',
  );

const FEE_PASSED = { total_amount: 113.22, net_amount: 110, gst_amount: 10, fees_passed: true };

test.each([
  [
    'a fee that the business bears',
    { total_amount: 110, net_amount: 106.83, gst_amount: 10 },
    {},
    'Subtotal before tax $100.00, GST (10%) $10.00, Total $110.00',
  ],
  [
    'a fee that is passed on',
    FEE_PASSED,
    {},
    'Subtotal before tax $100.00, GST (10%) $10.00, Processing fee $3.22, Total $113.22',
  ],
  [
    'that fee once online payments are off',
    FEE_PASSED,
    { online_payments_disabled: true },
    'Subtotal before tax $100.00, GST (10%) $10.00, Total $110.00',
  ],
  [
    'that fee where the client had paid it before',
    { ...FEE_PASSED, status: 'paid', paid_at: '2025-01-09T20:00Z' },
    { online_payments_disabled: true },
    'Subtotal before tax $100.00, GST (10%) $10.00, Processing fee $3.22, Total $113.22',
  ],
  [
    'VAT',
    { total_amount: 1800, gst_amount: 300 },
    { country: 'GB' },
    'Subtotal before tax £1,500.00, VAT (20%) £300.00, Total £1,800.00',
  ],
  [
    'two taxes, at a rate that has changed since',
    { total_amount: 112, gst_amount: 5, secondary_tax_amount: 7, secondary_tax_label: 'PST' },
    { country: 'CA', custom_tax_rate: 13 },
    'Subtotal before tax $100.00, GST/HST $5.00, PST $7.00, Total $112.00',
  ],
  ['an exempt client', { gst_free: true }, {}, 'GST-free $0.00, Total $60.00'],
])('the totals of %s', (_case, invoice, business, expected) => {
  const { breakdown, total } = written(invoice, business);
  expect([...breakdown, total].map(({ label, value }) => `${label} ${value}`).join(', ')).toBe(expected);
});

test.each(['51 824 753 556', 'ABN 51 824 753 556'])('"%s" is called an ABN once', (business_abn) => {
  expect(written({}, { business_abn }).from.details).toContain('ABN 51 824 753 556');
});

const [NAME, HOME, NUMBER] = ['Jess Field', '2 Mill Lane', 'VAT Number 123 4567 89'];
test.each([
  ['with tax', { gst_amount: 10 }, true, 'VAT INVOICE', [NAME, NUMBER, HOME]],
  ['with tax, though no longer registered', { gst_amount: 10 }, false, 'VAT INVOICE', [NAME, NUMBER, HOME]],
  ['from after the registration', { gst_amount: 0 }, false, 'INVOICE', [NAME, HOME]],
  ['from before the registration', { gst_amount: 0 }, true, 'INVOICE', [NAME, NUMBER, HOME]],
  ['that is a quote', { type: 'quote', gst_amount: 10 }, true, 'QUOTE', [NUMBER]],
] as const)('the head of a British document %s', (_case, invoice, is_gst_registered, title, details) => {
  const business = { is_gst_registered, full_name: NAME, home_address: HOME, business_abn: '123 4567 89' };
  const document = written({ service_date: '2025-01-06', ...invoice }, { country: 'GB', ...business });
  expect(document.title).toBe(title);
  expect(document.from.details).toEqual(details);
  const workDay = document.facts.find(({ label }) => label === 'Service date')?.value;
  expect(workDay).toBe(title === 'QUOTE' ? undefined : '6 January 2025');
});

test('a trader without another name for the business is named once', () => {
  const { from } = written({}, { country: 'GB', business_name: ' ', full_name: NAME });
  expect(from).toEqual({ name: NAME, details: [] });
});

test('lines are read as phones wrote them', () => {
  const items = [
    {
      description: 'Weeding',
      price: '67.5',
      quantity: 1.5,
      unit: 'H',
      unit_price: 45,
      support_code: '01_019',
    },
    { description: 'Discount', price: -5 },
    null,
  ];
  expect(written({ items }).lines).toEqual([
    { description: 'Weeding', detail: '1.5 hours × $45.00 · Item 01_019', amount: '$67.50' },
    { description: 'Discount', detail: '', amount: '-$5.00' },
    { description: 'Service', detail: '', amount: '$0.00' },
  ]);
});

const BANK = { show_bank_on_invoices: true, bank_bsb: '062-000', bank_account: '1234' };

test.each([
  ['due today', {}, 'pay', undefined, true],
  ['overdue', { due_date: '2025-01-12' }, 'pay', 'Overdue: it was due on 12 January 2025.', true],
  ['a draft', { status: 'draft' }, null, undefined, true],
  [
    'paid late in the UTC day',
    { status: 'paid', paid_at: '2025-01-09T20:00Z' },
    null,
    'Paid on 10 January 2025. Thank you.',
    false,
  ],
  [
    'settling',
    { processing_at: '2025-01-09T20:00Z' },
    null,
    'A payment is being processed. There is nothing more to do.',
    false,
  ],
  ['void', { status: 'void' }, null, 'This invoice has been cancelled. There is nothing to pay.', false],
  ['a quote on its last day', { type: 'quote', valid_until: '2025-01-13' }, 'accept', undefined, false],
  [
    'an accepted quote past it',
    { type: 'quote', valid_until: '2025-01-08', accepted_at: '2025-01-07T01:00Z' },
    null,
    'Accepted on 7 January 2025.',
    false,
  ],
])('%s', (_case, invoice, action, standing, saysHowToPay) => {
  const document = written(invoice, BANK);
  expect([document.action, document.standing?.text]).toEqual([action, standing]);
  expect(document.sections.some(({ heading }) => heading === 'How to pay')).toBe(saysHowToPay);
});

test('what went back to the client is named, and the invoice is still paid', () => {
  const paid = { status: 'paid', paid_at: '2025-01-09T20:00Z' };
  const { standing } = written(paid, {}, {}, { refunds: [{ amount: 15 }, { amount: 4.5 }] });
  expect(standing?.text).toBe('Paid on 10 January 2025. $19.50 of it has been refunded. Thank you.');
});

test('a PayID alone is a way to pay', () => {
  expect(written({}, { pay_id: 'jess@field.example' }).sections[0]?.paragraphs).toEqual([
    'Bank account\nPayID: jess@field.example\nReference: INV-1203',
  ]);
});

test('an account in New Zealand needs no branch beside it', () => {
  const business = { ...BANK, bank_bsb: null, bank_account: '12-3456-0123456-00', country: 'NZ' };
  expect(written({}, business).sections[0]?.paragraphs).toEqual([
    'Bank account\nAccount number: 12-3456-0123456-00\nReference: INV-1203',
  ]);
});

test("the client's usual way to pay comes first, and hidden bank details stay hidden", () => {
  const payment_instructions = {
    zelle: { on: true, to: '5551234567' },
    check: { on: true, mail_to: '1 Oak St' },
    cash: { on: true },
  };
  const business = { ...BANK, show_bank_on_invoices: false, country: 'US', payment_instructions };
  expect(written({}, business, { usual_payment_method: 'check' }).sections[0]!.paragraphs).toEqual([
    'Check: payable to Field & Daughters. Mail to 1 Oak St.',
    'Zelle: send to (555) 123-4567. Put INV-1203 in the memo.',
    'Cash is fine too.',
  ]);
});

const CASH = { country: 'US', payment_instructions: { cash: { on: true } } };
const BOTH_SUMS = 'You pay $113.22 online, as that has a processing fee. In any other way you pay $110.00.';

test.each([
  ['in cash or online', CASH, [BOTH_SUMS, 'Cash is fine too.']],
  ['in cash alone', { ...CASH, stripe_account_id: null }, ['Pay in cash.']],
  ['online alone', {}, undefined],
])('who can pay an invoice with a fee %s reads what to pay', (_case, business, paragraphs) => {
  expect(written(FEE_PASSED, business).sections[0]?.paragraphs).toEqual(paragraphs);
});

test("a season's offer names its visits, its bills and its terms", () => {
  const quote_meta = {
    type: 'seasonal',
    service_type: 'Mowing',
    frequency: 'Weekly',
    total_visits: 10,
    visit_price_cents: 5000,
    start_date: '2025-02-03',
    start_time: '14:05',
    billing_day: 15,
    monthly_amount_cents: 16667,
    total_payments: 3,
    next_billing_date: '2025-02-15',
    terms_text: 'Dogs stay inside.',
  };
  expect(written({ type: 'quote', quote_meta }).sections.flatMap(({ paragraphs }) => paragraphs)).toEqual([
    '10 visits (weekly) from 3 February 2025.',
    'The first visit begins at about 2:05 pm.',
    '3 monthly bills of $166.67, the first on 15 February 2025.',
    'The last bill is only $166.66.',
    'Dogs stay inside.',
  ]);
  const canadian = written({ type: 'quote', quote_meta }, { country: 'CA' });
  expect(canadian.sections[0]!.paragraphs[1]).toBe('The first visit begins at about 2:05 p.m.');
});

import { beforeEach, expect, test } from 'vitest';
import { setCachedCountry, setCachedHasOperators, setCachedTzid } from '@/core/identity';
import { setClock } from '../../../tests/support/clock';
import { aJob, anInvoice } from '../../../tests/support/records';
import {
  cardStrike,
  fromClientJob,
  fromHomeJob,
  fromInvoiceRow,
  fromQuote,
  fromSeasonalAgreement,
  fromStandaloneInvoice,
  type JobOrInvoice,
  type WorkRunJob,
  type WorkQuote,
} from './workItem';

const run = (fields: Partial<WorkRunJob> = {}): WorkRunJob => ({
  id: 'j',
  duration_minutes: 45,
  price: 60,
  ...fields,
});
const row = (fields: Partial<JobOrInvoice> = {}): JobOrInvoice => ({
  ...aJob({ status: 'completed' }),
  ...fields,
});

beforeEach(() => {
  setCachedCountry('US');
  setCachedTzid('America/Chicago');
  setCachedHasOperators(true);
});

test.each([
  [{ fixed_start_time: '07:00:00', calculated_window: '~ 08:15 - 09:00' }, '7:00 AM · 45 min'],
  [{ calculated_window: '~ 08:15 - 09:00' }, '~ 08:15 · 45 min'],
  [{ calculated_window: '~ --:-- - --:--' }, '45 min'],
  [{}, '45 min'],
])('a job of the run with %o is due %s', (fields, text) => {
  expect(fromHomeJob(run(fields)).whenText).toBe(text);
});

test.each([
  ['US', 0, '$0'],
  ['GB', '12.5', '£12.50'],
  ['US', null, null],
])('in %s a price of %s reads %s', (country, price, text) => {
  setCachedCountry(country);
  expect(fromHomeJob(run({ price })).amountText).toBe(text);
});

test('crew see neither money nor who has the job, and an owner without crew is not told that nobody has it', () => {
  const toms = run({ has_authority: true, assigned_to: 'tom', assigned_to_name: 'Tom' });
  expect(fromHomeJob(toms).flags).toMatchObject({ autopay: true, assignedName: 'Tom', unassigned: false });
  expect(fromHomeJob(toms, true)).toMatchObject({
    amountText: null,
    flags: { autopay: false, assignedName: null },
  });
  expect([false, true].map((crew) => fromHomeJob(run(), crew).flags.unassigned)).toEqual([true, false]);
  setCachedHasOperators(false);
  expect(fromHomeJob(run()).flags.unassigned).toBe(false);
  expect(fromHomeJob(toms).flags.assignedName).toBeNull();
});

test.each<[Partial<JobOrInvoice>, object]>([
  [{ payment_status: 'paid', invoice: [{ stripe_payment_intent_id: 'pi' }] }, { label: 'Paid via Stripe' }],
  [{ payment_status: 'paid' }, { label: expect.stringMatching(/^marked paid$/i) }],
  [{ bill_to_invoice_id: 'other' }, { label: expect.stringMatching(/^add to invoice$/i) }],
  [{ payment_status: 'failed', has_authority: true }, { primary: 'invoice' }],
  [{ status: 'skipped' }, { state: 'to_invoice' }],
])('an invoice row with %j stands as %j', (fields, status) => {
  expect(fromInvoiceRow(row(fields)).status).toMatchObject(status);
});

test.each([
  ['invoiced', 'sent', 'email', true],
  ['invoiced', 'sent', 'sms', false],
  ['prepaid', 'sent', 'email', false],
  ['invoiced', 'void', 'email', false],
] as const)(
  'a bounced e-mail of a job that is %s, its invoice %s and last sent by %s, still matters: %s',
  (payment_status, status, sent_via, matters) => {
    const bounced = { email_status: 'bounced' };
    const item = fromInvoiceRow(
      row({ payment_status, ...bounced, invoice: { status, sent_via, ...bounced } }),
    );
    expect(item.flags.emailFailed).toBe(matters);
  },
);

test('an invoiced job shows what its client owes, with the tax and without a fee for paying online', () => {
  const invoice = anInvoice({ total_amount: 1115.86, net_amount: 1082.5, fees_passed: true });
  expect(fromInvoiceRow(row({ price: 1000, invoice })).amountText).toBe('$1,082.50');
});

test("an invoice's moments are dated in the business's zone, and a day stays the day it is", () => {
  setClock('2025-04-10T07:30[Australia/Brisbane]');
  const invoice = anInvoice({ sent_via: 'sms,email', invoice_number: 7 });
  const done = row({
    scheduled_date: null,
    completed_at: '2025-03-04T02:00:00Z',
    clients: [{ name: 'Ada' }],
    invoice,
  });
  expect(fromStandaloneInvoice(done)).toMatchObject({
    kind: 'invoice',
    clientName: 'Ada',
    whenText: 'Mar 3, 2025',
    sentVia: 'email+sms',
    invoiceNumber: 7,
  });
  expect(fromClientJob(aJob({ scheduled_date: '2025-03-04' }), 'Ada', '').whenText).toBe('Mar 4, 2025');
  expect(fromInvoiceRow(row({ scheduled_date: 'soon' })).whenText).toBe('');
});

test.each<[string, Partial<WorkQuote>, boolean, object]>([
  ['on its last day', { valid_until: '2025-04-09' }, false, { label: 'Pending', primary: null }],
  ['a day later', {}, false, { state: 'pending', label: 'Expired' }],
  [
    'accepted in time',
    { accepted_at: '2025-04-01' },
    false,
    { state: 'quote_accepted', primary: 'schedule' },
  ],
  ['booked', { accepted_at: '2025-04-01' }, true, { state: 'quote_booked', primary: null }],
  ['never sent', { status: 'draft' }, false, { state: 'created', primary: 'send', primaryTone: 'danger' }],
  ['void', { status: 'void' }, false, { state: 'voided', strikethrough: true }],
])('a quote %s', (_case, fields, isBooked, status) => {
  // A US business without a zone counts as one in Chicago, where it is still the 9th.
  setClock('2025-04-10T12:00[Australia/Brisbane]');
  setCachedTzid('Etc/UTC');
  const quote = { id: 'q', status: 'sent' as const, valid_until: '2025-04-08T00:00:00', ...fields };
  expect(fromQuote(quote, isBooked).status).toMatchObject(status);
});

test('a season shows its monthly bill, and runs on while one is overdue', () => {
  const season = { key: 'p', client: null, serviceType: 'Hedges', nextVisit: null, startDate: '2025-04-01' };
  expect(fromSeasonalAgreement({ ...season, stage: 'attention', monthlyAmountCents: 12_550 })).toMatchObject({
    amountText: '$125.50',
    whenText: 'Apr 1, 2025',
    status: { state: 'agreement_active', label: expect.stringMatching(/payment due/i) },
  });
});

test('the run strikes the name of what is done; records strike what fell away, but not its paid money', () => {
  const struck = (fields: Partial<JobOrInvoice>, context: 'home' | 'records') =>
    Object.values(cardStrike(fromInvoiceRow(row(fields)), context));
  expect(struck({}, 'home')).toEqual([true, false, false]);
  expect(struck({}, 'records')).toEqual([false, false, false]);
  expect(struck({ invoice: { status: 'void' } }, 'records')).toEqual([true, true, true]);
  expect(struck({ status: 'skipped', payment_status: 'paid' }, 'records')).toEqual([true, true, false]);
});

import { afterEach, expect, test } from 'vitest';
import { clearAllAuthCaches, setCachedTzid } from '@/core/identity';
import type { PaymentStatus } from '@/core/states';
import { setLookupLanguage } from '@/i18n/messages';
import { setClock } from '../../../tests/support/clock.ts';
import {
  type CardJob,
  getJobCardStatus,
  hasScheduleConflict,
  payNowPageLock,
  scheduleWarning,
  skipReasonLabel,
} from './cardStatus';

afterEach(() => {
  clearAllAuthCaches();
  setLookupLanguage('en');
});

const done = (payment_status: PaymentStatus, fields: CardJob = {}): CardJob => ({
  status: 'completed',
  payment_status,
  ...fields,
});
const billed = { bill_to_invoice_id: 'i1' };
const visit = { quote_visit_id: 'q1' };
const card = { has_authority: true };

/** State, badge, line below it, main button, and what lies to the left and right of the card. */
const summary = (job: CardJob): string => {
  const { state, label, subLabel, primary, primaryLabel, swipeLeft, swipeRight } = getJobCardStatus(job);
  return [state, label, subLabel, primary, primaryLabel, swipeLeft, swipeRight]
    .map((part) => part ?? '-')
    .join(' | ');
};

test.each<[string, CardJob, string]>([
  ['waiting', { status: 'pending' }, 'pending | Pending | - | done_invoice | - | - | delete'],
  ['only on the phone', { status: 'pending_sync' }, 'pending | Pending | - | done_invoice | - | - | delete'],
  ['started', { started_at: '2025-01-06T08:00Z' }, 'on_site | On site | - | done_invoice | - | - | delete'],
  [
    'started before it was moved to today',
    { started_at: '2025-01-03T08:00Z', scheduled_date: '2025-01-06' },
    'pending | Pending | - | done_invoice | - | - | delete',
  ],
  [
    'stopped, not marked done',
    { started_at: '2025-01-06T08:00Z', completed_at: '2025-01-06T09:00Z', ...billed, ...card },
    'pending | Pending | Adds to invoice | charge | Charge | - | delete',
  ],
  [
    'to write a quote',
    { status: 'pending', ...visit, ...card },
    'pending | Pending | - | done_invoice | - | - | delete',
  ],
  [
    'rained out',
    { status: 'washed_out', skip_reason: 'Weather' },
    'skipped | Skipped | Weather | restore | Undo | restore | delete',
  ],
  ['skipped', { status: 'skipped' }, 'skipped | Skipped | - | restore | Undo | restore | delete'],
  [
    'skipped, but still on an invoice for other work',
    { status: 'skipped', skip_reason: 'Weather', payment_status: 'invoiced' },
    'skipped | Skipped | Weather · Invoiced | restore | Undo | restore | delete',
  ],
  ['a visit for a quote', done('unpaid', visit), 'no_invoice | Visited | Site visit | - | - | - | -'],
  ['paid', done('paid'), 'paid | Paid | - | - | - | - | -'],
  ['prepaid', done('prepaid'), 'prepaid | Prepaid | - | - | - | - | -'],
  [
    'part of another invoice',
    done('no_invoice', { ...billed, price: 0 }),
    'no_invoice | Added to invoice | - | - | - | - | -',
  ],
  [
    'with a price of its own',
    done('no_invoice', { ...billed, price: 20 }),
    'no_invoice | No invoice | - | - | - | - | -',
  ],
  ['in the bank', done('processing'), 'processing | Processing | - | - | - | - | -'],
  ['going back', done('refund_pending'), 'refund_pending | Refunding | - | - | - | - | -'],
  ['gone back', done('refunded'), 'refunded | Refunded | - | - | - | - | -'],
  ['disputed', done('disputed'), 'disputed | Disputed | - | - | - | - | -'],
  ['declined', done('failed'), 'failed | Declined | - | invoice | Review invoice | paid | -'],
  ['a declined card', done('failed', card), 'failed | Declined | - | charge | Retry charge | paid | -'],
  ['unpaid', done('unpaid'), 'to_invoice | To Invoice | - | invoice | Review invoice | paid | -'],
  [
    'for a client with a card',
    { status: 'completed', ...card },
    'to_invoice | To Invoice | - | charge | Charge | paid | -',
  ],
  [
    'for another invoice',
    done('odd' as never, billed),
    'to_invoice | To Invoice | Adds to invoice | invoice | Add to invoice | paid | -',
  ],
  [
    'with a void invoice',
    done('invoiced', { invoice: { status: 'void', due_date: '2020-01-01' } }),
    'voided | Voided | - | invoice | Review invoice | paid | -',
  ],
  [
    'with a draft',
    done('invoiced', { invoice: [{ status: 'draft', due_date: '2020-01-01' }] }),
    'created | Draft | - | view_invoice | Finish invoice | paid | -',
  ],
  ['invoiced', done('invoiced'), 'invoiced | Invoiced | - | view_invoice | Invoiced · view | paid | -'],
])('a job that is %s', (_case, job, expected) => {
  expect(summary(job)).toBe(expected);
});

test('an invoice is overdue from the day after it was due, where the business is', () => {
  // On the phone, it is still Wednesday.
  setClock('2025-04-10T07:00[Australia/Brisbane]', 'America/Los_Angeles');
  setCachedTzid('Australia/Brisbane');
  const dueOn = (due_date: string, zone?: string) =>
    getJobCardStatus(done('invoiced', { invoice: { status: 'sent', due_date } }), zone);
  expect(dueOn('2025-04-10')).toMatchObject({ state: 'invoiced' });
  expect(dueOn('2025-04-09')).toMatchObject({ state: 'owed', subLabel: '1 day overdue' });
  expect(dueOn('2025-04-09', 'Etc/UTC')).toMatchObject({ state: 'owed' });
  expect(dueOn('2025-04-09', 'America/New_York')).toMatchObject({ state: 'invoiced' });
  expect(dueOn('2025-02-28')).toMatchObject({ subLabel: '41 days overdue' });
  expect(dueOn('soon')).toMatchObject({ state: 'invoiced' });
});

test.each<[string, object, object, { until: number | null } | null]>([
  ['open', {}, {}, { until: Date.parse('2025-04-10T10:00Z') }],
  ['closed', { checkout_expires_at: '2025-04-10T08:59Z' }, {}, { until: null }],
  ['paid on', { stripe_payment_intent_id: 'p2' }, {}, null],
  ['never opened', { checkout_session_id: null }, {}, null],
  ['left for another payment', {}, { stripe_payment_intent_id: 'p3' }, null],
  [
    'opened after a failed payment',
    {},
    { stripe_payment_intent_id: 'p1' },
    { until: Date.parse('2025-04-10T10:00Z') },
  ],
])('a page to pay that is %s', (_case, invoice, job, lock) => {
  setClock('2025-04-10T09:00[UTC]');
  const processing = done('processing', {
    ...job,
    invoice: {
      status: 'processing',
      checkout_session_id: 's1',
      checkout_expires_at: '2025-04-10T10:00Z',
      replaced_payment_intent_id: 'p1',
      ...invoice,
    },
  });
  expect(payNowPageLock(processing)).toEqual(lock);
  expect(getJobCardStatus(processing).label).toBe(lock?.until ? 'Page open' : 'Processing');
});

test('stored reasons are shown in the language of the phone, others as they are', () => {
  setLookupLanguage('es');
  expect(['No Access', 'Dog loose'].map(skipReasonLabel)).toEqual(['Sin acceso', 'Dog loose']);
});

test('warnings tell whole minutes, and an unknown drive is no conflict', () => {
  expect(scheduleWarning({ code: 'past_time', minutes: -12.2 })).toBe('Requires starting 13 min ago.');
  expect(scheduleWarning({ code: 'new_code' })).toMatch(/^Check this placement/);
  const unknownDrive = { code: 'travel_unknown' };
  expect(hasScheduleConflict([unknownDrive])).toBe(false);
  expect(hasScheduleConflict([unknownDrive, { code: 'after_closing' }])).toBe(true);
});

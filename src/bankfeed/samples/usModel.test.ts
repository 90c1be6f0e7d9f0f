/*
 * Checks the matching rules and the reducer on the sample data itself, without rendering a screen.
 * One snapshot, start, is built from a fixed time and shared by the tests, which works because the
 * reducer leaves its input unchanged. The helpers play actions on it, and verdictIn turns a
 * payment into one string to compare.
 */
import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import {
  buildSampleSnapshot,
  normalizePayer,
  invoiceNumberIn,
  type SampleSnapshot,
  summarise,
  type WalkthroughAction,
  walkthroughReducer,
} from './usModel';
import { buildFeaturedNextPayment, SAMPLE_INVOICE_IDS, SAMPLE_PAYMENT_IDS } from './usSample';

const now = Temporal.ZonedDateTime.from('2026-09-20T08:30[America/Chicago]');
const at = '2026-09-20T08:31:00.000-05:00';
const start = buildSampleSnapshot(now);
const pays = SAMPLE_PAYMENT_IDS;
const owes = SAMPLE_INVOICE_IDS;

const after = (...actions: WalkthroughAction[]) => actions.reduce(walkthroughReducer, start);
const confirm = (remember: boolean): WalkthroughAction => ({
  type: 'confirm',
  paymentId: pays.featured,
  invoiceId: owes.featured,
  remember,
  at,
});
const nextPayment: WalkthroughAction = { type: 'addPayment', ...buildFeaturedNextPayment(now), at };
/**
 * Looks the allocation up by its payment, because the number at the end of its id depends on how
 * many matches earlier tests have made.
 */
const undo = (state: SampleSnapshot, paymentId: string) =>
  walkthroughReducer(state, {
    type: 'undo',
    allocationId: state.allocations.find((one) => one.paymentId === paymentId)!.id,
  });

/** Action, reason and invoice: "best_guess, name_match, sample-inv-1042" */
function verdictIn({ payments }: SampleSnapshot, id: string): string {
  const { action, reason, invoiceIds } = payments.find((payment) => payment.id === id)!;
  return [action, reason, ...invoiceIds].join(', ');
}

// The expected list follows the order of SAMPLE_PAYMENT_IDS without its last entry, so a change of
// that order breaks it.
test('the sample shows each kind of line', () => {
  expect(
    Object.values(pays)
      .slice(0, -1)
      .map((id) => verdictIn(start, id)),
  ).toEqual([
    `auto_confirmed, reference, ${owes.propertyGroup}`,
    `auto_confirmed, payer, ${owes.dental}`,
    `best_guess, name_match, ${owes.featured}`,
    `best_guess, elimination, ${owes.association}`,
    'waiting, pending',
    'ignored, payout',
    'ignored, debit',
  ]);
  expect(summarise(start)).toEqual({ matched: 2, needsYes: 2, waiting: 1, setAside: 2 });
  // The day before now; Chicago is on daylight time in September, hence the offset.
  expect(start.bank.checkedAt).toBe('2026-09-19T21:14:00.000-05:00');
});

test.each([
  ['the payer is remembered', true, `auto_confirmed, payer, ${owes.featuredNext}`],
  ['the payer isn’t remembered', false, `best_guess, name_match, ${owes.featuredNext}`],
])('the client’s next payment when %s', (_case, remember, expected) => {
  // The second nextPayment finds its id already in the list and changes nothing.
  const state = after(confirm(remember), nextPayment, nextPayment);
  expect(verdictIn(state, pays.featuredNext)).toBe(expected);
  // One record has this id, and it comes first because addPayment puts new lines in front.
  expect(state.payments.filter(({ id }) => id === pays.featuredNext)).toEqual([state.payments[0]]);
});

test('taking a match back opens its invoice, forgets its payer, and settles nothing anew', () => {
  const forgotten = undo(after(confirm(true)), pays.featured);
  expect(verdictIn(forgotten, pays.featured)).toBe(`best_guess, name_match, ${owes.featured}`);
  // The reopened invoice fits the client's name and the amount as well, so no single name match is
  // left.
  expect(verdictIn(walkthroughReducer(forgotten, nextPayment), pays.featuredNext)).toMatch(/^review, none/);

  expect(verdictIn(undo(start, pays.propertyGroup), pays.propertyGroup)).toMatch(/^best_guess, reference/);
  // The dental alias came with the snapshot and has no allocationId, so undoing this match doesn't
  // remove it and the reason is still the payer.
  const reopened = undo(start, pays.dental);
  expect(verdictIn(reopened, pays.dental)).toMatch(/^best_guess, payer/);
  expect(reopened.invoices.find(({ id }) => id === owes.dental)!.status).toBe('sent');
});

test('a refused guess leaves the other invoices of its amount, and a dismissed one can come back', () => {
  const refused = after({ type: 'reject', paymentId: pays.featured });
  expect(verdictIn(refused, pays.featured)).toBe(`review, none, ${owes.otherPerson}`);
  const dismissed = after({ type: 'dismiss', paymentId: pays.association });
  expect(verdictIn(dismissed, pays.association)).toBe('ignored, not_an_invoice');
  const restored = walkthroughReducer(dismissed, { type: 'restore', paymentId: pays.association });
  // Compared by value, since restoring classifies the line again and makes a new record.
  expect(restored).toEqual(start);
});

test.each<[string, WalkthroughAction]>([
  [
    'an invoice that wasn’t suggested',
    { ...confirm(true), invoiceId: owes.otherPerson } as WalkthroughAction,
  ],
  ['a line that is matched', { ...confirm(true), paymentId: pays.dental } as WalkthroughAction],
  ['a payout that can’t be restored', { type: 'restore', paymentId: pays.stripe }],
  ['a line that waits', { type: 'dismiss', paymentId: pays.couple }],
])('%s changes nothing', (_case, action) => {
  // Compared by identity: an action that isn't possible must return the very same object.
  expect(after(action)).toBe(start);
});

// "XINV512" counts because the pattern asks for no word boundary, while "NO 512" has neither INV
// nor a # before its digits.
test.each([
  ['inv #512', 512],
  ['paid # 512', 512],
  ['XINV512', 512],
  ['INVOICE 038', 38],
  ['INV 5', null],
  ['NO 512', null],
])('%s refers to %s', (description, number) => {
  expect(invoiceNumberIn(description)).toBe(number);
});

test('a payer’s words are neither the bank’s nor single letters', () => {
  expect(normalizePayer('Cash App *Priya K 77')).toBe('PRIYA');
  expect(normalizePayer('MOBILE DEPOSIT')).toBe('');
});

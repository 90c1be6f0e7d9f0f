/*
 * Checks how backend lines become payments, invoices and allocations, and how these are put into
 * words. Small feeds from the shared helpers go through the functions directly, without rendering.
 * Several cases hand in unknown values, which must fall back to something usable instead of
 * failing.
 */
import { beforeEach, expect, test } from 'vitest';
import { aFeedInvoice, aFeedLine, aLiveFeed } from '../../../tests/support/banks.ts';
import { setCachedCountry } from '@/core/identity';
import { setLookupLanguage } from '@/i18n/messages';
import { liveFeedMessage } from './feedMessages';
import { parseFeedFocus, splitNeedsYou, toAllocation, toInvoices, toPayments } from './feedModel';
import { feedDate, feedMoney } from './feedTexts';
import { autoReasonCopy, payerLine, reasonCopy } from './reasonCopy';

// The texts depend on a country and a language held outside the functions, so both are set anew
// each time.
beforeEach(() => {
  setCachedCountry('AU');
  setLookupLanguage('en');
});

/**
 * Long enough to show that a focus of 95 characters, prefix included, is still accepted, while 101
 * characters give null.
 */
const id = 'x'.repeat(90);
test.each([
  [`undo:${id}`, { id, undo: true }],
  ['x', { id: 'x', undo: false }],
  ['undo:', null],
  ['x'.repeat(101), null],
  ['', null],
  [undefined, null],
])('the focus "%s"', (focus, expected) => {
  expect(parseFeedFocus(focus)).toEqual(expected);
});

test('a line is read also where the backend says more or less than this build knows', () => {
  // The second line has a status and a reason that aren't known, and no currency; they become
  // `posted`, `none` and `AUD`.
  const [pending, odd] = toPayments(
    aLiveFeed([
      aFeedLine({ status: 'pending' }),
      aFeedLine({ status: 'held', reason: 'moon_phase', currency: null }),
    ]),
  );
  expect(pending).toMatchObject({ status: 'pending', date: null });
  expect(odd).toMatchObject({ status: 'posted', reason: 'none', currency: 'AUD' });
  const odder = aFeedInvoice({ clientId: null, status: 'processing', discountable: 'yes' as never });
  expect(toInvoices(aLiveFeed([], [odder]))).toMatchObject([
    { clientId: '', status: 'sent', discountable: false, faceMinor: 9500 },
  ]);
});

test('only money in asks, and history apart', () => {
  const asking = aFeedLine();
  const historic = aFeedLine({ action: 'best_guess', historic: true });
  // Two of the four lines ask: the debit is out by its sign, the ignored one by its action. The
  // historic guess asks too, but goes to `earlier`.
  const feed = aLiveFeed([
    asking,
    aFeedLine({ amountCents: -100 }),
    historic,
    aFeedLine({ action: 'ignored' }),
  ]);
  const { needsYou, earlier } = splitNeedsYou(toPayments(feed), feed.transactions);
  expect([needsYou, earlier].map((list) => list.map((payment) => payment.id))).toEqual([
    [asking.id],
    [historic.id],
  ]);
});

test('only a line that paid one invoice has an allocation', () => {
  const one = aFeedLine({ action: 'auto_confirmed', reason: 'payer', invoiceIds: ['a'] });
  // An allocation names one invoice, so a match of a and b yields none. Neither does a guess,
  // which has paid nothing yet.
  const two = aFeedLine({ action: 'confirmed', invoiceIds: ['a', 'b'] });
  const none = aFeedLine({ action: 'best_guess', invoiceIds: ['a'] });
  const feed = aLiveFeed([one, two, none]);
  expect(toAllocation(feed, one.id)).toMatchObject({ invoiceId: 'a', auto: true, reason: 'payer' });
  expect([two, none].map((line) => toAllocation(feed, line.id))).toEqual([undefined, undefined]);
});

test('texts name the feed’s own currency, in its country’s form', () => {
  expect(reasonCopy('currency')).toBe('Not in Australian dollars · nothing to match');
  expect([feedMoney(123450, 'aud'), feedDate('2026-03-02'), feedDate(null)]).toEqual([
    '$1,234.50',
    '2 Mar',
    'Pending',
  ]);
  expect(reasonCopy('moon_phase')).toBe('Nothing fits yet');
});

test('the payer of a line is cut to forty characters', () => {
  expect(payerLine('  OSKO \n PAYMENT  ')).toBe('OSKO PAYMENT');
  expect(payerLine('x'.repeat(40))).toHaveLength(40);
  // 41 characters: the cut would end on the space, which is dropped, so 38 letters and the
  // ellipsis remain, 39 in all.
  expect(payerLine(`${'x'.repeat(38)} yz`)).toBe(`${'x'.repeat(38)}…`);
  expect(autoReasonCopy('unique', null)).toBe("By amount only, from ''");
});

// The last two rows are fallbacks. An unlisted code with the `reconcile_` prefix gets the general
// text of that side, and one without the prefix gets that of the feed.
test.each([
  ['bank_feed_undo_prepaid', /^This payment bought prepaid visits/],
  ['bank_feed_nothing_to_reject', /^That payment changed/],
  ['reconcile_invalid_date', /^A payment date is in the future/],
  ['reconcile_new_code', /^Couldn't read that statement/],
  ['bank_feed_possible_duplicate', /^Couldn’t load your bank feed/],
])('the refusal "%s" in words', (code, words) => {
  expect(liveFeedMessage(code)).toMatch(words);
});

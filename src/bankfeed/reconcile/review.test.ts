/*
 * Exercises the rule that one invoice is paid by at most one deposit, from the first preselection
 * through later choices and ticks. The builders below make deposits and candidates, the selection
 * functions turn them into a new `Selection`, and `selectedItems` shows what would be confirmed.
 * Income is the exception, since several deposits of one client may all be income.
 */
import { expect, test } from 'vitest';
import type { MatchCandidate } from '../../../supabase/functions/_shared/bank/types';
import {
  chooseCandidate,
  haveClash,
  initialReview,
  selectedItems,
  type SureMatch,
  toggleMatched,
  unchosenReview,
} from './review';

/**
 * Gives each deposit its own fingerprint, which is what keeps two income deposits apart in
 * `haveClash`.
 */
let made = 0;
const aCredit = () => ({
  amount: 90,
  date: '2026-03-02',
  description: 'K HALE',
  fingerprint: `line ${++made}`,
});

const aMatch = (invoiceId: string, checked = true): SureMatch => ({
  proposal: 'p',
  credit: aCredit(),
  invoiceId,
  reason: 'reference',
  checked,
});

const aRow = (...candidates: MatchCandidate[]) => ({ proposal: 'p', credit: aCredit(), candidates });

const named = (id: string): MatchCandidate => ({ invoiceIds: [id], note: 'reference', preselect: true });
/**
 * The deposit of 90 is 10 short of an invoice of 10000 cents.
 */
const short = (id: string, discountable = true): MatchCandidate => ({
  invoiceIds: [id],
  note: 'short_remembered',
  short: { invoiceCents: 10000, discountable, remembered: 'discount', preselect: true },
});
const income: MatchCandidate = {
  invoiceIds: [],
  note: 'income',
  clientId: 'kim',
  remembered: 'income',
  preselect: true,
};
/**
 * Has no `preselect`, so it is chosen only when a test does so.
 */
const both: MatchCandidate = { invoiceIds: ['a', 'b'], note: 'combined' };

// Each case runs beside a ticked match for 'ticked' and an unticked one for 'a', so 'a' is still
// free to be proposed.
test.each([
  ['the invoice that it names', [aRow(named('a'))], [['a']]],
  ['no invoice twice', [aRow(named('a')), aRow(named('a'))], [['a'], null]],
  ['nothing that a sure match pays', [aRow(named('ticked'))], [null]],
  ['what the owner answered before, if the named one is taken', [aRow(named('ticked'), short('a'))], [['a']]],
  ['no discount that can’t be given', [aRow(short('a', false))], [null]],
  [
    'income of one client as often as it pays',
    [aRow(income), aRow(income)],
    [['income:kim'], ['income:kim']],
  ],
  ['nothing that is only possible', [aRow(both)], [null]],
])('a deposit begins with %s', (_case, rows, expected) => {
  const review = initialReview(rows, [aMatch('ticked'), aMatch('a', false)]);
  expect(review.map(({ chosen }) => chosen)).toEqual(expected);
});

test('an invoice is paid by one deposit', () => {
  const start = { matched: [aMatch('a')], review: initialReview([aRow(both), aRow(named('b'))], []) };
  // Choosing both invoices unticks the sure match for 'a'.
  const combined = chooseCandidate(start, 0, ['a', 'b']);
  expect(selectedItems(combined).map(({ invoiceIds }) => invoiceIds)).toEqual([['a', 'b']]);
  // Ticking 'a' again clears the whole combined choice, so 'b' is left unpaid too.
  const ticked = toggleMatched(combined, 0);
  expect(selectedItems(ticked).map(({ invoiceIds }) => invoiceIds)).toEqual([['a']]);
});

test('several deposits of one client can be income', () => {
  const start = { matched: [], review: unchosenReview([aRow(income), aRow(income)]) };
  const first = chooseCandidate(start, 0, ['income:kim'], 'income');
  const second = chooseCandidate(first, 1, ['income:kim'], 'income');
  expect(selectedItems(second)).toHaveLength(2);
  expect(haveClash(selectedItems(second))).toBe(false);
});

// A short candidate needs 'full' or 'discount' as its answer, and a candidate that isn't short
// accepts neither.
test.each([
  ['discount', short('a'), true],
  ['discount', short('a', false), false],
  ['full', short('a', false), true],
  [null, short('a'), false],
  ['full', named('a'), false],
] as const)('the answer %s fits: %j', (settle, candidate, fits) => {
  // Both preselect flags are off so that the row starts unchosen. A choice that doesn't fit leaves
  // the row as it was, so a preselected ['a'] would hide the refusal.
  const rows = initialReview(
    [
      aRow({
        ...candidate,
        preselect: false,
        short: candidate.short && { ...candidate.short, preselect: false },
      }),
    ],
    [],
  );
  const { review } = chooseCandidate({ matched: [], review: rows }, 0, ['a'], settle);
  expect(review[0]!.chosen).toEqual(fits ? ['a'] : null);
});

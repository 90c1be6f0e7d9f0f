/*
 * Runs the Australian sample through the real matching rules and pins what each of the owner's
 * answers leaves behind. Every test starts from a new sample that is already connected, so the
 * first import is done before the test's own steps. Outcomes are compared as one short text per
 * line plus the ids of the paid invoices, so a change in the matching rules shows up here as a
 * changed string.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  type AuSample,
  confirmSample,
  connectSample,
  createSample,
  disconnectSample,
  importLaterSample,
  reviewSample,
  undoSample,
} from './auModel';

let sample: AuSample;
// The sample's functions change it in place, so a shared sample would carry one test's payments
// into the next.
beforeEach(() => {
  sample = createSample();
  connectSample(sample, 'Redgum Bank');
});

/** Action, reason and invoices: "review, none, jessm-1043, jesst-1044" */
function verdict(lineId: string): string {
  // Action and reason come from the line, the invoices from its stored verdict. A line without
  // candidates gives just two words.
  const { action, reason } = sample.transactions.find(({ id }) => id === lineId)!;
  return [action, reason, ...sample.verdicts[lineId]!.invoiceIds].join(', ');
}
const paid = () => sample.invoices.filter(({ paidBy }) => paidBy).map(({ id }) => id);

test('the first import settles the payment that names its invoice, and asks for the others', () => {
  expect(sample.transactions.map(({ id }) => verdict(id))).toEqual([
    'auto_confirmed, reference, tom-1042',
    'review, none, jessm-1043, jesst-1044',
    'ignored, payout',
    'ignored, debit',
    'best_guess, reference, priya-1036',
  ]);
  expect(paid()).toEqual(['tom-1042']);
});

test.each([
  ['remembered', true, 'auto_confirmed, payer, jessm-1071', ['tom-1042', 'jessm-1043', 'jessm-1071']],
  ['not remembered', false, 'review, none, jesst-1044, jessm-1071, jesst-1072', ['tom-1042', 'jessm-1043']],
])('the next payment of a payer who is %s', (_case, remember, expected, paidThen) => {
  confirmSample(sample, 'ambiguous', 'jessm-1043', remember);
  importLaterSample(sample);
  // The repeated call must add nothing: the 6 lines expected below are the five of the first
  // import and one later line.
  importLaterSample(sample);
  expect(verdict('later')).toBe(expected);
  expect(paid()).toEqual(paidThen);
  expect(sample.transactions).toHaveLength(6);
});

test('an undone match opens its invoice, forgets its payer, and isn’t settled again', () => {
  confirmSample(sample, 'ambiguous', 'jessm-1043', true);
  expect(sample.aliases).toEqual({ jessm: ['JESS'] });
  undoSample(sample, 'ambiguous');
  undoSample(sample, 'reference');
  expect(sample.aliases).toEqual({ jessm: [] });
  expect(paid()).toEqual([]);
  // The text still names the invoice, but the line is now only a guess, because undoing sets
  // `noAuto`.
  expect(verdict('reference')).toBe('best_guess, reference, tom-1042');
});

test('a refused guess isn’t made again, and a dismissed line comes back as it was', () => {
  reviewSample(sample, 'history', 'reject');
  expect(verdict('history')).toBe('review, none');
  reviewSample(sample, 'ambiguous', 'dismiss');
  expect(verdict('ambiguous')).toMatch(/^ignored, not_an_invoice/);
  reviewSample(sample, 'ambiguous', 'restore');
  expect(verdict('ambiguous')).toBe('review, none, jessm-1043, jesst-1044');
});

test('an answer that doesn’t fit changes nothing', () => {
  const before = structuredClone(sample);
  expect(() => confirmSample(sample, 'ambiguous', 'tom-1042', true)).toThrow(/not a candidate/);
  // This invoice is a candidate, so the first check passes. `settle` refuses it because it is
  // already paid.
  expect(() => confirmSample(sample, 'reference', 'tom-1042', true)).toThrow(/unpaid sample invoice/);
  // The first line is already matched and the second was never dismissed by the owner, so both
  // calls return early.
  reviewSample(sample, 'reference', 'dismiss');
  reviewSample(sample, 'payout', 'restore');
  expect(sample).toEqual(before);
});

test('connecting again imports nothing twice, and without a connection nothing comes', () => {
  disconnectSample(sample);
  importLaterSample(sample);
  const before = structuredClone(sample);
  connectSample(sample, 'Redgum Bank');
  expect(sample).toEqual({ ...before, connected: true });
});

import { expect, test } from 'vitest';
import { canReviewLines, shouldOpenOnReview } from './entry';

const mowing = { description: 'Mowing', amount: 60 };
const blank = { description: ' ', amount: 0 };
const free = { description: 'Edges', amount: 0 };
const finished = { mode: 'send', hasInvoice: false, jobStatus: 'completed', lines: [mowing] } as const;

test.each([
  ['a blank line is ignored', [mowing, blank], true, true, true],
  ['nothing but a blank line', [blank], false, false, false],
  ['a price without words', [mowing, { ...blank, amount: 5 }], false, false, false],
  ['a free line', [mowing, free], false, true, false],
  ['a free line of another job', [mowing, { ...free, source_job_id: 'j' }], true, true, false],
  ['a discount', [mowing, { ...free, amount: -5, source_job_id: 'j' }], false, false, false],
])('%s', (_case, lines, asInvoice, asQuote, opensOnReview) => {
  expect([canReviewLines(lines, false), canReviewLines(lines, true)]).toEqual([asInvoice, asQuote]);
  expect(shouldOpenOnReview({ ...finished, lines })).toBe(opensOnReview);
});

test.each([
  [{ mode: 'resend', hasInvoice: true, lines: [] }, true],
  [{ mode: 'resend' }, false],
  [{ mode: 'charge' }, true],
  [{ mode: 'new' }, false],
  [{ isAppend: true }, false],
  [{ visitMatchConfirmed: true }, false],
  [{ jobStatus: 'scheduled' }, false],
] as const)('with %j the wizard opens on the review: %s', (fields, expected) => {
  expect(shouldOpenOnReview({ ...finished, ...fields })).toBe(expected);
});

/*
 * Checks the search text for an invoice, and the step that follows while the list loads.
 */
import { expect, test } from 'vitest';
import { clientInvoiceSearch, focusedInvoiceStep } from './focusedInvoice';

test('an invoice is searched by its number, also 0, and without one by its client', () => {
  expect([1042, 0, null].map((number) => clientInvoiceSearch(number, 'Ann'))).toEqual([
    'INV-1042',
    'INV-0',
    'Ann',
  ]);
});

// The flags are found, failed, has more and loading more. Their precedence matters: if `hasMore`
// came before a failure, the failing page would be requested again and again.
test.each([
  ['found, whatever else failed', [true, true, false, false], 'open'],
  ['a failed page is not asked for again', [false, true, true, false], 'failed'],
  ['a page is on its way', [false, false, true, true], 'wait'],
  ['there are more pages', [false, false, true, false], 'loadMore'],
  ['the list has ended', [false, false, false, false], 'failed'],
] as const)('%s', (_case, [found, failed, hasMore, loadingMore], step) => {
  expect(focusedInvoiceStep(found, failed, hasMore, loadingMore)).toBe(step);
});

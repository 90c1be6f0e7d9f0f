/*
 * Checks that a job's payment status decides which of two sheets opens.
 */
import { expect, test, vi } from 'vitest';
import { routeInvoiceSheet } from './invoiceRoutes';

test.each([
  ['refund_pending', 'paid'],
  ['prepaid', 'paid'],
  ['processing', 'action'],
  ['failed', 'action'],
  [undefined, 'action'],
] as const)('a job that is %s opens the %s sheet alone', async (payment_status, sheet) => {
  // Both setters report to one mock, so the list of calls also shows that the other sheet stayed
  // shut.
  const open = vi.fn();
  await routeInvoiceSheet(
    { payment_status },
    { setPaidSheetJob: () => open('paid'), setActionSheetJob: () => open('action') },
  );
  expect(open.mock.calls).toEqual([[sheet]]);
});

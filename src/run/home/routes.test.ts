import { expect, test, vi } from 'vitest';
import { hasFieldCrew, hasPriceOutlier, routeInvoiceSheet } from './routes';

test.each([
  ['owner and office alone', [{ role: 'admin' }, { role: 'office' }], false],
  ['a crew member who was switched off', [{ role: 'operator', is_active: false }], false],
  ['a crew member without the flag', [{ role: 'operator' }], true],
] as const)('field crew: %s', (_case, team, expected) => {
  expect(hasFieldCrew(team)).toBe(expected);
});

test.each([
  [40, 400, 3, true],
  [40, 400, 2, false],
  [60, 60, 3, false],
  [NaN, 400, 3, false],
])('prices from %d to %d among %d jobs deserve a look: %s', (lowest, highest, count, expected) => {
  expect(hasPriceOutlier(lowest, highest, count)).toBe(expected);
});

test.each([
  ['refund_pending', 'paid'],
  ['prepaid', 'paid'],
  ['processing', 'action'],
  ['failed', 'action'],
  [undefined, 'action'],
] as const)('a job that is %s opens the %s sheet alone', async (payment_status, sheet) => {
  const open = vi.fn();
  await routeInvoiceSheet(
    { payment_status },
    { setPaidSheetJob: () => open('paid'), setActionSheetJob: () => open('action') },
  );
  expect(open.mock.calls).toEqual([[sheet]]);
});

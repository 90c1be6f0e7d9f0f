import { expect, test } from 'vitest';
import { NO_COUNTS } from '../attention/counts';
import { invoiceMark } from './rules';

test.each([
  ['a declined payment alone has nothing to count', { declined: 2 }, true, 0, 'danger'],
  ['a declined payment colours what is counted', { toInvoice: 1, declined: 1 }, true, 1, 'danger'],
  ['money that is owed', { toInvoice: 1, owed: 2, bankUnknown: 1 }, true, 4, 'warning'],
  ['work to invoice', { toInvoice: 3 }, true, 3, 'primary'],
  ['lost mail', { bounced: 1, bouncedUnknown: 1 }, true, 2, 'danger'],
  ['money is not counted for everyone', { toInvoice: 1, owed: 2, bank: 1 }, false, 1, 'warning'],
] as const)('%s', (_case, counts, seesFinances, count, tone) => {
  expect(invoiceMark({ ...NO_COUNTS, ...counts }, seesFinances)).toEqual({ count, tone });
});

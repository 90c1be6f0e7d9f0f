import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { getBusinessDateOffset } from '@/core/businessDay';
import type { Row } from '@/core/database';
import { pause } from '@/core/net';
import { quoteBusinessToday } from '../quotes/quoteValidity';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { anInvoice } from '../../../tests/support/records';
import { useQuoteValidity } from './useQuoteValidity';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);
beforeAll(async () => {
  await backend.regions.AU.db.query('update profiles set default_quote_valid_days = 30');
});

const inDays = (days: number) => getBusinessDateOffset(quoteBusinessToday(), days);

async function open(fields: Partial<Row<'invoices'>>) {
  const quote = anInvoice({ type: 'quote', ...fields });
  await backend.insert('invoices', [quote]);
  return renderHook((visible) => useQuoteValidity(visible, true, quote.id), { initialProps: true });
}

test.each([
  [
    'an expired quote',
    { valid_until: inDays(-2), valid_days: 21 },
    21,
    { valid_until: inDays(21), valid_days: 21 },
  ],
  ['one that still holds', { valid_until: inDays(2), valid_days: 21 }, 'keep', null],
  ['one sent without a day', { valid_days: 14 }, 'none', { valid_until: null, valid_days: 0 }],
  ['a draft', { status: 'draft' }, 30, { valid_until: inDays(30), valid_days: 30 }],
  [
    'a draft that has waited past its last day',
    { status: 'draft', valid_until: inDays(-1), valid_days: 7 },
    7,
    { valid_until: inDays(7), valid_days: 7 },
  ],
] as const)('where %s starts', async (_case, fields, choice, columns) => {
  const { result } = await open(fields);
  await waitFor(() => expect(result.current.validity?.value).toBe(choice));
  expect(result.current.columns()).toEqual(columns);
});

test('a choice holds until the wizard closes', async () => {
  const { result, rerender } = await open({ valid_until: inDays(2) });
  await waitFor(() => expect(result.current.validity?.keepDay).toBe(inDays(2)));
  act(() => result.current.validity!.onChange(7));
  expect(result.current.columns()).toEqual({ valid_until: inDays(7), valid_days: 7 });
  rerender(false);
  rerender(true);
  expect(result.current.columns()).toBeNull();
  await waitFor(() => expect(result.current.validity?.value).toBe('keep'));
});

test('an accepted quote offers no choice', async () => {
  const { result } = await open({ accepted_at: '2025-03-01T00:00:00Z' });
  await waitFor(() => expect(backend.faults.requests({ path: '/rest/v1/invoices' })[0]?.status).toBe(200));
  await act(() => pause(200));
  expect([result.current.validity, result.current.columns()]).toEqual([null, null]);
});

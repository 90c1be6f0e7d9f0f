import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test } from 'vitest';
import { resumeEvents } from '@/core/session';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { aClient, anInvoice } from '../../../../tests/support/records.ts';
import { useReceipts } from './useReceipts';

const backend = freshBackend();
freshPhone(backend);

test('a return to the app leaves the list as long as it was, and adds what was paid meanwhile', async () => {
  const client = aClient();
  const paidOn = (day: number) =>
    anInvoice({
      client_id: client.id,
      status: 'paid',
      paid_at: new Date(Date.UTC(2026, 0, day)).toISOString(),
    });
  const oldest = paidOn(1);
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [oldest, ...Array.from({ length: 109 }, (_, i) => paidOn(i + 2))]);
  const { result: list } = renderHook(() => useReceipts(0));
  for (const length of [50, 100, 110]) {
    await waitFor(() => expect(list.current.receipts).toHaveLength(length));
    act(list.current.loadMore);
  }

  const newest = paidOn(200);
  await backend.insert('invoices', [newest]);
  act(() => resumeEvents._emit('return'));
  await waitFor(() => expect(list.current.receipts[0]!.invoiceId).toBe(newest.id));
  expect(list.current.receipts).toHaveLength(111);
  expect(list.current.receipts.at(-1)!.invoiceId).toBe(oldest.id);

  backend.faults.next({}, 'cut', { times: Infinity });
  act(() => resumeEvents._emit('return'));
  expect(list.current.loading).toBe('again');
  await waitFor(() => expect(list.current.loading).toBeNull());
  expect(list.current).toMatchObject({ receipts: { length: 111 }, hasFailed: false });
});

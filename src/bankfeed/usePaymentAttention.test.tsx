import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { people } from '../../tests/support/people.ts';
import type { NewRow } from '../../local/rows.ts';
import { setCachedBusinessId } from '@/core/identity';
import { parseBankFeedAttention } from './paymentAttention';
import { usePaymentAttention } from './usePaymentAttention';

const backend = freshBackend();
freshPhone(backend);

const RPC = { path: '/rest/v1/rpc/get_bank_feed_attention' };
const ROWS = { path: '/rest/v1/bank_feed_connections' };
const BROKEN = { status: 500, body: { message: 'Down', code: 'XX000' } };

beforeEach(async () => {
  await backend.regions.AU.db.query('truncate bank_feed_connections cascade');
});

async function withBank(bank: Partial<NewRow<'bank_feed_connections'>>) {
  const user_id = people.owner.id;
  const id = '00000000-0000-4000-8000-0000000000b1';
  await backend.insert('bank_feed_connections', [{ id, user_id, account_ref: 'acc', ...bank }]);
  const line = (line_ref: string, fields: Partial<NewRow<'bank_feed_transactions'>>) => ({
    user_id,
    connection_id: id,
    line_ref,
    amount_cents: 5000,
    description: line_ref,
    currency: 'AUD',
    status: 'posted' as const,
    posted_on: new Date().toISOString().slice(0, 10),
    match_action: 'best_guess' as const,
    match_reason: 'name_match' as const,
    ...fields,
  });
  await backend.insert('bank_feed_transactions', [
    line('asks', {}),
    line('asks too', { match_action: 'review', match_reason: 'none' }),
    line('was cancelled', { status: 'void' }),
    line('is money out', { amount_cents: -5000 }),
    line('was reversed', { match_action: 'confirmed', match_reason: 'reversed' }),
  ]);
}

async function refreshed() {
  const { result } = renderHook(usePaymentAttention);
  await act(() => result.current.refresh());
  return result;
}

test.each([
  ['counted by the backend', false],
  ['counted by the app when that fails', true],
])('what waits for the owner, %s', async (_case, fails) => {
  await withBank({ status: 'inactive' });
  if (fails) backend.faults.next(RPC, BROKEN);
  expect((await refreshed()).current).toMatchObject({
    count: 3,
    broken: true,
    isLinked: true,
    stale: false,
  });
});

test('the last figures stay when nothing can be read, and go with the business', async () => {
  await withBank({ status: 'active' });
  const attention = await refreshed();
  backend.faults.next(RPC, BROKEN);
  backend.faults.next(ROWS, BROKEN, { times: Infinity });
  await act(() => attention.current.refresh());
  expect(attention.current).toMatchObject({ count: 3, broken: false, stale: true });

  setCachedBusinessId(null);
  await act(() => attention.current.refresh());
  expect(attention.current).toMatchObject({ count: null, stale: false });
});

test('figures of the backend that make no sense count as 0', () => {
  const answer = { needs_yes: 2.7, reversed: -1, broken: '1', connections: 3, last_synced_at: 5 };
  expect(parseBankFeedAttention(answer)).toEqual({
    needsYes: 2,
    reversed: 0,
    broken: 0,
    connections: 3,
    lastSyncedAt: null,
  });
  expect(parseBankFeedAttention([answer])).toBeNull();
});

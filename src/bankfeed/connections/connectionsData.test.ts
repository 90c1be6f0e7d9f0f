/*
 * Checks which requests the bank connection functions send, and what they make of unusual answers.
 * The client is replaced by one whose `invoke` is scripted, so the code in between runs for real,
 * and the tests read back the actions and bodies it was given. User, country and throttle are set
 * anew before each test, since they live outside it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { getClient } from '@/core/backend/state';
import { setCachedCountry, setCachedUserId } from '@/core/identity';
import { aBankConnection } from '../../../tests/support/banks.ts';
import {
  closeAuBankFeeds,
  reconcileBankConnections,
  resetReconcileThrottle,
  syncBankConnections,
} from './connectionsData';
import { feedAction } from './liveFeedData';

vi.mock('@/core/backend/state', { spy: true });

// Answers that a working backend gives rarely.
const invoke = vi.fn<(name: string, options: { body: object }) => Promise<object>>();
const actions = () => invoke.mock.calls.map(([, { body }]) => (body as { action: string }).action);
const answers = (data: unknown) => ({ data, error: null });
const connections = [aBankConnection()];

beforeEach(() => {
  vi.mocked(getClient).mockReturnValue({ functions: { invoke } } as never);
  invoke.mockReset().mockResolvedValue(answers({ connections }));
  setCachedUserId('owner');
  setCachedCountry('AU');
  // Without this, a reconcile in one test would make the next test's first call a plain list.
  resetReconcileThrottle();
});

test('reconciles at the same time are one request, and within a minute the plain list serves', async () => {
  // The forced call joins the request that is already under way instead of sending a second one.
  await Promise.all([reconcileBankConnections(), reconcileBankConnections({ force: true })]);
  expect(actions()).toEqual(['reconcile']);
  expect(await reconcileBankConnections()).toEqual(connections);
  expect(actions()).toEqual(['reconcile', 'list']);
  // Force passes over the minute's wait that turned the call before it into a list.
  await reconcileBankConnections({ force: true });
  expect(actions()).toEqual(['reconcile', 'list', 'reconcile']);
});

test('a reconcile that the server could not make is tried again at once', async () => {
  // The banks in this answer are used, but it doesn't start the minute's wait, so the second call
  // reconciles again.
  invoke.mockResolvedValue(answers({ reconciled: false, connections }));
  expect(await reconcileBankConnections()).toEqual(connections);
  await reconcileBankConnections();
  expect(actions()).toEqual(['reconcile', 'reconcile']);
});

test('an older server, which can’t reconcile, still lists the banks', async () => {
  // Only the first request is refused; the list that follows gets the usual answer.
  invoke.mockResolvedValueOnce(answers({ success: false, code: 'invalid_action' }));
  expect(await reconcileBankConnections()).toEqual(connections);
  expect(actions()).toEqual(['reconcile', 'list']);
});

// "owner_required" counts as final, while a busy server or an empty answer asks for another try.
// The same empty answer is "done" for GB, so outside Australia it doesn't hold the closing up.
test.each([
  ['AU', { success: true }, 'done'],
  ['AU', { success: false, code: 'owner_required' }, 'done'],
  ['AU', { success: false, code: 'busy' }, 'retry'],
  ['AU', null, 'retry'],
  ['GB', null, 'done'],
])('closing the bank feeds in %s, answered with %j', async (country, answer, outcome) => {
  setCachedCountry(country);
  invoke.mockResolvedValue(answers(answer));
  expect(await closeAuBankFeeds()).toBe(outcome);
});

test('an empty answer is a failure with a code', async () => {
  // Null isn't an object, so `call` gives no code, and the general one has to be filled in.
  invoke.mockResolvedValue(answers(null));
  expect(await syncBankConnections()).toEqual({ ok: false, code: 'bank_feeds_unavailable' });
});

const difference = { kind: 'tip', cents: 500 } as const;

// Several invoices go out as `invoice_ids`, without the difference or the payer override. A single
// `invoiceId` goes out as `invoice_id`, and a difference then displaces the override. A list of
// one without `invoiceId` adds no field, and neither does a flag that is false.
test.each([
  [
    { invoiceId: 'a', invoiceIds: ['a'], payerOverride: true },
    { invoice_id: 'a', payer_override: true },
  ],
  [{ invoiceIds: ['a', 'b', 'c'], difference, payerOverride: true }, { invoice_ids: ['a', 'b', 'c'] }],
  [
    { invoiceId: 'a', difference, payerOverride: true },
    { invoice_id: 'a', difference },
  ],
  [{ invoiceIds: ['a'] }, {}],
  [{ remember: true, overrideDuplicate: false }, { remember: true }],
])('a confirmation with %j', async (options, fields) => {
  await feedAction('confirm', 'line', options);
  const body = { action: 'confirm', transaction_id: 'line', language: 'en', ...fields };
  expect(invoke).toHaveBeenCalledWith('bank-feed-au', { body });
});

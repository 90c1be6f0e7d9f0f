/*
 * Checks how answers, refusals and lost connections of the `contract-actions` function become
 * results for the app. The rows are stored and the owner signed in once; each test then plans the
 * server's next answer and calls an action. The main concern is a sending whose outcome is
 * unclear: the stored contract, sent or still a draft, then decides between success and failure.
 */
import 'fake-indexeddb/auto';
import { AuthRetryableFetchError } from '@supabase/supabase-js';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getClient } from '@/core/backend/state';
import { buildSettings } from '@/core/buildSettings';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { aClient, aContract } from '../../../tests/support/records';
import { cancelContract, linkSeasonalPlan, recordHandoff, sendContract } from './contractActions';

const backend = freshBackend();
const ACTIONS = { path: '/functions/v1/contract-actions' };
const ROWS = { path: '/rest/v1/contracts' };

const client = aClient();
const draft = aContract({ client_id: client.id });
/**
 * The plus sign in the token shows whether the link is encoded: a bare "+" in a query is read as a
 * space.
 */
const sent = aContract({ client_id: client.id, status: 'sent', share_token: 'a+b' });
const LINK = `${buildSettings.siteUrl()}/contract?t=a%2Bb`;

const answer = (status: number, body: unknown) => backend.faults.next(ACTIONS, { status, body });
/**
 * `more` carries the details that some refusals have, such as `missing` or `mismatches`.
 */
const refuse = (code: string, more = {}) => answer(400, { success: false, code, ...more });
const refused = (code: string) => ({ ok: false, code });

beforeAll(async () => {
  await backend.insert('clients', [client]);
  await backend.insert('contracts', [draft, sent]);
  await signInApp(backend, 'owner');
});
// A planned fault or a spy left over from one test would otherwise change the next.
beforeEach(() => {
  backend.faults.reset();
  vi.restoreAllMocks();
});

// The cases depend on more than the status. A 404 with a code is a refusal, while one without a
// code means that the function isn't there. `toString` is among the mismatches because every plain
// object inherits it: only the label table's own keys may pass.
test.each([
  ['a refusal by its code', 404, { code: 'not_found' }, refused('not_found')],
  ['no function there', 404, { message: 'Not found' }, refused('unavailable')],
  ['no contracts there', 400, { code: 'contracts_unavailable' }, refused('unavailable')],
  ['terms incomplete', 400, { code: 'terms_incomplete', missing: ['price'] }, refused('terms_incomplete')],
  [
    'no time zone',
    400,
    { code: 'terms_incomplete', missing: ['price', 'business_timezone'] },
    refused('business_timezone_missing'),
  ],
  [
    'mismatches, without one that this app does not know',
    400,
    { code: 'plan_mismatch', mismatches: ['price', 'colour', 'toString'] },
    { ...refused('plan_mismatch'), mismatches: ['price'] },
  ],
  ['a code that this app does not know', 400, { code: 'moon_phase' }, refused('failed')],
  ['the page of a proxy', 502, '<html>', refused('failed')],
  ['success, whatever the status', 500, { success: true }, { ok: true }],
])('an answer of the server: %s', async (_case, status, body, expected) => {
  answer(status, body);
  expect(await linkSeasonalPlan(sent.id, 'plan')).toEqual(expected);
});

test('a sent contract comes back with its link and the fate of its e-mail', async () => {
  const fetching = vi.spyOn(globalThis, 'fetch');
  answer(200, { success: true, url: 'https://site.test/c', email: 'queued' });
  expect(await sendContract(draft.id, 'both', draft.updated_at)).toEqual({
    ok: true,
    value: { url: 'https://site.test/c', email: 'queued' },
  });
  // Other requests may go through `fetch` too, so the one to the function is picked by its URL.
  const [, request] = fetching.mock.calls.find(
    ([url]) => typeof url === 'string' && url.endsWith(ACTIONS.path),
  )!;
  expect(JSON.parse(request!.body as string)).toEqual({
    action: 'send',
    contract_id: draft.id,
    channel: 'both',
    expected_updated_at: draft.updated_at,
  });
});

// Each case runs three times: with a contract that is stored as sent, with a draft, and with the
// check itself cut off.
test.each([
  ['the answer was lost', () => backend.faults.next(ACTIONS, 'cut'), 'offline'],
  ['the server failed midway', () => answer(500, { code: 'internal_error' }), 'failed'],
  ['only the e-mail failed', () => refuse('email_failed'), 'email_failed'],
  ['another phone was faster', () => refuse('draft_changed'), 'draft_changed'],
])('%s: the contract itself tells whether it is with the client', async (_case, plan, code) => {
  plan();
  // The row is "sent", so the failed call counts as a success. What became of the e-mail can't be
  // told from the row, hence "unknown".
  expect(await sendContract(sent.id, 'email', null)).toEqual({
    ok: true,
    value: { url: LINK, email: 'unknown' },
  });
  plan();
  // The row is still a draft, so the first error stands.
  expect(await sendContract(draft.id, 'email', draft.updated_at)).toEqual(refused(code));
  plan();
  // Without a readable row nothing is proved, and the first error is returned instead of the
  // check's own.
  backend.faults.next(ROWS, 'cut', { times: Infinity });
  expect(await sendContract(sent.id, 'email', null)).toEqual(refused(code));
});

// Neither outcome is in doubt: "too_soon" is a clear refusal, and a success without a link can't
// be used.
test.each([
  ['was refused for a reason of its own', () => refuse('too_soon'), 'too_soon'],
  ['has no link', () => answer(200, { success: true, email: 'sent' }), 'failed'],
])('a sending that %s has failed', async (_case, plan, code) => {
  plan();
  expect(await sendContract(sent.id, 'sms', null)).toEqual(refused(code));
  // The contract's row isn't even read, although it is "sent" and would have turned the failure
  // into a success.
  expect(backend.faults.requests(ROWS)).toEqual([]);
});

test('a cancelled contract says how the client is told, and when service ends', async () => {
  const told = { client_notice: 'queued', url: 'https://site.test/c', effective_end_date: '2026-04-30' };
  answer(200, { success: true, ...told });
  expect(await cancelContract(sent.id)).toEqual({
    ok: true,
    value: { clientNotice: 'queued', url: told.url, effectiveEndDate: '2026-04-30' },
  });
  // An unknown notice or a missing field falls back to "none" or null. The contract is cancelled
  // by then, so the odd answer mustn't turn into a failure.
  answer(200, { success: true, client_notice: 'by_pigeon' });
  expect(await cancelContract(sent.id)).toEqual({
    ok: true,
    value: { clientNotice: 'none', url: null, effectiveEndDate: null },
  });
});

test('a report that fails is not missed', async () => {
  backend.faults.next(ACTIONS, 'cut');
  // Callers get neither an error nor a result, so a lost report can't hold up what the user is
  // doing.
  await expect(recordHandoff(sent.id, 'invite', 'sms', 'opened')).resolves.toBeUndefined();
});

test('who is signed out is refused, but a session that only lacks a network is not over', async () => {
  const session = vi.spyOn(getClient().auth, 'getSession');
  session.mockResolvedValueOnce({ data: { session: null }, error: null });
  expect(await linkSeasonalPlan(sent.id, 'plan')).toEqual(refused('forbidden'));
  // Supabase's error for a failed fetch comes with a null session as well. Only the error tells
  // the two cases apart, and "forbidden" would wrongly read as signed out.
  const error = new AuthRetryableFetchError('Failed to fetch', 0);
  session.mockResolvedValueOnce({ data: { session: null }, error });
  expect(await linkSeasonalPlan(sent.id, 'plan')).toEqual(refused('offline'));
  // Both calls stop before anything is sent, for want of a token.
  expect(backend.faults.requests(ACTIONS)).toEqual([]);
});

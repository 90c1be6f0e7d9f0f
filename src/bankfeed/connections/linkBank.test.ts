import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { playCardKit } from '../../../tests/support/cardKit.tsx';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { clearAllAuthCaches, setCachedCountry, setCachedUserId } from '@/core/identity';
import { externalPage } from '@/platform/externalPage';
import { storage } from '@/platform/storage';
import type { Choice } from '../../../local/outside/banks/banks.ts';
import {
  disconnectBank,
  listBankConnections,
  reconcileBankConnections,
  resetReconcileThrottle,
} from './connectionsData';
import { fiskilReturn, linkBank } from './linkBank';

vi.mock('@/platform/cardKit', { spy: true });

const backend = freshBackend();
freshPhone(backend);

const asked = (action: string) => ({ path: /bank-feed/, body: `"action":"${action}"` });
const pending = () => storage.get('bankFeed.pendingLinkSession');

/** Plays the owner on the bank's page, who leaves it with `result`. Undefined: they close the page. */
function onBankPage(choice: Choice | null, result?: string) {
  return vi.spyOn(externalPage, 'open').mockImplementation(async (url, returnLink) => {
    if (choice) await backend.regions.AU.banks.choose(url, choice);
    return result ? { type: 'success', url: `${returnLink}?result=${result}` } : { type: 'dismiss' };
  });
}

beforeEach(async () => {
  vi.spyOn(externalPage, 'prepare').mockReturnValue();
  setCachedCountry('AU');
  resetReconcileThrottle();
  for (const { id, status } of (await listBankConnections())!)
    if (status !== 'disconnected') await disconnectBank(id);
  backend.regions.AU.banks.nextHistory([{ description: 'A deposit', cents: 100 }]);
});

test('a bank is linked on its own page, and its history arrives', async () => {
  onBankPage('live', 'success');
  const result = await linkBank({ before: [] });
  expect(result).toMatchObject({ ok: true, added: 1, connections: expect.any(Array) });
  expect(await listBankConnections()).toContainEqual(expect.objectContaining({ status: 'active' }));
  expect(await pending()).toBeNull();
});

test.each([
  ['cancels', null, 'cancel'],
  ['closes the page', null, undefined],
])('an owner who %s is told nothing', async (_case, choice, result) => {
  onBankPage(choice, result);
  expect(await linkBank({ before: [] })).toEqual({ ok: false, code: 'canceled', canceled: true });
});

test('the page was closed after the bank had agreed', async () => {
  onBankPage('live');
  expect(await linkBank({ before: [] })).toMatchObject({ ok: true });
});

test('a lost answer doesn’t report a linked bank as failed', async () => {
  onBankPage('live', 'success');
  backend.faults.next(asked('complete'), 'lost-answer');
  expect(await linkBank({ before: [] })).toMatchObject({ ok: true, added: 0 });
});

test('a bank that confirms later is linked by a later reconcile', async () => {
  onBankPage('later', 'success');
  expect(await linkBank({ before: [] })).toMatchObject({ ok: true });
  expect(await pending()).not.toBeNull();

  backend.regions.AU.banks.confirm();
  expect(await reconcileBankConnections()).toContainEqual(expect.objectContaining({ status: 'active' }));
  expect(await pending()).toBeNull();
});

test('a page of another origin is never opened', async () => {
  const open = onBankPage('live', 'success').mockClear();
  const auth_url = 'http://localhost:4604.example/consent';
  backend.faults.next(asked('session'), { status: 200, body: { auth_url, session_id: 's' } });
  expect(await linkBank()).toEqual({ ok: false, code: 'bank_feeds_unavailable' });
  expect(open).not.toHaveBeenCalled();
});

test('American banks are linked on the processor’s sheet', async () => {
  setCachedCountry('US');
  const kit = playCardKit();
  kit.presentBankSheet.mockImplementationOnce(async (secret) => {
    const session = backend.regions.AU.banks.ledger
      .list('bank_session')
      .find(({ client_secret }) => client_secret === secret)!;
    await backend.regions.AU.banks.choose(session.id);
    return { sessionId: session.id };
  });
  expect(await linkBank({ before: [] })).toMatchObject({ ok: true });
  expect(kit.configure).toHaveBeenCalledWith(expect.objectContaining({ publishableKey: expect.any(String) }));

  kit.presentBankSheet.mockResolvedValueOnce({ error: { code: 'Canceled', message: '' } });
  expect(await linkBank()).toMatchObject({ code: 'canceled', canceled: true });
  kit.presentBankSheet.mockResolvedValueOnce({ error: { code: 'Failed', message: '' } });
  expect(await linkBank()).toEqual({ ok: false, code: 'Failed' });

  backend.faults.next(asked('session'), { status: 200, body: { client_secret: 'fcsess_1_secret_2' } });
  expect(await linkBank()).toEqual({ ok: false, code: 'bank_feeds_not_configured' });
});

test.each([
  [{ type: 'success', url: 'tavrel://bank-return?x=1&result=SUCCESS' }, 'success'],
  [{ type: 'success', url: 'tavrel://bank-return?result=cancel#end' }, 'cancel'],
  [{ type: 'success', url: 'tavrel://bank-return?result=error' }, 'unknown'],
  [{ type: 'dismiss' }, 'unknown'],
])('a page that ends with %j', (outcome, returned) => {
  expect(fiskilReturn(outcome)).toBe(returned);
});

const SESSION = { id: 'session_1', at: new Date().toISOString() };
const store = (link: object) => storage.set('bankFeed.pendingLinkSession', JSON.stringify(link));

test('only a recent link of the same member is resumed, and signing out forgets it', async () => {
  await store({ ...SESSION, userId: 'somebody else' });
  await reconcileBankConnections();
  expect(await pending()).not.toBeNull();

  await store({ ...SESSION, at: new Date(Date.now() - 25 * 3_600_000).toISOString() });
  await reconcileBankConnections({ force: true });
  expect(await pending()).toBeNull();

  await store({ ...SESSION, userId: 'somebody else' });
  clearAllAuthCaches();
  await vi.waitFor(async () => expect(await pending()).toBeNull());
});

test('who signs in during a reconcile doesn’t get the banks of the member before', async () => {
  const held = backend.faults.next(asked('reconcile'), 'late-answer');
  const answer = reconcileBankConnections();
  await vi.waitFor(() => expect(backend.faults.requests({ path: /bank-feed/ })).toHaveLength(2));
  setCachedUserId('somebody else');
  held.release();
  expect(await answer).toBeNull();
});

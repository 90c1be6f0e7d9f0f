/*
 * Exercises the connecting, disconnecting and status reading of an owner's mailbox against a
 * simulated backend. Faults queued with `backend.faults.next` decide how a matching request is
 * answered, and a spy stands in for the browser page, so the link that `open` resolves with
 * decides how a connection goes on. The two parsers are tested directly with tables of replies and
 * links. Since the spies are shared by all tests, `beforeEach` clears them before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { logger } from '@/core/logging/logger';
import { ownerMailboxSendsEmail } from '../ownerMailbox';
import { externalPage } from '@/platform/externalPage';
import {
  completeMicrosoftReturn,
  connectGmail,
  disconnectGmail,
  HIDDEN_STATUS,
  loadMicrosoftSender,
  parseReturnUrl,
  parseStatus,
} from './mailboxSender';

const backend = freshBackend();
freshPhone(backend);
/**
 * Matches Gmail's function only; the Microsoft tests below give a path or a link of their own.
 */
const at = (action: string) => ({ path: `/functions/v1/gmail-sender/${action}` });
const answers = (body: unknown, status = 200) => ({ status, body });

/**
 * Gets its result in `beforeEach`, so no real page opens.
 */
const open = vi.spyOn(externalPage, 'open');
vi.spyOn(externalPage, 'prepare').mockReturnValue();
const logged = vi.spyOn(logger, 'logEvent');
beforeEach(() => {
  // Forgets earlier calls but keeps the spy, so that `not.toHaveBeenCalled` speaks of the current
  // test alone.
  logged.mockClear();
  // By default the provider's page returns with a confirmed link. The reset also drops the
  // 'dismiss' that one test sets.
  open
    .mockReset()
    .mockResolvedValue({ type: 'success', url: 'tavrel://gmail-return?reason=confirm&result=r' });
});

test.each([
  ['refused', { success: false, available: true }, HIDDEN_STATUS],
  ['no record', 'busy', HIDDEN_STATUS],
  [
    'garbled',
    { success: true, available: 'true', connected: true, email: 7, status: 'odd' },
    { ...HIDDEN_STATUS, connected: true },
  ],
  [
    'whole',
    { success: true, available: true, connected: true, email: 'a@b.example', status: 'needs_reconnect' },
    { available: true, connected: true, email: 'a@b.example', status: 'needs_reconnect', lastUsedAt: null },
  ],
])('a status that is %s', (_case, reply, status) => {
  // In the garbled reply each bad field falls back by itself: the text 'true' becomes false, and 7
  // and 'odd' become null, while `connected` survives. Without `success: true` nothing of the
  // reply is used.
  expect(parseStatus(reply)).toEqual(status);
});

test.each([
  ['?reason=confirm&result=a%2Bb%3D', { kind: 'confirm', result: 'a+b=' }],
  ['?reason=confirm', { kind: 'error', reason: 'missing_code' }],
  ['?reason=denied&result=a', { kind: 'cancelled' }],
  ['?reason=scope_missing', { kind: 'error', reason: 'scope_missing' }],
  ['?reason=', { kind: 'error', reason: 'unknown' }],
  ['', { kind: 'error', reason: 'unknown' }],
])('the return link "tavrel://gmail-return%s"', (query, outcome) => {
  // The result is URL-decoded, so a%2Bb%3D becomes a+b=. A denial wins even if the link carries a
  // result.
  expect(parseReturnUrl(`tavrel://gmail-return${query}`)).toEqual(outcome);
});

test.each([
  [answers({ success: false }), 'unavailable'],
  [answers({ success: false, code: 'not_owner' }), 'not_owner'],
  [answers({ code: 'not_owner' }, 400), 'network'],
  ['cut' as const, 'network'],
])('no page opens when /init meets %j', async (fault, reason) => {
  // A code is used only if it comes in an ordinary answer. With status 400 the call fails, and
  // 'not_owner' is reported as 'network'.
  backend.faults.next(at('init'), fault);
  expect(await connectGmail()).toEqual({ kind: 'error', reason });
  expect(open).not.toHaveBeenCalled();
  expect(logged).not.toHaveBeenCalled();
});

test.each([
  [answers({ success: true, email: 'o@gmail.example' }), { kind: 'connected', email: 'o@gmail.example' }],
  [answers({ success: false }), { kind: 'error', reason: 'store_failed' }],
  [answers({ code: 'expired' }, 400), { kind: 'error', reason: 'expired' }],
  [answers('<html>', 502), { kind: 'error', reason: 'network' }],
])('a mailbox that was allowed, when /complete answers %j', async (fault, outcome) => {
  // Asked first so that an answer is remembered, which connecting must then forget.
  await ownerMailboxSendsEmail();
  backend.faults.next(at('init'), answers({ success: true, url: 'https://consent.example' }));
  // Matching the body as well proves that the `result` of the return link is what gets sent.
  backend.faults.next({ ...at('complete'), body: '{"result":"r"}' }, fault);
  // After the 502 the status is asked for too, but it shows no active mailbox here, so the error
  // stays 'network'.
  expect(await connectGmail()).toEqual(outcome);
  expect(open).toHaveBeenCalledWith('https://consent.example', 'tavrel://gmail-return');
  const { kind, reason } = outcome as { kind: string; reason?: string };
  expect(logged).toHaveBeenCalledWith(
    'gmail_sender_connect',
    reason ? { outcome: kind, reason } : { outcome: kind },
  );

  // Empties the list of requests, so that the one counted below can only come from the next line.
  backend.faults.reset();
  await ownerMailboxSendsEmail();
  expect(backend.faults.requests(at('status')), 'the answer of before is forgotten').toHaveLength(1);
});

test('a mailbox whose connection was confirmed to nobody is found connected', async () => {
  backend.faults.next(at('init'), answers({ success: true, url: 'https://consent.example' }));
  // The answer is lost after the `result` was sent, so the outcome, with its address, comes from
  // the status queued below.
  backend.faults.next(at('complete'), 'cut');
  const status = {
    success: true,
    available: true,
    connected: true,
    status: 'active',
    email: 'o@gmail.example',
  };
  backend.faults.next(at('status'), answers(status));
  expect(await connectGmail()).toEqual({ kind: 'connected', email: 'o@gmail.example' });
});

test('whoever closes the page has cancelled, and nothing is completed', async () => {
  backend.faults.next(at('init'), answers({ success: true, url: 'https://consent.example' }));
  open.mockResolvedValue({ type: 'dismiss' });
  expect(await connectGmail()).toEqual({ kind: 'cancelled' });
  expect(await completeMicrosoftReturn('tavrel://microsoft-return?reason=denied')).toEqual({
    kind: 'cancelled',
  });
  // The pattern has no provider in it, so it covers both the Gmail and the Microsoft attempt.
  expect(backend.faults.requests({ path: /complete/ })).toEqual([]);
});

test('a disconnection counts only when the backend confirms it', async () => {
  backend.faults.next(at('disconnect'), 'cut');
  expect(await disconnectGmail()).toBe(false);
  expect(logged).not.toHaveBeenCalled();
  backend.faults.next(at('disconnect'), answers({ success: false }));
  expect(await disconnectGmail()).toBe(false);
  expect(logged).toHaveBeenCalledWith('gmail_sender_disconnect', { ok: false });
  // No fault is queued any more, so the simulated backend itself answers, and confirms.
  expect(await disconnectGmail()).toBe(true);
});

test('a status that nobody answers is one of a mailbox that is not offered', async () => {
  backend.faults.next({ path: /microsoft-sender/ }, 'cut');
  expect(await loadMicrosoftSender()).toEqual(HIDDEN_STATUS);
});

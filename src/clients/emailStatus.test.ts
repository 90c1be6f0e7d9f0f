import { expect, test } from 'vitest';
import { invoiceEmailStatusFrom, isEmailUndeliverable } from './emailStatus';

test.each([
  [['sent', '', 'bounced'], 'sent', 'bounced'],
  [[null, 'queued'], 'bounced', 'queued'],
  [[null], 'delivered', 'delivered'],
  [[''], '', null],
])('jobs %j and the invoice %j stand for %j', (jobs, own, status) => {
  expect(invoiceEmailStatusFrom(jobs, own)).toBe(status);
});

const last = { status: 'complained', sentAt: '2026-03-02T00:00:00Z', sentTo: 'ann@example.com' };
const changed = (at: string, address = 'ANN@example.com') => ({ change: { address, at } });

test.each([
  ['the address that failed, typed another way', {}, true],
  ['nobody knows where it went', { last: { ...last, sentTo: null } }, true],
  ['it arrived', { last: { ...last, status: 'delivered' } }, false],
  ['another address failed', { currentEmail: 'anne@example.com' }, false],
  ["the owner's own mailbox sends", { sendsViaOwnerMailbox: true }, false],
  ['entered again after the failure', changed('2026-03-03T00:00:00Z'), false],
  ['entered before the failure', changed('2026-03-01T00:00:00Z'), true],
  ['entered at an unreadable time', changed('soon'), true],
  ['another address was entered', changed('2026-03-03T00:00:00Z', 'bo@example.com'), true],
  ['entered, and the send has no time', { ...changed('soon'), last: { ...last, sentAt: null } }, false],
])('undeliverable: %s', (_case, history, expected) => {
  expect(isEmailUndeliverable({ currentEmail: ' Ann@Example.com', last, ...history })).toBe(expected);
});

/*
 * Checks who texts an invoice: the backend, the phone, or neither because the text may already
 * have gone. Each case queues the backend's answers to the status request and the send, then
 * compares the returned route. A new business id for each case keeps out a status left by the one
 * before.
 */
import { expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedCountry } from '@/core/identity';
import { freshBackend } from '../../tests/support/backend.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { textInvoiceFromServer } from './serverInvoiceText';
import { fetchServerSmsStatus } from './serverSms';

const backend = freshBackend();
freshPhone(backend);

const SETUP = { method: 'POST', path: '/functions/v1/sms-sender-setup' };
const SEND = { method: 'POST', path: '/functions/v1/sms-send' };
const ok = (body: object) => ({ status: 200, body: { ok: true, ...body } });
const approved = (left: number) => ok({ step: 'approved', usage: { left } });
const request = { clientId: 'ada', invoiceId: 'one', reminder: false, sameAsClientPhone: true };

function asNewBusiness() {
  setCachedBusinessId(crypto.randomUUID());
  setCachedCountry('AU');
}

test.each([
  [ok({}), { via: 'server', held: false }],
  [ok({ status: 'scheduled' }), { via: 'server', held: true }],
  [ok({ awaitingCredits: true }), { via: 'server', held: true }],
  [
    { status: 400, body: { error: 'opted_out' } },
    { via: 'phone', reason: 'opted_out' },
  ],
  [{ status: 400, body: { error: 'unconfirmed' } }, { via: 'unknown' }],
  ['cut', { via: 'unknown' }],
] as const)('a send that meets %j', async (fault, route) => {
  asNewBusiness();
  // Two answers, as the status is read before the send and again after it.
  backend.faults.next(SETUP, approved(10), { times: 2 });
  // A send without an answer is tried once more, so "cut" must hold for both tries to end as
  // `unknown`.
  backend.faults.next(SEND, fault, { times: 2 });
  expect(await textInvoiceFromServer(request)).toEqual(route);
  // The second status read isn't awaited by the code under test. Waiting here keeps it from
  // running on into the next case.
  await vi.waitUntil(() => backend.faults.requests(SETUP)[1]?.status);
});

test.each([
  ['the region has no such service', { status: 404 }, { via: 'phone' }],
  ['the status that was good is not confirmed', 'cut', { via: 'phone' }],
  ['no texts are left', approved(0), { via: 'phone', reason: 'allowance_used' }],
] as const)('the phone sends it when %s', async (_case, fault, route) => {
  asNewBusiness();
  backend.faults.next(SETUP, approved(10));
  // Leaves an approved status in the module, so the cases show that a remembered status alone
  // never leads to a send.
  await fetchServerSmsStatus();
  backend.faults.next(SETUP, fault);
  expect(await textInvoiceFromServer(request)).toEqual(route);
  expect(backend.faults.requests(SEND)).toEqual([]);
});

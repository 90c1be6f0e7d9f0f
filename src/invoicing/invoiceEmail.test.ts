/*
 * Checks that an invoice e-mail isn't sent twice, and that the outcome told to the user is no
 * surer than the evidence. The backend's faults spoil a chosen request, and `sendInvoiceEmail`
 * then has to work out from the invoice's row what happened. `mails` shows what really went out,
 * and the count of row reads shows whether the answer was enough by itself. The last table tests
 * the verdict on two versions of a row directly.
 */
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { aMailableInvoice } from '../../tests/support/mail.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { judgeWitness, sendInvoiceEmail } from './invoiceEmail';
import { sendEmail } from './send/sendEmail';

const backend = freshBackend();
freshPhone(backend);

const CALL = { method: 'POST', path: '/functions/v1/send-invoice-email' };
const READ = { method: 'GET', path: '/rest/v1/invoices' };
/**
 * Leaves out the pauses of 1.5 seconds between reads, but not the reads themselves.
 */
const noWaits = { sleep: async () => {} };
const SENT_BEFORE = { last_sent_at: '2024-03-05T01:00:00+00:00', resend_message_id: 'first' };

test('an e-mail goes once, also when the sign-in had expired or the owner taps again', async () => {
  const { invoice, mails } = await aMailableInvoice(backend);
  // `sendInvoiceEmail` throws on a 401, so the success below comes from the retry in `sendEmail`.
  backend.faults.next(CALL, { status: 401 });
  expect(await sendEmail(invoice.id)).toEqual({ success: true });
  expect(await sendInvoiceEmail(invoice.id)).toEqual({ kind: 'sent', code: 'throttled', reason: 'recent' });
  expect(mails()).toHaveLength(1);
});

test('a client without an address is told apart', async () => {
  const { invoice } = await aMailableInvoice(backend, {}, { email: null });
  expect(await sendEmail(invoice.id)).toEqual({ success: false, code: 'missing_client_email' });
});

// In the second case both fields are set already, so a changed `last_sent_at` proves nothing: the
// message id has to differ from "first".
test.each([{}, SENT_BEFORE])('a lost answer is read from the row, which had %j', async (fields) => {
  const { invoice, mails } = await aMailableInvoice(backend, fields);
  backend.faults.next(CALL, 'lost-answer');
  expect(await sendInvoiceEmail(invoice.id, noWaits)).toEqual({ kind: 'sent' });
  expect(mails()).toHaveLength(1);
});

test('an e-mail that goes after the call has timed out is found by a later read', async () => {
  const { invoice } = await aMailableInvoice(backend);
  const held = backend.faults.next(CALL, 'stall');
  // The first read after the timeout comes without a pause and finds nothing new. The pause then
  // lets the held call finish, and waits for its status so that the next read can't come too
  // early.
  async function sleep() {
    held.release();
    await vi.waitUntil(() => backend.faults.requests(CALL)[0]?.status, 10_000);
  }
  expect(await sendInvoiceEmail(invoice.id, { timeoutMs: 50, sleep })).toEqual({ kind: 'sent' });
});

test("a lost answer is unconfirmed when the row couldn't be read before", async () => {
  const { invoice } = await aMailableInvoice(backend);
  // This spoils the read before the call. Without that row there is nothing to compare with, so a
  // later read couldn't tell this e-mail from an earlier one.
  backend.faults.next(READ, { status: 400 });
  backend.faults.next(CALL, 'lost-answer');
  expect(await sendInvoiceEmail(invoice.id, noWaits)).toEqual({ kind: 'unconfirmed' });
});

// Five reads are one before the call, one straight after it and three after pauses: the answer
// settled nothing, and the row never changed. One read means that the answer was clear. A 504 has
// a code too, but isn't taken as the function's own refusal.
test.each([
  ['cut', { kind: 'unconfirmed' }, 5],
  [{ status: 200, body: {} }, { kind: 'unconfirmed' }, 5],
  [{ status: 504, body: { code: 'gateway_timeout' } }, { kind: 'unconfirmed' }, 5],
  [{ status: 400, body: { code: 'email_unconfirmed' } }, { kind: 'unconfirmed' }, 1],
  [{ status: 200, body: { success: false, message: 'No.' } }, { kind: 'failed', message: 'No.' }, 1],
  [
    { status: 500, body: { code: 'down', error: 'No.' } },
    { kind: 'failed', code: 'down', message: 'No.' },
    1,
  ],
] as const)('a call that meets %j', async (fault, outcome, reads) => {
  const { invoice } = await aMailableInvoice(backend, SENT_BEFORE);
  backend.faults.next(CALL, fault);
  expect(await sendInvoiceEmail(invoice.id, noWaits)).toEqual(outcome);
  expect(backend.faults.requests(READ)).toHaveLength(reads);
});

// A new message id belongs to this send, and then a bounce is a failure while "failed" still
// counts as sent. With the old id, a bounce is about the earlier e-mail and decides nothing.
test.each([
  [{ resend_message_id: 'second', email_status: 'bounced' }, 'failed'],
  [{ resend_message_id: 'second', email_status: 'failed' }, 'sent'],
  [{ email_status: 'failed' }, 'unconfirmed'],
  [{ email_status: 'bounced' }, 'pending'],
  [{ last_sent_at: '2024-03-06T01:00:00+00:00' }, 'pending'],
])('the row of a resend changes by %j: %s', (change, verdict) => {
  const before = { ...SENT_BEFORE, email_status: 'delivered' };
  expect(judgeWitness(before, { ...before, ...change })).toBe(verdict);
});

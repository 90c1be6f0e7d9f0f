import { expect, test } from 'vitest';
import { mergeServerJobs } from '@/core/offline/caches';
import { t } from '@/i18n/messages';
import { writeJob } from '@/jobs/writes/writeJob';
import { readStoredJob } from '@/jobs/writes/phoneCopy';
import { freshBackend } from '../../tests/support/backend';
import { anOwedInvoice, withCardAccount } from '../../tests/support/cards';
import { freshPhone } from '../../tests/support/freshPhone';
import { requestCharge } from '@/invoicing/charging/chargeCall';
import { invokeChargeClient } from './charges';
import { invokeMarkPaid } from '@/invoicing/markPaid';

const backend = freshBackend();
const phone = freshPhone(backend);
withCardAccount(backend);

const chargeCall = { path: '/functions/v1/stripe-charge-client' };
const markCall = { path: '/functions/v1/invoice-mark-paid' };
const charge = ({ jobId, invoiceId }: { jobId: string; invoiceId: string }) =>
  invokeChargeClient(jobId, invoiceId);

test('a charge whose answer is lost is found paid, and a second try takes nothing', async () => {
  const owed = await anOwedInvoice(backend);
  backend.faults.next(chargeCall, 'lost-answer');
  expect(await charge(owed)).toMatchObject({ ok: true, status: 'succeeded', message: 'Payment successful.' });
  expect(await charge(owed)).toMatchObject({ ok: true, status: 'already_paid' });
  expect(owed.payments()).toHaveLength(1);
});

test.each([false, true])('a charge that settles later is processing (answer lost: %s)', async (isLost) => {
  backend.regions.AU.cards.next('settles_later');
  if (isLost) backend.faults.next(chargeCall, 'lost-answer');
  expect(await charge(await anOwedInvoice(backend))).toMatchObject({ ok: true, status: 'processing' });
});

test.each([
  ['the request is cut', 'cut'],
  ['the gateway gives up', { status: 504, body: { message: 'Gateway timeout' } }],
  ['the answer is of no known shape', { status: 200, body: [] }],
] as const)('it is no refusal when %s', async (_case, fault) => {
  const { jobId, invoiceId } = await anOwedInvoice(backend);
  backend.faults.next(chargeCall, fault);
  expect(await requestCharge(jobId, invoiceId)).toMatchObject({ outcome: 'failed' });
});

test("a charge is not called failed while the invoice can't be read", async () => {
  const owed = await anOwedInvoice(backend);
  backend.faults.next(chargeCall, 'cut');
  backend.faults.next({ path: '/rest/v1/invoices' }, { status: 400 });
  expect(await charge(owed)).toMatchObject({ unconfirmed: true, title: "Couldn't Check Payment" });
});

test.each([
  ['no saved card', null, 'This client has no saved payment method.'],
  ["over the client's limit", { max_amount_cents: 5050 }, 'authorised limit of $50.50.'],
])('the server refuses: %s', async (_case, authority, words) => {
  const notice = await charge(await anOwedInvoice(backend, {}, authority));
  expect(notice).toEqual({ ok: false, title: 'Charge Failed', message: expect.stringContaining(words) });
});

test.each([
  [
    { decline_code: 'insufficient_funds', stripe_code: 'card_declined' },
    t('invoices.chargeErrInsufficientFunds'),
  ],
  [{ stripe_code: 'expired_card', decline_code: null }, t('invoices.chargeErrExpiredCard')],
  [{ decline_code: 'lost_card', error: 'Call your bank.' }, 'Call your bank.'],
  [{}, t('invoices.chargeFailedUnknown')],
])('a decline with %j', async (fields, message) => {
  backend.faults.next(chargeCall, { status: 200, body: { success: false, code: 'stripe_error', ...fields } });
  expect(await invokeChargeClient('job', 'invoice')).toMatchObject({ ok: false, message });
});

test('marking paid survives one lost answer, and keeps the time that it was given', async () => {
  const owed = await anOwedInvoice(backend);
  const paidAt = '2025-01-07T01:00:00Z';
  backend.faults.next(markCall, 'lost-answer');
  expect(await invokeMarkPaid(owed.invoiceId, paidAt)).toEqual({ ok: true });
  const { paid_at, job } = await owed.now();
  expect([Date.parse(paid_at!), job.payment_status]).toEqual([Date.parse(paidAt), 'paid']);
});

test('marking paid is tried twice without a connection, and once when it is refused', async () => {
  const { invoiceId } = await anOwedInvoice(backend, { status: 'void' });
  backend.faults.next(markCall, 'cut', { times: 2 });
  expect(await invokeMarkPaid(invoiceId)).toEqual({
    ok: false,
    msg: expect.stringContaining('No connection'),
  });
  expect(await invokeMarkPaid(invoiceId)).toEqual({ ok: false, msg: expect.stringContaining('was voided') });
  expect(backend.faults.requests({ ...markCall, method: 'POST' })).toHaveLength(3);
});

test.each([
  ['a charge', charge],
  ['marking paid', ({ invoiceId }: { invoiceId: string }) => invokeMarkPaid(invoiceId)],
])(
  "%s sends the visit's waiting change first, and leaves the phone its new version",
  async (_case, collect) => {
    const owed = await anOwedInvoice(backend);
    await mergeServerJobs([await phone.read(owed.jobId)]);
    const weak = backend.faults.next({ path: '/rest/v1/jobs', method: 'PATCH' }, 'cut', { times: Infinity });
    expect(await writeJob({ id: owed.jobId, patch: { notes: 'Gate was open' } })).toBe('queued');
    expect(await collect(owed)).toMatchObject({ ok: false });

    weak.release();
    expect(await collect(owed)).toMatchObject({ ok: true });
    const job = await phone.read(owed.jobId);
    expect(job).toMatchObject({ notes: 'Gate was open', payment_status: 'paid' });
    expect((await readStoredJob(owed.jobId))?.updated_at).toBe(job.updated_at);
  },
);

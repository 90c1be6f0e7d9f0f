import { expect, test } from 'vitest';
import { getCachedJobs } from '@/core/offline/caches';
import type { PaymentStatus } from '@/core/states';
import { t } from '@/i18n/messages';
import type { Row } from '../../local/rows';
import { freshBackend } from '../../tests/support/backend';
import { freshPhone } from '../../tests/support/freshPhone';
import { anInvoice } from '../../tests/support/records';
import { markJobPaidNoInvoice } from '@/invoicing/markPaid';
import { markJobUnpaid } from './markUnpaid';
import { checkPaidRevert, jobLooksStripePaid, reopenedJobStatus, revertPaidInvoice } from './paidReverts';
import { voidUnpaidInvoice } from '@/jobs/writes/voidInvoices';

const backend = freshBackend();
const phone = freshPhone(backend);

async function invoice(fields: Partial<Row<'invoices'>> = {}): Promise<string> {
  const row = anInvoice(fields);
  await backend.insert('invoices', [row]);
  return row.id;
}
const statusOf = async (id: string) =>
  (await backend.regions.AU.db.query('select status from invoices where id = $1', [id])).rows[0].status;
const billed = (invoice_id: string, payment_status: PaymentStatus = 'invoiced') =>
  phone.job({ status: 'completed', invoice_id, payment_status });

test.each([
  [2.15, 'stripe_paid', 'noop', 'paid'],
  [null, 'stripe_paid', 'noop', 'paid'],
  [0, 'ok', 'reverted', 'sent'],
])('a card payment with a fee of %s is %s', async (stripe_fee, check, outcome, status) => {
  const invoiceId = await invoice({
    status: 'paid',
    stripe_payment_intent_id: `pi_${stripe_fee}`,
    stripe_fee,
  });
  expect(await checkPaidRevert({ invoiceId, jobId: null })).toBe(check);
  expect(await revertPaidInvoice(invoiceId, 'sent')).toBe(outcome);
  expect(await revertPaidInvoice(invoiceId, 'draft')).toBe('noop');
  expect(await statusOf(invoiceId)).toBe(status);
});

test('a payment that is settling, or that cannot be read, is not taken back', async () => {
  const { id: jobId } = await phone.job({ payment_status: 'processing' });
  expect(await checkPaidRevert({ invoiceId: null, jobId })).toBe('processing');
  backend.faults.next({ path: /jobs/ }, { status: 400 });
  expect(await checkPaidRevert({ invoiceId: null, jobId })).toBe('unknown');
});

test("a job's invoice speaks for it where it was loaded with what matters", () => {
  const job = { stripe_payment_intent_id: 'pi', invoice_id: 'i' };
  expect(jobLooksStripePaid({ ...job, invoice: {} })).toBe(true);
  expect(jobLooksStripePaid({ ...job, invoice: [{ stripe_fee: null }] })).toBe(false);
  expect(reopenedJobStatus({ ...job, invoice: { sent_via: 'sms' } })).toBe('invoiced');
  expect(reopenedJobStatus(job)).toBe('unpaid');
});

test('a void invoice leaves its job to be invoiced again, on the phone too, though its answer was lost', async () => {
  const [invoiceId, paid] = [await invoice(), await invoice({ status: 'paid' })];
  const { id } = await billed(invoiceId);
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/invoices' }, 'lost-answer');
  await expect(voidUnpaidInvoice(invoiceId)).rejects.toThrow();
  await voidUnpaidInvoice(invoiceId);
  expect(await statusOf(invoiceId)).toBe('void');
  const freed = { payment_status: 'unpaid', invoice_id: null };
  expect([await phone.read(id), ...(await getCachedJobs())]).toMatchObject([freed, freed]);

  await expect(voidUnpaidInvoice(paid)).rejects.toThrow(t('invoices.voidBlockedPaidOrProcessing'));
  expect(await statusOf(paid)).toBe('paid');
});

test('a payment is taken back on the phone too, though the office has made the invoice', async () => {
  const invoiceId = await invoice({ sent_via: 'email' });
  const { id, user_id } = await phone.job({ status: 'completed' });
  await phone.elsewhere(id, { invoice_id: invoiceId });
  await backend.regions.AU.db.query('select mark_invoice_paid($1)', [invoiceId]);
  expect(await markJobUnpaid(user_id, id)).toBe('ok');
  const owed = { payment_status: 'invoiced', invoice_id: invoiceId };
  expect([await phone.read(id), ...(await getCachedJobs())]).toMatchObject([owed, owed]);
});

test('cash is recorded once', async () => {
  const { id } = await phone.job();
  expect(await markJobPaidNoInvoice(id)).toEqual({ error: null });
  expect(await markJobPaidNoInvoice(id)).toEqual({ error: null, refusal: 'already_settled' });
  expect((await phone.read(id)).payment_status).toBe('paid');
});

test('cash for a job that another phone has invoiced meanwhile pays that invoice', async () => {
  const invoiceId = await invoice();
  const { id } = await billed(invoiceId);
  expect(await markJobPaidNoInvoice(id)).toEqual({ error: null });
  expect(await statusOf(invoiceId)).toBe('paid');
});

test('where the backend lacks the function the job is written directly, unless it has an invoice', async () => {
  const [cash, invoiced] = [await phone.job(), await billed(await invoice())];
  const missing = { status: 404, body: { code: 'PGRST202', message: 'Could not find the function' } };
  backend.faults.next({ path: /mark_job_paid/ }, missing, { times: 2 });
  // This backend refuses direct writes, so an error shows that one was tried.
  expect((await markJobPaidNoInvoice(cash.id)).error?.message).toBe('job_payment_status_server_only');
  expect(await markJobPaidNoInvoice(invoiced.id)).toEqual({ error: null });
});

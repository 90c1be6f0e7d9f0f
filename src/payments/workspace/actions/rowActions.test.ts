import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { anOwedInvoice, withCardAccount } from '../../../../tests/support/cards.ts';
import { aMailableInvoice } from '../../../../tests/support/mail.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { anInvoice } from '../../../../tests/support/records.ts';
import { aTextableClient, withTextSender } from '../../../../tests/support/sms.ts';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { getCachedJobs, mergeServerJobs } from '@/core/offline/caches';
import { chargeNow } from '../collect';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { createHistoryStore } from '../history/historyStore';
import { invoiceIdOf } from '../rows';
import { updateJobStatus } from './paymentStatus';
import { reopenedJobStatus } from '../../paidReverts';
import { voidInvoice } from './removal';
import { resendExistingInvoice } from '@/invoicing/resend/resendInvoice';

const backend = freshBackend();
const phone = freshPhone(backend);
withCardAccount(backend);
withTextSender(backend);

const ask = vi.fn<DialogHost>();
beforeEach(() => {
  setCachedRole('admin');
  setCachedCountry('AU');
  __registerDialogHost(ask.mockReset().mockResolvedValue(true));
});
const titles = () => ask.mock.calls.map(([request]) => request.title);
const sql = (text: string, ...values: unknown[]) => backend.regions.AU.db.query(text, values);

/** The loaded list, and its rows of one invoice. */
async function listWith(invoiceId: string) {
  const store = createHistoryStore();
  await store.actions.fetchHistory();
  const rows = () => store.get().allJobs.filter((row) => invoiceIdOf(row) === invoiceId);
  return { list: store.actions, rows, row: () => rows()[0]! };
}

test('a payment that is undone while jobs can’t be written leaves invoice and job owed', async () => {
  const amounts = { total_amount: 68.37, net_amount: 66, fees_passed: true };
  const owed = await anOwedInvoice(backend, { last_sent_at: new Date().toISOString(), ...amounts });
  const { list, row } = await listWith(owed.invoiceId);
  await updateJobStatus(list, row(), 'paid');
  expect(row().payment_status).toBe('paid');

  backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'cut', { times: Infinity });
  await updateJobStatus(list, row(), 'invoiced');
  expect(titles()).toEqual(['Undo this payment?']);
  expect(ask.mock.calls[0]![0].message).toContain('$66 ');
  expect(row()).toMatchObject({ payment_status: 'invoiced', invoice: { status: 'sent', paid_at: null } });
});

test('a payment stays while the app can’t tell whether it came by card', async () => {
  const owed = await anOwedInvoice(backend);
  const { list, row } = await listWith(owed.invoiceId);
  await updateJobStatus(list, row(), 'paid');
  const read = { method: 'GET', path: '/rest/v1/invoices' };
  const outage = backend.faults.next(read, 'cut', { times: Infinity });
  await updateJobStatus(list, row(), 'invoiced');
  outage.release();
  expect(titles()).toEqual([t('client.revertCheckFailedTitle')]);
  expect(await owed.now()).toMatchObject({ status: 'paid' });
});

test('a visit that is marked as owed by hand has its draft owed too, until it is to invoice again', async () => {
  const owed = await anOwedInvoice(backend, { status: 'draft' });
  await sql(`update jobs set payment_status = 'unpaid' where id = $1`, owed.jobId);
  const { list, row } = await listWith(owed.invoiceId);
  await updateJobStatus(list, row(), 'invoiced');
  expect(await owed.now()).toMatchObject({ status: 'sent', job: { payment_status: 'invoiced' } });
  await updateJobStatus(list, row(), 'unpaid');
  expect(await owed.now()).toMatchObject({ status: 'draft', job: { payment_status: 'unpaid' } });
});

test('a list that doesn’t know of a card payment yet can neither reopen nor void its invoice', async () => {
  const owed = await anOwedInvoice(backend);
  const { list, row } = await listWith(owed.invoiceId);
  const stale = row();
  await chargeNow(stale, async () => {});
  ask.mockClear();

  await updateJobStatus(list, stale, 'unpaid');
  await voidInvoice(list, stale);
  expect(titles()).toEqual(['Paid through Stripe', 'Void Invoice', 'Could Not Void Invoice']);
  expect(row()).toMatchObject({ payment_status: 'paid', invoice: { status: 'paid' } });
});

test('only an invoice with a job promises to return the job', async () => {
  const owed = await anOwedInvoice(backend);
  const alone = anInvoice({ status: 'sent', client_id: owed.clientId });
  await backend.insert('invoices', [alone]);
  for (const id of [owed.invoiceId, alone.id]) {
    const { list, row, rows } = await listWith(id);
    await voidInvoice(list, row());
    expect(rows()).toEqual([]);
  }
  expect(ask.mock.calls.map(([{ message }]) => message)).toEqual([t('invoices.voidConfirmBody'), undefined]);
});

test('an invoice that a colleague has sent since isn’t made a draft again', async () => {
  const owed = await anOwedInvoice(backend);
  const { list, row } = await listWith(owed.invoiceId);
  await sql(`update invoices set last_sent_at = now(), sent_via = 'share' where id = $1`, owed.invoiceId);
  await updateJobStatus(list, row(), 'unpaid');
  expect(titles()).toEqual(['Already Locked']);
  expect(row()).toMatchObject({ payment_status: 'invoiced', invoice: { status: 'sent' } });
});

test('a list from before the visit’s invoice takes no payment off the visit alone', async () => {
  const owed = await anOwedInvoice(backend);
  const { list, row } = await listWith(owed.invoiceId);
  const stale = { ...row(), payment_status: 'unpaid', invoice_id: null, invoice: null } as const;
  await updateJobStatus(list, row(), 'paid');

  await updateJobStatus(list, stale, 'invoiced');
  expect(ask.mock.calls).toMatchObject([[{ message: t('invoices.paidMeanwhile') }]]);
  expect(await owed.now()).toMatchObject({ status: 'paid', job: { payment_status: 'paid' } });
});

test('an invoice without a visit that is declined and then charged is one row throughout, and one payment', async () => {
  const owed = await anOwedInvoice(backend);
  await sql('delete from jobs where id = $1', owed.jobId);
  const saveCard = (id: string) =>
    sql(
      'update payment_authorities set platform_payment_method_id = $1 where client_id = $2',
      id,
      owed.clientId,
    );
  const { list, row, rows } = await listWith(owed.invoiceId);

  await saveCard('pm_declines');
  await chargeNow(row(), list.fetchHistory);
  expect(rows()).toMatchObject([
    { _isStandaloneInvoice: true, payment_status: expect.not.stringMatching('^paid') },
  ]);
  await saveCard('pm_ada');
  await chargeNow(row(), list.fetchHistory);
  expect(rows()).toMatchObject([{ _isStandaloneInvoice: true, payment_status: 'paid' }]);
  expect(phone.toasts.at(-1)).toBe('Payment successful.');
  expect(owed.payments().filter(({ status }) => status === 'succeeded')).toHaveLength(1);
});

test('after a bounce, sending again offers a text first and no e-mail', async () => {
  const sent = {
    sent_via: 'email',
    email_status: 'bounced',
    last_sent_at: new Date().toISOString(),
  } as const;
  const { invoice, client } = await aMailableInvoice(
    backend,
    { ...sent, invoice_number: 7 },
    { phone: '0412 555 100' },
  );
  ask.mockResolvedValue(1);
  expect(await resendExistingInvoice(invoice.id)).toBe(false);
  expect(ask.mock.calls[0]![0]).toMatchObject({
    items: [
      { label: 'SMS', disabled: false },
      { label: 'Email', disabled: true },
      { label: 'Both', disabled: true },
      { label: 'Share link', disabled: false },
    ],
  });
  expect(backend.regions.AU.outbox.list().filter(({ to }) => to.includes(client.email!))).toEqual([]);
});

test('neither a text nor the invoice speaks of an e-mail that waits', async () => {
  const open = vi.spyOn(links, 'open').mockResolvedValue();
  const { invoice } = await aMailableInvoice(backend, { invoice_number: 8 }, { phone: '0412 555 101' });
  backend.faults.next({ path: '/functions/v1/sms-send' }, { status: 400, body: { code: 'allowance_used' } });
  const waits = { status: 200, body: { success: true, code: 'waiting' } };
  backend.faults.next({ path: '/functions/v1/send-invoice-email' }, waits);
  ask.mockResolvedValue(0);
  await resendExistingInvoice(invoice.id);
  expect(phone.toasts).toContain(t('invoices.emailWaits'));
  expect(open.mock.calls.map(([url]) => /email/i.test(url))).toEqual([false]);
  const { rows } = await sql('select sent_via from invoices where id = $1', invoice.id);
  expect(rows).toEqual([{ sent_via: 'sms' }]);
});

test('work whose invoice never went out is owed once that is texted by the phone', async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const { invoice, job, now } = await aMailableInvoice(backend, {}, { email: null, phone: '0412 555 102' });
  await sql(`update jobs set payment_status = 'unpaid' where id = $1`, job.id);
  backend.faults.next({ path: '/functions/v1/sms-send' }, { status: 400, body: { code: 'allowance_used' } });
  ask.mockResolvedValue(0);
  await resendExistingInvoice(invoice.id);
  expect(await now()).toMatchObject({ sent_via: 'sms', job: { payment_status: 'invoiced' } });
});

test('who was told the total of an invoice that couldn’t reach them owes it like others', async () => {
  const { invoice, job, now } = await aMailableInvoice(backend, { sent_via: 'none' }, { email: null });
  await mergeServerJobs([{ ...job, invoice_id: null, payment_status: 'unpaid' }]);
  ask.mockResolvedValue(1);
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/invoices' }, 'lost-answer');
  await expect(resendExistingInvoice(invoice.id, undefined, job.id)).rejects.toThrow();
  expect(await resendExistingInvoice(invoice.id, undefined, job.id)).toBe(true);
  expect(await now()).toMatchObject({
    status: 'sent',
    sent_via: 'told',
    job: { payment_status: 'invoiced' },
  });
  expect(await getCachedJobs()).toMatchObject([{ payment_status: 'invoiced' }]);
  expect(await resendExistingInvoice(invoice.id)).toBe(false);
  const [share, told] = [{ label: 'Share link' }, { label: t('invoices.clientTold') }];
  const first = [{ items: [share, told] }];
  expect(ask.mock.calls).toMatchObject([first, first, [{ items: [share] }]]);

  ask.mockResolvedValue(true);
  const { list, row } = await listWith(invoice.id);
  await updateJobStatus(list, row(), 'paid');
  await updateJobStatus(list, row(), reopenedJobStatus(row()));
  expect(await now()).toMatchObject({ status: 'sent', job: { payment_status: 'invoiced' } });
});

test('an invoice whose first text never reached the server stays unsent', async () => {
  const { invoice, now } = await aMailableInvoice(backend, {}, { email: null, phone: '0412 555 103' });
  const cut = backend.faults.next({ path: '/functions/v1/sms-send' }, 'cut', { times: Infinity });
  ask.mockResolvedValue(0);
  await expect(resendExistingInvoice(invoice.id)).rejects.toThrow(t('sms.invoiceUnconfirmed'));
  cut.release();
  expect(await now()).toMatchObject({ sent_via: null, last_sent_at: null });
});

test('a link is shared again in Safari too, which copies nothing by then', async () => {
  const { invoice, now } = await aMailableInvoice(backend, {}, { email: null });
  const share = vi.fn();
  vi.stubGlobal('navigator', {
    share,
    clipboard: { writeText: () => Promise.reject(new Error('Not allowed')) },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  ask.mockResolvedValue(0);
  expect(await resendExistingInvoice(invoice.id)).toBe(true);
  expect(share.mock.calls).toMatchObject([[{ text: expect.stringContaining(invoice.share_token!) }]]);
  expect(await now()).toMatchObject({ sent_via: 'share' });
});

test('two taps send one text, and record it', async () => {
  const { invoice, texts } = await aTextableClient(backend, { email: null });
  ask.mockResolvedValue(0);
  expect(await Promise.all([resendExistingInvoice(invoice.id), resendExistingInvoice(invoice.id)])).toEqual([
    true,
    false,
  ]);
  expect(phone.toasts).toEqual(["Invoice texted to your client from Tavrel's number."]);
  expect(texts()).toHaveLength(1);
  expect((await sql('select sent_via from invoices where id = $1', invoice.id)).rows).toEqual([
    { sent_via: 'sms' },
  ]);
});

test('an invoice that is paid while the channel is chosen is not texted', async () => {
  const { invoice, texts } = await aTextableClient(backend, { email: null });
  ask.mockImplementation(() =>
    sql(`update invoices set status = 'paid' where id = $1`, invoice.id).then(() => 0),
  );
  await expect(resendExistingInvoice(invoice.id)).rejects.toThrow(/managed by its payment record/);
  expect(texts()).toEqual([]);
});

/*
 * Runs the wizard's save and send paths against a test backend and a test phone, and checks the
 * documents, the visit, the toasts and the callbacks afterwards. The usual pattern is to open a
 * visit, queue a fault, call `runProcessing` and read the result back from the backend. `opened`
 * collects the links that the phone was asked to open, which is how the tests see text messages.
 * Faults are queued for coming requests, so they have to be set after the wizard has loaded and
 * right before the run that should meet them.
 */
import { act, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { t } from '@/i18n/messages';
import { queueJobChange } from '@/jobs/writes/writeJob';
import { links } from '@/platform/links';
import { freshBackend } from '../../../../../tests/support/backend';
import { runServerJob } from '../../../../../tests/support/billing';
import { withCardAccount } from '../../../../../tests/support/cards';
import { aVisitToBill, documentsOf } from '../../../../../tests/support/invoiceSending';
import { invoiceWizard } from '../../../../../tests/support/invoiceWizard';
import { aMailableInvoice, MAIL_SERVICE } from '../../../../../tests/support/mail';
import { freshPhone } from '../../../../../tests/support/freshPhone';

/**
 * The mail service's answer when its quota is used up. The tests use it to make an e-mail wait
 * instead of fail.
 */
const BUSY = { status: 429, body: { statusCode: 429, name: 'daily_quota_exceeded' } };

const backend = freshBackend();
const phone = freshPhone(backend);
withCardAccount(backend);
const { open } = invoiceWizard();

/** The links that the phone was asked to open. */
let opened: string[];
// The list starts empty for each test. Links are stored decoded, so that the tests can look for
// plain words and addresses in a message.
beforeEach(() => {
  opened = [];
  vi.spyOn(links, 'open').mockImplementation(async (url) => void opened.push(decodeURIComponent(url)));
});

/**
 * Pass null for a client without an e-mail address; leaving the argument out gives the default
 * one.
 */
async function openVisit(email: string | null = 'ada@clients.example') {
  const visit = await aVisitToBill(backend, {}, { email, phone: '0412 555 200' });
  const wizard = await open(visit);
  return { visit, wizard, invoices: () => documentsOf(backend, visit.clients.id) };
}

/**
 * Counts the requests to the function, whether or not a mail came of them.
 */
const mailsSent = () => backend.faults.requests({ path: '/functions/v1/send-invoice-email' }).length;

test('a double tap sends one invoice, which cannot be left until it is done', async () => {
  const { visit, wizard, invoices } = await openVisit();
  // Both calls start before the first has finished, as with two quick taps.
  await act(() =>
    Promise.all([wizard.now.handleDeliverySelect('email'), wizard.now.handleDeliverySelect('email')]),
  );
  // The run is still going, so closing must be refused.
  expect(await wizard.now.handleClose()).toBe(false);

  await waitFor(() => expect(wizard.now).toMatchObject({ step: 'done', doneMessage: 'Invoice Sent!' }));
  expect(wizard.rows()).toEqual(['upsert done', 'links done', 'finalize done', 'email done']);
  expect(await invoices()).toMatchObject([
    { status: 'sent', total_amount: 60, stripe_pay_url: expect.any(String) },
  ]);
  expect(await phone.read(visit.id)).toMatchObject({ status: 'completed', payment_status: 'invoiced' });
  expect(mailsSent()).toBe(1);
  expect(wizard.told.onInvoiceDelivered).toHaveBeenCalledOnce();

  // The second call must do nothing: the callback below is expected exactly once.
  wizard.now.handleDone();
  wizard.now.handleDone();
  expect(wizard.told.onInvoiceSent).toHaveBeenCalledExactlyOnceWith();
  // The host has to hear that the invoice was sent before it is told to close the wizard.
  expect(wizard.told.onInvoiceSent).toHaveBeenCalledBefore(wizard.told.onClose);
});

test('the mail of a draft that has waited does not say that it is overdue', async () => {
  const dates = { issue_date: '2025-01-07', due_date: '2025-01-14' };
  const draft = await aMailableInvoice(backend, { status: 'draft', ...dates });
  const wizard = await open({ id: draft.job.id });
  await act(() => wizard.now.runProcessing('email'));
  // The list must hold exactly one mail, and its body must not carry the word although the draft
  // came with an old due date.
  expect(draft.mails()).toMatchObject([{ body: expect.not.stringContaining('Overdue') }]);
});

test('without signal it goes back to the review and says so', async () => {
  const { wizard, invoices } = await openVisit();
  // With every request cut, `prepare` returns null and the run ends as unsaved before anything is
  // written.
  const noSignal = backend.faults.next({}, 'cut', { times: Infinity });
  await act(() => wizard.now.runProcessing('email'));
  expect(wizard.now.step).toBe('review');
  expect(phone.toasts).toEqual([t('common.connectionRetry')]);

  // The same wizard is used again without reopening, so the failed run must have left it ready for
  // another try.
  noSignal.release();
  await act(() => wizard.now.runProcessing('email'));
  expect(await invoices()).toMatchObject([{ status: 'sent' }]);
});

test('no invoice is made while a change of the visit cannot be sent', async () => {
  const { visit, wizard, invoices } = await openVisit();
  // Only writes to visits are cut. The change queued below therefore stays on the phone, while the
  // rest of the backend can be reached.
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'cut', { times: Infinity });
  await queueJobChange({ id: visit.id, known: visit.updated_at, patch: { notes: 'Dog is out' } });
  await act(() => wizard.now.runProcessing('email'));
  expect(wizard.now.step).toBe('review');
  // The queued change has to go out before the invoice is written, or it would be dropped as a
  // conflict. So the run must stop before the save.
  expect(await invoices()).toEqual([]);
});

test('the text goes with its link although no pay links could be had', async () => {
  const { wizard, invoices } = await openVisit();
  // `withPayLinks` falls back to the links built at the save, which still hold the address for
  // viewing the document.
  backend.faults.next({ path: '/functions/v1/generate-invoice-links' }, 'cut');
  await act(() => wizard.now.runProcessing('sms'));
  expect(wizard.now.doneMessage).toBe(t('invoiceWizard.nounTextReady', { noun: 'Invoice' }));
  expect(opened).toEqual([expect.stringContaining(`/invoice?t=${(await invoices())[0]!.share_token}`)]);
});

// Three runs in a row: the e-mail goes, the e-mail waits, and the client has no address. The text
// message is opened in all three, but only the first may speak of an e-mail.
test('the text speaks of an e-mail only when one went', async () => {
  const mailed = await openVisit();
  await act(() => mailed.wizard.now.runProcessing('both'));
  const waiting = await openVisit();
  // Set only after the first run is over, so that the fault meets the second visit's e-mail.
  backend.faults.next(MAIL_SERVICE, BUSY);
  await act(() => waiting.wizard.now.runProcessing('both'));
  // `splice(0)` also empties the list, so the later check sees only the toast of the third run.
  expect(phone.toasts.splice(0)).toEqual([t('invoices.emailWaits')]);
  const { wizard, invoices } = await openVisit(null);
  await act(() => wizard.now.runProcessing('both'));

  expect(opened.map((text) => /email/i.test(text))).toEqual([true, false, false]);
  // The text did open, yet the e-mail's failure is the message that remains on the done step.
  expect(wizard.now).toMatchObject({ step: 'done', doneMessage: t('invoiceWizard.emailFailedNoAddress') });
  expect(phone.toasts).toEqual([wizard.now.doneMessage]);
  expect(wizard.told.onInvoiceDelivered).not.toHaveBeenCalled();
  // Only the text went, so the invoice must not be recorded as sent through both channels.
  expect(await invoices()).toMatchObject([{ sent_via: 'sms' }]);
});

test('an e-mail that has to wait its turn is not said to have gone', async () => {
  const { wizard, invoices } = await openVisit();
  backend.faults.next(MAIL_SERVICE, BUSY);
  await act(() => wizard.now.runProcessing('email'));
  expect(wizard.now).toMatchObject({ step: 'done', doneMessage: t('invoices.emailWaits') });
  // The invoice already counts as sent, but `last_sent_at` stays null until the mail really goes.
  expect(await invoices()).toMatchObject([{ status: 'sent', last_sent_at: null }]);
  // The server's job picks up the waiting e-mail, and only then is the time filled in.
  await runServerJob(backend, 'collect-invoices');
  expect(await invoices()).toMatchObject([{ status: 'sent', last_sent_at: expect.any(String) }]);
});

test.each([
  ['email', 'invoiceWizard.emailFailedAfterSave'],
  ['sms', 'invoiceWizard.nounShareReady'],
  ['share', 'invoiceWizard.nounShareReady'],
  ['update_only', 'invoiceWizard.nounSavedNotSent'],
] as const)('a retried finalise of "%s" ends, and claims no delivery', async (delivery, message) => {
  const { wizard } = await openVisit();
  // Cuts the write of the finalise step. The save before it succeeds, so the run stops with a
  // failed row that can be retried.
  backend.faults.next({ method: 'PATCH', body: 'pdf_storage_path' }, 'cut');
  await act(() => wizard.now.runProcessing(delivery));
  expect(wizard.rows()).toContain('finalize failed');

  await act(() => wizard.now.retrySubStep());
  expect(wizard.now).toMatchObject({ step: 'done', doneMessage: t(message, { noun: 'Invoice' }) });
  // The retry finalises only: it requests no mail and opens no message, which is why its texts may
  // not claim a delivery.
  expect([mailsSent(), opened]).toEqual([0, []]);
});

test('a failed save leads back to what was typed, which can then be sent', async () => {
  const { wizard, invoices } = await openVisit();
  // 75 differs from the visit's own price of 60, so the total below proves that the typed price
  // survived the failed save.
  wizard.setPrice(75);
  backend.faults.next({ path: '/rest/v1/rpc/add_visit_invoice' }, { status: 400 });
  await act(() => wizard.now.runProcessing('email'));
  expect(wizard.now).toMatchObject({ step: 'review', financials: { total: 75 } });
  expect(phone.toasts).toEqual([expect.stringMatching(/^Failed to create invoice/)]);
  await act(() => wizard.now.runProcessing('email'));
  expect(await invoices()).toMatchObject([{ status: 'sent', total_amount: 75 }]);
});

test('a visit chosen for a new invoice is not billed once it was paid on another phone', async () => {
  const visit = await aVisitToBill(backend);
  // `_visitMatchConfirmed` makes `checkMatchedVisit` read the visit again just before the save.
  const wizard = await open({ ...visit, _visitMatchConfirmed: true }, { mode: 'new' });
  wizard.setPrice(60);
  // The payment is written after the wizard has loaded the visit, so only that second read can
  // notice it.
  await backend.regions.AU.db.query("update jobs set payment_status = 'paid' where id = $1", [visit.id]);
  await act(() => wizard.now.runProcessing('email'));
  expect(phone.toasts).toEqual([t('invoiceWizard.visitChangedBeforeConfirmation')]);
  expect(await documentsOf(backend, visit.clients.id)).toEqual([]);
});

test('a visit chosen for a new invoice can be billed again after a save that stopped halfway', async () => {
  const visit = await aVisitToBill(backend);
  const wizard = await open({ ...visit, _visitMatchConfirmed: true }, { mode: 'new' });
  wizard.setPrice(60);
  // Lets the save fail at its write to the visit, after the visit may have been linked to the new
  // invoice.
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, { status: 400 });
  await act(() => wizard.now.runProcessing('email'));
  // A new invoice goes back to its line items, where the other tests return to the review.
  expect(wizard.now.step).toBe('lineItems');
  await act(() => wizard.now.runProcessing('email'));
  expect(wizard.now.step).toBe('done');
  // One document in the list means that the second run carried on with the first one's draft.
  // `checkMatchedVisit` accepts the visit because it is linked to this very invoice.
  expect(await documentsOf(backend, visit.clients.id)).toMatchObject([{ status: 'sent' }]);
});

test('a quote for a PDF stays a draft with its validity, also when the PDF does not open', async () => {
  const { clients } = await aVisitToBill(backend);
  const record = { id: 'standalone-inv-new', _isStandaloneInvoice: true, clients, price: 400 };
  const wizard = await open(record, { isQuote: true });
  // Opening the PDF fails. `savedEnd` does not wait for it, so the run finishes and the failure
  // shows only as a toast.
  const openLink = vi.spyOn(links, 'open').mockRejectedValue(new Error('Blocked'));
  const quoteValidity = { valid_until: '2099-01-01', valid_days: 21 };
  await act(() => wizard.now.runProcessing('download_pdf', { quoteValidity }));

  expect(wizard.now).toMatchObject({ doneMessage: 'Quote saved — not sent yet', isDraftResult: true });
  expect(openLink).toHaveBeenCalledWith(expect.stringContaining('/pdf-invoice?t='));
  expect(phone.toasts).toEqual([t('invoiceWizard.pdfOpenFailedQuote')]);
  expect(await documentsOf(backend, clients.id)).toMatchObject([
    { type: 'quote', status: 'draft', ...quoteValidity },
  ]);
});

test('a visit that still hangs on a void invoice gets a new one', async () => {
  // The visit still points to an invoice that is void, which must not block a new one or be sent
  // again.
  const former = await aMailableInvoice(backend, { status: 'void', invoice_number: 5000 });
  const wizard = await open({ id: former.job.id, invoice_id: former.invoice.id });
  await act(() => wizard.now.runProcessing('email'));
  expect(wizard.now).toMatchObject({ step: 'done', doneMessage: 'Invoice Sent!' });
  const invoices = await documentsOf(backend, former.client.id);
  // Sorted, so that the check does not depend on the order in which the documents come back.
  expect(invoices.map(({ status }) => status).sort()).toEqual(['sent', 'void']);
  // The visit has to move its link from the void invoice to the one that was sent.
  expect(await phone.read(former.job.id)).toMatchObject({
    payment_status: 'invoiced',
    invoice_id: invoices.find(({ status }) => status === 'sent')!.id,
  });
});

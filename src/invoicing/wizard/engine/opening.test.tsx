import { act, waitFor } from '@testing-library/react';
import { expect, onTestFinished, test } from 'vitest';
import type { Row } from '@/core/database';
import { pause } from '@/core/net';
import { updateJobOffline } from '@/core/offline/writers';
import { t } from '@/i18n/messages';
import { writeJob } from '@/jobs/writes/writeJob';
import { freshBackend } from '../../../../tests/support/backend';
import { anOwedInvoice } from '../../../../tests/support/cards';
import { aVisitToBill } from '../../../../tests/support/invoiceSending';
import { invoiceWizard, WIZARD_PROFILE } from '../../../../tests/support/invoiceWizard';
import { aMailableInvoice } from '../../../../tests/support/mail';
import { freshPhone } from '../../../../tests/support/freshPhone';
import { people } from '../../../../tests/support/people';
import { aJob } from '../../../../tests/support/records';
import { newBlankLine } from '../../lines/lineItems';
import { ownerMailboxSendsEmail } from '@/messaging/ownerMailbox';
import { fetchInvoiceSetup } from '../../setupGate/setupData';

const backend = freshBackend();
const phone = freshPhone(backend);
const { open, answer } = invoiceWizard();

/** Holds requests back until no more come, then lets them go together. Returns how often that was needed. */
async function roundTripsOf(work: () => Promise<unknown>): Promise<number> {
  const asked = { path: /^\/(rest|auth)\// };
  const hold = () => backend.faults.next(asked, 'stall', { times: Infinity });
  let held = hold();
  const done = work().then(() => true);
  let rounds = 0;
  while (!(await Promise.race([done, pause(400)]))) {
    const waiting = backend.faults.requests(asked).filter(({ status }) => !status);
    const next = hold();
    held.release();
    held = next;
    await expect.poll(() => waiting.every(({ status }) => status)).toBe(true);
    if (waiting.length) rounds += 1;
  }
  held.release();
  return rounds;
}

test('a plain visit opens at most four round trips deep, with the check of the business', async () => {
  const { client } = await aMailableInvoice(backend, { sent_via: 'email' });
  const visit = aJob({ client_id: client.id, status: 'completed' });
  await backend.insert('jobs', [visit]);
  // Asked beforehand, as the backend function's own requests would be counted. The answer is kept for ten minutes.
  await ownerMailboxSendsEmail();
  const rounds = await roundTripsOf(async () => {
    await fetchInvoiceSetup();
    const wizard = await open({ id: visit.id, clientId: client.id });
    expect(wizard.now).toMatchObject({ step: 'review', dataReady: true, defaultChannel: 'email' });
  });
  expect(rounds).toBeLessThanOrEqual(4);
});

test('a visit is billed at its new price, though that still waits on the phone, or is on its way', async () => {
  const visit = await aVisitToBill(backend, { price: 60 });
  const outage = backend.faults.next({}, 'cut', { times: Infinity });
  await updateJobOffline(visit.id, { price: 80 }, visit.updated_at);
  outage.release();
  const wizard = await open(visit);
  expect(wizard.now).toMatchObject({ financials: { total: 80 } });

  backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'stall', { ms: 300 });
  void writeJob({ id: visit.id, patch: { price: 95 } });
  await wizard.reopen();
  expect(wizard.now).toMatchObject({ financials: { total: 95 } });
});

test('a record that is made anew keeps what was typed, and the next showing starts afresh', async () => {
  const visit = await aVisitToBill(backend);
  const wizard = await open(visit);
  wizard.setPrice(75);
  act(() => wizard.now.setInvoiceNote('Gate was locked'));
  await wizard.change({ job: { ...visit }, profile: { ...WIZARD_PROFILE } });
  expect(wizard.now).toMatchObject({ financials: { total: 75 }, invoiceNote: 'Gate was locked' });

  await wizard.reopen();
  expect(wizard.now).toMatchObject({ financials: { total: 60 }, invoiceNote: '' });
});

test('a service is offered at its own price, without the extras or the quantity of its latest visit', async () => {
  const extra_items = [{ description: 'Green waste', price: 90 }];
  await phone.job({ service_type: 'Mow & edge', price: 175, extra_items, status: 'completed' });
  const hours = { id: 'h', description: 'Weeding', quantity: 3, unit: 'HR', unit_price: 60, total: 180 };
  await phone.job({ service_type: 'Weeding', price: 180, unit_line_items: [hours], status: 'completed' });
  const wizard = await open(await aVisitToBill(backend));
  await waitFor(() => expect(wizard.now.presets).toContainEqual({ name: 'Mow & edge', price: '85' }));
  expect(wizard.now.presets).toContainEqual({ name: 'Weeding', price: '60' });
});

test('it leaves the lines by itself once, and not while a price is being typed', async () => {
  const wizard = await open(await aVisitToBill(backend, { price: 0 }));
  const field = document.body.appendChild(document.createElement('input'));
  onTestFinished(() => field.remove());
  field.focus();
  wizard.setPrice(4);
  await act(() => pause(600));
  expect(wizard.now.step).toBe('lineItems');

  wizard.setPrice(45);
  field.blur();
  await waitFor(() => expect(wizard.now).toMatchObject({ step: 'review', financials: { total: 45 } }));
  act(() => wizard.now.goBack());
  await act(() => pause(600));
  expect(wizard.now.step).toBe('lineItems');
});

test('a client whose last invoice bounced is not mailed the next one', async () => {
  const { client } = await aMailableInvoice(backend, { sent_via: 'email', email_status: 'bounced' });
  const visit = aJob({ client_id: client.id, status: 'completed' });
  await backend.insert('jobs', [visit]);
  const wizard = await open({ id: visit.id, clientId: client.id });
  expect(wizard.now).toMatchObject({ hasEmail: true, emailUndelivered: true });
});

test.each([
  ['a draft keeps its own mark', 'send', 'AU', true, false, true],
  ["a draft takes the client's mark", 'send', 'AU', false, true, true],
  ['a resend stays as it was sent', 'resend', 'AU', false, true, false],
  ['the US has no such mark', 'send', 'US', true, true, false],
] as const)('tax-free: %s', async (_case, mode, country, onInvoice, onClient, expected) => {
  const { job } = await aMailableInvoice(backend, { gst_free: onInvoice }, { gst_free: onClient });
  const wizard = await open(job, { mode, profile: { ...WIZARD_PROFILE, country } });
  expect(wizard.now.gstFree).toBe(expected);
});

test.each([
  ['a draft goes by the newer price of its visit', { status: 'draft' }, 170],
  ['what was sent stays as it was sent', { status: 'sent' }, 60],
] as const)('%s', async (_case, fields, total) => {
  const { job, now } = await aMailableInvoice(backend, { invoice_note: 'Thanks', ...fields });
  await phone.elsewhere(job.id, { price: 170 });
  const wizard = await open({ id: job.id });
  expect(wizard.now).toMatchObject({ financials: { total }, invoiceNote: 'Thanks' });
  await act(() => wizard.now.runProcessing('email'));
  expect(await now()).toMatchObject({ total_amount: total, job: { price: total } });
});

test('more work on a draft is billed once, also when the visit beside it gets another price', async () => {
  const { client, invoice, job, now } = await aMailableInvoice(backend, { status: 'draft' });
  const more = aJob({
    client_id: client.id,
    bill_to_invoice_id: invoice.id,
    service_type: 'Edging',
    price: 25,
  });
  await backend.insert('jobs', [more]);
  const first = await open(more);
  await act(() => first.now.runProcessing('update_only'));
  await phone.elsewhere(job.id, { price: 95 });
  const wizard = await open({ id: job.id });
  await act(() => wizard.now.runProcessing('email'));
  expect(await now()).toMatchObject({ total_amount: 95, items: [{ price: 70 }, { price: 25 }] });
  expect(await phone.read(more.id)).toMatchObject({ payment_status: 'no_invoice' });
});

test('a record that is out of date opens the invoice and the client that the job has now', async () => {
  const old = await anOwedInvoice(backend);
  const { job } = await aMailableInvoice(backend, { invoice_note: 'Thanks' }, { phone: '555 200' });
  const wizard = await open({ id: job.id, client_id: old.clientId, invoice_id: old.invoiceId });
  expect(wizard.now).toMatchObject({
    invoiceNote: 'Thanks',
    lines: [{ description: 'Mowing' }],
    canCharge: false,
    hasEmail: true,
    hasPhone: false,
  });
});

test('a failed load starts no run, and can be tried again', async () => {
  const visit = await aVisitToBill(backend);
  const fault = backend.faults.next({ path: '/rest/v1/jobs' }, { status: 400 }, { times: Infinity });
  const wizard = await open(visit);
  await act(() => wizard.now.runProcessing('update_only'));
  expect(wizard.now).toMatchObject({ loadError: true, dataReady: false, deliveryMethod: null });

  fault.release();
  act(() => wizard.now.retryLoad());
  await waitFor(() => expect(wizard.now).toMatchObject({ loadError: false, dataReady: true }));
});

test('a visit chosen for a new invoice keeps what was typed, unless it has been invoiced meanwhile', async () => {
  const visit = await aVisitToBill(backend);
  const standalone = { id: 'standalone-inv-new', _isStandaloneInvoice: true, client: visit.clients };
  const wizard = await open(standalone, { mode: 'new' });
  act(() => wizard.now.setInvoiceNote('Thanks'));
  const typed = [{ ...newBlankLine(), description: 'Hedge', rate: 30, amount: 30 }];
  await wizard.change({ job: { ...visit, _visitMatchConfirmed: true, _preservedLines: typed } });
  expect(wizard.now).toMatchObject({ step: 'lineItems', lines: typed, invoiceNote: 'Thanks' });

  const { job } = await aMailableInvoice(backend);
  await wizard.change({ job: { ...job, invoice_id: null, _visitMatchConfirmed: true } });
  expect(wizard.now.loadError).toBe(true);
});

test('several visits paid ahead become one item', async () => {
  const extra_items = [{ description: 'Edges', price: 20 }];
  const wizard = await open(await aVisitToBill(backend, { service_type: 'Mowing', price: 50, extra_items }));
  act(() => wizard.now.setPrepaidVisits(4));
  expect(wizard.now.effectiveItems).toMatchObject([
    { description: 'Mowing +1 x 4 visits (prepaid)', price: '200', price_per_visit: 50, prepaid_visits: 4 },
  ]);
});

test('a follow-up visit goes onto its invoice once', async () => {
  const { client, invoice, now } = await aMailableInvoice(backend);
  const followUp = aJob({ client_id: client.id, bill_to_invoice_id: invoice.id, price: 25 });
  await backend.insert('jobs', [followUp]);
  const wizard = await open(followUp);
  expect(wizard.now).toMatchObject({ step: 'lineItems', appendTarget: { invoiceId: invoice.id } });

  await act(() => wizard.now.runProcessing('email'));
  expect(await now()).toMatchObject({
    total_amount: 85,
    items: [{ price: 60 }, { source_job_id: followUp.id }],
  });
  expect(await phone.read(followUp.id)).toMatchObject({ status: 'completed', payment_status: 'no_invoice' });

  await wizard.reopen();
  expect(wizard.now).toMatchObject({
    appendAlreadyDone: { invoiceNumber: invoice.invoice_number },
    dataReady: false,
  });
});

test.each([{ payment_status: 'paid' }, { archived: true }] as const)(
  'a follow-up visit goes onto no invoice once it is %o on another phone',
  async (fields) => {
    const { client, invoice, now } = await aMailableInvoice(backend);
    const followUp = aJob({ client_id: client.id, bill_to_invoice_id: invoice.id, price: 25, ...fields });
    await backend.insert('jobs', [followUp]);
    const wizard = await open({ id: followUp.id });
    await act(() => wizard.now.runProcessing('email'));
    expect(phone.toasts).toEqual([t('phase3.bookingChanged')]);
    expect(await now()).toMatchObject({ total_amount: 60 });
  },
);

test('a follow-up visit whose lines were removed still needs its invoice', async () => {
  const { client, invoice } = await aMailableInvoice(backend);
  const followUp = aJob({ client_id: client.id, bill_to_invoice_id: invoice.id, price: 25 });
  await backend.insert('jobs', [followUp]);
  const wizard = await open(followUp);
  act(() => wizard.now.setLines(wizard.now.lines.slice(0, 1)));
  await act(() => wizard.now.runProcessing('update_only'));
  expect(wizard.now.step).toBe('done');
  expect(await phone.read(followUp.id)).toMatchObject({ price: 25, payment_status: 'unpaid' });
});

test('closing asks only when an edit would be lost, and closes once', async () => {
  const wizard = await open(await aVisitToBill(backend));
  wizard.setPrice(75);
  answer.mockResolvedValue(false);
  expect(await wizard.now.handleClose()).toBe(false);

  wizard.setPrice(60);
  expect([await wizard.now.handleClose(), await wizard.now.handleClose()]).toEqual([true, false]);
  expect(answer).toHaveBeenCalledOnce();
  expect(wizard.told.onClose).toHaveBeenCalledOnce();
  expect(wizard.told.onInvoiceSent).not.toHaveBeenCalled();
});

test('"Discard" for an earlier showing does not close the next', async () => {
  const wizard = await open(await aVisitToBill(backend), { hasUnsavedExtras: () => true });
  answer.mockImplementation(() => wizard.reopen().then(() => true));
  expect(await wizard.now.handleClose()).toBe(false);
  expect(wizard.told.onClose).not.toHaveBeenCalled();
});

test('the note to the client begins with what was done, and stays as it was saved', async () => {
  const visit = await aVisitToBill(backend, { notes: 'Hedges trimmed. Dogs are out today' });
  const wizard = await open(visit);
  expect(wizard.now.invoiceNote).toBe('Hedges trimmed. Dogs are out today');
  act(() => wizard.now.setInvoiceNote(''));
  await act(() => wizard.now.runProcessing('update_only'));
  await wizard.reopen();
  expect(wizard.now).toMatchObject({ invoiceNote: '', saved: { invoice_note: null } });

  const more = aJob({
    client_id: visit.client_id,
    bill_to_invoice_id: wizard.now.saved!.id,
    notes: 'Trabajo extra para INV-1026\nGate oiled', // booked by somebody whose app is in Spanish
  });
  await backend.insert('jobs', [more]);
  expect((await open(more)).now.invoiceNote).toBe('Gate oiled');
  expect((await open(visit, { isQuote: true })).now.invoiceNote).toBe('');
});

test('the note of a later visit in a series also begins with what its service includes', async () => {
  const description = 'Weeds pulled, beds mulched';
  const service = { user_id: people.owner.id, service_name: 'Weeding', is_unit_billing: true };
  await backend.insert('user_services', [{ ...service, service_breakdown_notes: description }]);
  const notes = `${description}\nDogs are out today`;
  const first = await aVisitToBill(backend, { notes, frequency: 'Weekly' });
  const { rows } = await backend.regions.AU.db.query<Row<'jobs'>>(
    `update jobs set notes = 'Gate oiled' where recurrence_source_id = $1 returning *`,
    [first.id],
  );
  expect((await open(first)).now.invoiceNote).toBe(notes);
  expect((await open(rows[0]!)).now.invoiceNote).toBe(`${description}\n\nGate oiled`);
});

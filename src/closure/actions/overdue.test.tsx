import { cleanup } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { withCardAccount } from '../../../tests/support/cards.ts';
import { openClosure } from '../../../tests/support/dayClosure.ts';
import { aMailableInvoice } from '../../../tests/support/mail.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { setCachedCountry, setCachedOnlinePaymentsOff } from '@/core/identity';
import { HOME_KEYS } from '@/core/offline/caches';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';

const backend = freshBackend();
const phone = freshPhone(backend);
withCardAccount(backend);
afterEach(cleanup);

const MAIL = { path: '/functions/v1/send-invoice-email' };

const ask = vi.fn<DialogHost>();
const texts: string[] = [];
beforeEach(() => {
  setOnline(true);
  setCachedCountry('UK');
  setCachedOnlinePaymentsOff(false);
  __registerDialogHost(ask.mockReset().mockResolvedValue(true));
  texts.length = 0;
  vi.spyOn(links, 'open').mockImplementation(async (url) => void texts.push(decodeURIComponent(url)));
});

/** An overdue invoice, as the screens load it. */
async function anOverdue(client: Partial<Row<'clients'>> = {}, fields: Partial<Row<'invoices'>> = {}) {
  const owed = await aMailableInvoice(backend, fields, { name: 'Ada Fern', ...client });
  return { ...owed, row: { ...owed.invoice, clients: owed.client } };
}

test('an overdue invoice is marked paid or void, and leaves the list', async () => {
  const [paid, void_] = [await anOverdue(), await anOverdue()];
  const day = openClosure({ overdueInvoices: [paid.row, void_.row] });
  await day.tap(({ handleMarkPaid }) => handleMarkPaid(paid.row));
  await day.tap(({ handleVoidInvoice }) => handleVoidInvoice(void_.row));
  expect(day.now).toMatchObject({ overdueInvoices: [], notice: null });
  expect(await paid.now()).toMatchObject({ status: 'paid', job: { payment_status: 'paid' } });
  expect(await void_.now()).toMatchObject({
    status: 'void',
    job: { payment_status: 'unpaid', invoice_id: null },
  });
});

test('one that was paid meanwhile can’t be voided, and comes back with the reason', async () => {
  const owed = await anOverdue();
  await owed.change("status = 'paid'");
  const day = openClosure({ overdueInvoices: [owed.row] });
  await day.tap(({ handleVoidInvoice }) => handleVoidInvoice(owed.row));
  expect(day.now).toMatchObject({
    overdueInvoices: [{ id: owed.row.id }],
    notice: t('invoices.voidBlockedPaidOrProcessing'),
  });
});

test('a finished job is marked paid, by its invoice if it has one', async () => {
  const billed = (await anOverdue()).now;
  const [free, { job }] = [await phone.job({ status: 'completed' }), await billed()];
  const day = openClosure({ uninvoicedJobs: [free, job] });
  for (const done of [free, job]) await day.tap(({ handleMarkJobPaid }) => handleMarkJobPaid(done));
  expect(day.now).toMatchObject({ uninvoicedJobs: [], notice: null });
  expect(day.onRefresh).toHaveBeenCalledTimes(2);
  expect(await phone.read(free.id)).toMatchObject({ payment_status: 'paid' });
  expect(await billed()).toMatchObject({ status: 'paid' });
});

test('an invoiced job that can’t be marked paid isn’t up for invoicing after that', async () => {
  const owed = await anOverdue();
  await owed.change("status = 'refunded'");
  const { job } = await owed.now();
  const day = openClosure({});
  await day.tap(({ handleMarkJobPaid }) => handleMarkJobPaid(job));
  expect(day.now.uninvoicedJobs).toEqual([]);
  expect(day.now.notice).toBeTruthy();
});

test('a job that could not be marked paid is listed once, though a reload and a second tap came between', async () => {
  const job = await phone.job({ status: 'completed' });
  const day = openClosure({ uninvoicedJobs: [job] });
  const MARK = { path: '/rest/v1/rpc/mark_job_paid_no_invoice' };
  backend.faults.next(MARK, 'stall');
  const marking = day.tap(({ handleMarkJobPaid }) =>
    Promise.all([handleMarkJobPaid(job), handleMarkJobPaid(job)]),
  );
  await vi.waitFor(() => expect(backend.faults.requests(MARK)).toHaveLength(1));
  day.now.setUninvoicedJobs([job]);
  backend.faults.reset();
  await marking;
  expect(day.now.uninvoicedJobs).toEqual([job]);
});

describe('a reminder', () => {
  const number = '07700 900123';
  const remind = async (
    client: Partial<Row<'clients'>>,
    fields?: Partial<Row<'invoices'>>,
  ): Promise<{ notice: string | null; mails: number }> => {
    const owed = await anOverdue(client, fields);
    const day = openClosure({ overdueInvoices: [owed.row] });
    await day.tap(({ handleNudge }) => Promise.all([handleNudge(owed.row), handleNudge(owed.row)]));
    return { notice: day.now.notice, mails: owed.mails().length };
  };

  test('goes by the one way that there is, without a question', async () => {
    const mailed = await remind({ email: 'ada@clients.example' });
    expect(mailed).toEqual({ notice: 'Reminder email sent to ada@clients.example', mails: 1 });
    const payer = await remind({ email: null, invoice_email: 'payer@clients.example' });
    expect(payer).toEqual({ notice: 'Reminder email sent to payer@clients.example', mails: 1 });
    expect(await remind({ email: null })).toEqual({ notice: t('jobCard.noPhoneBody'), mails: 0 });
    await remind({ email: null, phone: number });
    expect(texts).toEqual([
      expect.stringMatching(/^sms:07700900123\?body=Hi Ada, reminder: invoice #\d+ is/),
    ]);
    expect(ask).not.toHaveBeenCalled();
  });

  test('by both ways sends no text when the e-mail failed', async () => {
    ask.mockResolvedValue(2);
    backend.faults.next(MAIL, { status: 400, body: { success: false, code: 'email_failed' } });
    const both = { phone: number };
    expect(await remind(both)).toEqual({ notice: t('dayClosure.reminderEmailFailed'), mails: 0 });
    expect(texts).toEqual([]);
    expect(await remind(both)).toEqual({ notice: null, mails: 1 });
    expect(texts).toHaveLength(1);
  });

  test('is not said to have gone while its e-mail waits', async () => {
    backend.faults.next(MAIL, { status: 200, body: { success: true, code: 'waiting' } });
    expect(await remind({})).toEqual({ notice: t('invoices.emailWaits'), mails: 0 });
  });

  test('carries no pay link while online payments are off', async () => {
    const fields = { share_token: null, stripe_pay_url: 'https://pay.example/1' };
    await remind({ email: null, phone: number }, fields);
    setCachedOnlinePaymentsOff(true);
    await remind({ email: null, phone: number }, fields);
    expect(texts.map((text) => text.includes('pay.example'))).toEqual([true, false]);
  });
});

test('the way home opens in a maps app, also without a signal, or the owner is told what is missing', async () => {
  ask.mockResolvedValue(0);
  const day = openClosure({}, { homeAddress: '5 Elm St' });
  await day.tap(({ handleHeadHome }) => handleHeadHome());
  expect(texts).toEqual([expect.stringContaining('5 Elm St')]);
  const unread = { homeAddress: null };
  await storage.set(HOME_KEYS.profile, JSON.stringify({ id: people.owner.id, home_address: '6 Elm St' }));
  await openClosure({}, unread).tap(({ handleHeadHome }) => handleHeadHome());
  expect(texts.at(-1)).toContain('6 Elm St');
  await storage.remove(HOME_KEYS.profile);
  const lost = openClosure({}, unread);
  await lost.tap(({ handleHeadHome }) => handleHeadHome());
  expect(lost.now.notice).toBe(t('dayClosure.noHomeAddress'));
});

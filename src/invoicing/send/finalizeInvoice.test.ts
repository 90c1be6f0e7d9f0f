import { describe, expect, test } from 'vitest';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { mergeServerJobs } from '@/core/offline/caches';
import { syncOfflineActions } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice, setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { aSendRequest, aVisitToBill, documentsOf } from '../../../tests/support/invoiceSending.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { buildInvoiceViewUrl } from '@/app/site/invoiceLinks';
import { chargeCard, ChargeRefusedError } from './chargeCard';
import { finalizeInvoice } from './finalizeInvoice';
import { generateLinks } from './generateLinks';
import { upsertInvoice } from './upsertInvoice';

const backend = freshBackend();
const phone = freshPhone(backend);
withCardAccount(backend);

const JOB_WRITE = { method: 'PATCH', path: '/rest/v1/jobs' };
const CHARGE = { path: '/functions/v1/stripe-charge-client' };
const LINKS = { path: '/functions/v1/generate-invoice-links' };

async function aDraft(fields: Partial<Row<'jobs'>> = {}, { isOnPhone = false } = {}) {
  const visit = await aVisitToBill(backend, fields);
  if (isOnPhone) await mergeServerJobs([await phone.read(visit.id)]);
  const request = aSendRequest(visit);
  const invoice = async () => (await documentsOf(backend, visit.clients.id))[0];
  return { visit, request, invoice, ...(await upsertInvoice(request)) };
}

test.each([
  ['email', 'sent', { status: 'completed', payment_status: 'invoiced' }],
  ['update_only', 'draft', { status: 'pending', payment_status: 'unpaid' }],
] as const)('by %s the invoice is %s, and has its links', async (mode, status, job) => {
  const { visit, request, invoiceId, shareToken, invoice } = await aDraft();
  backend.faults.next({ path: '/functions/v1/sync-stripe-customer' }, 'cut');
  backend.faults.next(LINKS, { status: 401 });
  const links = await generateLinks(invoiceId, shareToken, visit.clients);
  expect(links.viewUrl).toBe(buildInvoiceViewUrl(shareToken));

  await finalizeInvoice(request, invoiceId, mode);
  expect(await invoice()).toMatchObject({ status, stripe_pay_url: expect.stringContaining(shareToken) });
  expect(await phone.read(visit.id)).toMatchObject(job);
});

test('a failed links call leaves the links of the last send', async () => {
  const owed = await anOwedInvoice(backend, {
    stripe_pay_url: 'https://pay',
    stripe_autopay_url: 'https://set',
  });
  backend.faults.next(LINKS, 'cut');
  await expect(generateLinks(owed.invoiceId)).rejects.toThrow(t('invoiceWizard.linkGenerationFailed'));
  await finalizeInvoice(aSendRequest({ id: owed.jobId }), owed.invoiceId, 'sms');
  expect(await owed.now()).toMatchObject({
    stripe_pay_url: 'https://pay',
    stripe_autopay_url: 'https://set',
  });
});

test.each(['pending', 'skipped'] as const)(
  'a %s visit of an earlier day ends at 17:00 of it',
  async (status) => {
    const { visit, request, invoiceId } = await aDraft({ status, scheduled_date: '2024-03-05' });
    await finalizeInvoice(request, invoiceId, 'share');
    const { completed_at } = await phone.read(visit.id);
    expect(new Date(completed_at!)).toEqual(new Date('2024-03-05T17:00:00'));
  },
);

test('a visit that is invoiced before its day is to be done, also when its invoice is sent again', async () => {
  const day = getBusinessDateOffset(getBusinessToday(), 1);
  // The visit was skipped before its invoice was made.
  const { visit, request, invoiceId } = await aDraft({ scheduled_date: day, status: 'skipped' });
  const open = { status: 'pending', payment_status: 'invoiced', completed_at: null };
  await finalizeInvoice(request, invoiceId, 'email');
  expect(await phone.read(visit.id)).toMatchObject(open);
  await phone.elsewhere(visit.id, { scheduled_date: getBusinessToday() });
  await finalizeInvoice(request, invoiceId, 'email');
  expect(await phone.read(visit.id)).toMatchObject(open);
});

test('a visit whose timer was stopped was done by then, and not only when it was invoiced', async () => {
  const times = { started_at: '2024-03-05T08:00:00+00:00', completed_at: '2024-03-05T08:45:00+00:00' };
  const { visit, request, invoiceId } = await aDraft({ scheduled_date: '2024-03-05', ...times });
  await finalizeInvoice(request, invoiceId, 'share');
  expect(await phone.read(visit.id)).toMatchObject({ status: 'completed', ...times });
});

test.each([
  ['cut', true],
  ['cut', false],
  ['lost-answer', true],
  ['lost-answer', false],
] as const)("the visit's writes (%s, visit on the phone: %s) follow later", async (fault, isOnPhone) => {
  const { visit, request, invoiceId } = await aDraft({}, { isOnPhone });
  const outage = backend.faults.next(JOB_WRITE, fault, { times: Infinity });
  await finalizeInvoice(request, invoiceId, 'email');
  outage.release();
  await syncOfflineActions();
  expect(await phone.read(visit.id)).toMatchObject({ status: 'completed', payment_status: 'invoiced' });
  expect(phone.toasts).toEqual([]);
});

test.each([
  ['before', true],
  ['after', true],
  ['after', false],
])(
  'a visit that was paid %s its invoice was sent stays paid, also when its writes have to wait (online: %s)',
  async (when, isOnline) => {
    const { visit, request, invoiceId } = await aDraft({}, { isOnPhone: true });
    const pay = () =>
      backend.regions.AU.db.query("update jobs set payment_status = 'paid' where id = $1", [visit.id]);
    if (when === 'before') await pay();
    const outage = backend.faults.next(JOB_WRITE, 'cut', { times: Infinity });
    setOnline(isOnline);
    await finalizeInvoice(request, invoiceId, 'email');
    if (when === 'after') await pay();
    outage.release();
    setOnline(true);
    await syncOfflineActions();
    expect(await phone.read(visit.id)).toMatchObject({ status: 'completed', payment_status: 'paid' });
    expect(phone.toasts).toEqual([]);
  },
);

test.each([
  ['paid', 'email', 'invoices.alreadyPaid'],
  ['void', 'email', 'invoiceWizard.invoiceLockedCannotChange'],
  ['failed', 'charge', 'invoiceWizard.paymentDeclined'],
] as const)('an invoice that is %s by now stays so', async (status, mode, words) => {
  const { jobId, invoiceId, now } = await anOwedInvoice(backend, { status });
  const charge = mode === 'charge' ? ({ paymentStatus: 'processing' } as const) : null;
  await expect(finalizeInvoice(aSendRequest({ id: jobId }), invoiceId, mode, charge)).rejects.toThrow(
    t(words),
  );
  expect(await now()).toMatchObject({ status, processing_at: null });
});

describe('a charge', () => {
  test.each([
    ['paid', 'succeeded', false],
    ['paid', 'succeeded', true],
    ['processing', 'processing', false],
    ['processing', 'processing', true],
  ] as const)(
    'leaves the invoice %s when it is %s (answer lost: %s)',
    async (status, paymentStatus, isLost) => {
      const { jobId, invoiceId, now, payments } = await anOwedInvoice(backend, { status: 'draft' });
      if (status === 'processing') backend.regions.AU.cards.next('settles_later');
      if (isLost) backend.faults.next(CHARGE, 'lost-answer');
      const charge = await chargeCard(jobId, invoiceId);
      expect(charge).toEqual({ paymentStatus });

      await finalizeInvoice(aSendRequest({ id: jobId }), invoiceId, 'charge', charge);
      expect(await now()).toMatchObject({ status, job: { payment_status: status } });
      expect(await chargeCard(jobId, invoiceId)).toMatchObject({ paymentStatus });
      expect(payments()).toHaveLength(1);
    },
  );

  test('is tried again after a refused sign-in', async () => {
    const { jobId, invoiceId } = await anOwedInvoice(backend, {}, null);
    backend.faults.next(CHARGE, { status: 401, body: { success: false, code: 'not_authenticated' } });
    expect(await chargeCard(jobId, invoiceId)).toEqual({
      paymentStatus: 'failed',
      errorCode: 'setup_required',
    });
  });

  test('counts as refused only when the server says so', async () => {
    const { jobId, invoiceId } = await anOwedInvoice(backend);
    await setBusiness(backend, { card_payments_disabled: true });
    const refusal = await chargeCard(jobId, invoiceId).catch((failure: unknown) => failure);
    expect(refusal).toBeInstanceOf(ChargeRefusedError);
    expect(refusal).toMatchObject({ message: t('invoices.chargeErrCardsOff') });

    backend.faults.next(CHARGE, 'cut', { times: 2 });
    await expect(chargeCard(jobId, invoiceId)).rejects.not.toBeInstanceOf(ChargeRefusedError);
    backend.faults.next({ path: '/rest/v1/invoices' }, { status: 400 });
    expect(await chargeCard(jobId, invoiceId)).toEqual({ paymentStatus: 'unconfirmed' });
  });
});

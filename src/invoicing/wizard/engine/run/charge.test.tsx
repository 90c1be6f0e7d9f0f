/*
 * Runs the wizard's charge path against a test backend with a card account, from the choice of
 * "charge" to the rows, payments and callbacks that it leaves. The first three tests go through
 * `handleDeliverySelect` and the holds that it returns. The later ones, except the one about an
 * unconfirmed charge, start the run directly with `runProcessing`. Card outcomes and network
 * faults are queued for the next matching request, so each must be set up just before the step
 * that should meet it.
 */
import { act, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { freshBackend } from '../../../../../tests/support/backend';
import { anOwedInvoice, withCardAccount } from '../../../../../tests/support/cards';
import { invoiceWizard } from '../../../../../tests/support/invoiceWizard';
import { freshPhone } from '../../../../../tests/support/freshPhone';

const backend = freshBackend();
freshPhone(backend);
withCardAccount(backend);
const { open, answer } = invoiceWizard();

const CHARGE = { path: '/functions/v1/stripe-charge-client' };
const query = (sql: string, ...values: unknown[]) => backend.regions.AU.db.query(sql, values);

async function openOwed({ email, phone }: { email?: string; phone?: string } = {}) {
  const owed = await anOwedInvoice(backend);
  await query('update clients set email = $2, phone = $3 where id = $1', owed.clientId, email, phone);
  const wizard = await open({ id: owed.jobId }, { mode: 'charge' });
  // `charge` starts the run itself and does not pass through `handleDeliverySelect`, so these
  // tests need no answers for its dialogs.
  return { owed, wizard, charge: () => act(() => wizard.now.runProcessing('charge')) };
}

test('a charge up to the limit needs two confirmations, and leaves nothing behind for the next invoice', async () => {
  const { owed, wizard } = await openOwed();
  wizard.setPrice(200);
  expect(wizard.now.canCharge).toBe(true);
  // One refusal is enough here: it answers the confirm dialog, and `confirmCharge` is not reached.
  answer.mockResolvedValueOnce(false);
  expect(await wizard.now.handleDeliverySelect('charge')).toEqual({ chargeCancelled: true });
  expect(answer).toHaveBeenCalledWith(expect.objectContaining({ message: 'Charge $200.00 to Ada Fern?' }));
  // The first answer accepts the dialog and the second refuses `confirmCharge`, which gives
  // `biometricFailed` instead of `chargeCancelled`.
  answer.mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  expect(await wizard.now.handleDeliverySelect('charge')).toEqual({ biometricFailed: true });
  expect(wizard.now.deliveryMethod).toBeNull();

  // No answer is queued now, so the mock's default has to let both confirmations through.
  await act(() => wizard.now.handleDeliverySelect('charge'));
  await waitFor(() => expect(wizard.now).toMatchObject({ step: 'done', doneMessage: 'Payment Charged!' }));
  // Payments are kept in cents: a price of 200 becomes 20,000.
  expect(owed.payments()).toMatchObject([{ amount: 20_000 }]);
  expect(wizard.told.onChargeSuccess).toHaveBeenCalledWith(
    expect.objectContaining({ payment_status: 'paid' }),
  );

  await wizard.reopen();
  // Reopening has to clear the charge result and the rows, or the next invoice would show the
  // outcome of this one.
  expect(wizard.now).toMatchObject({ chargeResultState: null, subSteps: [], canCharge: false });
});

test('a charge above the limit waits for "charge anyway"', async () => {
  const { owed, wizard } = await openOwed();
  wizard.setPrice(250);
  // 250 is above the usual limit of 200, so the hold carries both numbers and nothing is charged
  // yet.
  expect(await wizard.now.handleDeliverySelect('charge')).toEqual({
    whaleCheck: true,
    limit: 200,
    total: 250,
  });
  expect(wizard.now.deliveryMethod).toBeNull();
  await act(() => wizard.now.confirmWhaleCharge());
  await waitFor(() => expect(wizard.now.step).toBe('done'));
  expect(owed.payments()).toMatchObject([{ amount: 25_000 }]);
});

test('a charge above what the client agreed to is not offered', async () => {
  const { owed, wizard } = await openOwed();
  // The limit is stored in cents: 20000 is $200.00, so the price of 200.01 set below is one cent
  // too much.
  await query('update payment_authorities set max_amount_cents = 20000 where client_id = $1', owed.clientId);
  // The wizard was opened before the limit changed, so it has to load the payment method again.
  await wizard.reopen();
  wizard.setPrice(200.01);
  expect(await wizard.now.handleDeliverySelect('charge')).toEqual({ chargeCancelled: true });
  // The list must match in length too. One call means that only the notice about the limit was
  // shown, and the charge was never put to the user.
  expect(answer.mock.calls).toMatchObject([[{ message: expect.stringContaining('limit of $200.00') }]]);
});

test.each([
  ['e-mailed', { email: 'ada@clients.example', phone: '0412 555 100' }, 'email', 'Invoice Sent!'],
  [
    'texted',
    { phone: '0412 555 100' },
    'sms',
    "Invoice ready in your messages. Tap Send there. Didn't go? Copy the link below.",
  ],
])('a declined invoice can be %s instead', async (_case, contacts, sent_via, doneMessage) => {
  const open = vi.spyOn(links, 'open').mockResolvedValue();
  const { owed, wizard, charge } = await openOwed(contacts);
  backend.regions.AU.cards.next('lacks_funds');
  await charge();
  // Row 1 is the charge, because the save takes row 0.
  expect(wizard.now.subSteps[1]!.error).toBe(
    'Your card has insufficient funds. Tap "Send Invoice Instead" below.',
  );

  await act(() => wizard.now.sendInsteadAfterFailure());
  expect(wizard.now).toMatchObject({ step: 'done', doneMessage });
  // Only the text message goes through `links.open`. The e-mail is sent by the backend.
  expect(open).toHaveBeenCalledTimes(sent_via === 'sms' ? 1 : 0);
  expect(await owed.now()).toMatchObject({
    status: 'sent',
    sent_via,
    job: { payment_status: 'invoiced' },
  });
  // `onInvoiceSent` may close the wizard. After a text, the wizard stays open and says what is left to do.
  expect(wizard.told.onInvoiceSent).toHaveBeenCalledTimes(sent_via === 'email' ? 1 : 0);
  expect(wizard.told.onChargeSuccess).not.toHaveBeenCalled();
});

test('a declined invoice that is only saved leaves its visit to invoice', async () => {
  const { owed, wizard, charge } = await openOwed();
  backend.regions.AU.cards.next('lacks_funds');
  await charge();
  // The decline marks the visit as failed. Saving the invoice without sending it must then bring
  // the visit back to unpaid, so that it can still be invoiced.
  expect(await owed.now()).toMatchObject({ job: { payment_status: 'failed' } });
  await wizard.reopen({ mode: 'send' });
  await act(() => wizard.now.runProcessing('update_only'));
  expect(await owed.now()).toMatchObject({ status: 'draft', job: { payment_status: 'unpaid' } });
});

test('a retried finalise of "send instead" does not report the declined charge as made', async () => {
  const { wizard, charge } = await openOwed({ email: 'ada@clients.example' });
  backend.regions.AU.cards.next('wants_approval');
  await charge();
  // Cuts the write of the finalise step, so `sendInsteadAfterFailure` stops there and
  // `retrySubStep` has something to retry.
  backend.faults.next({ method: 'PATCH', body: 'pdf_storage_path' }, 'cut');
  await act(() => wizard.now.sendInsteadAfterFailure());
  await act(() => wizard.now.retrySubStep());
  // `sendInstead` has replaced the delivery with "email" and dropped the charge, so the retry ends
  // with the text for an e-mail that did not go, not with the one for a paid charge.
  expect(wizard.now).toMatchObject({ step: 'done', doneMessage: t('invoiceWizard.emailFailedAfterSave') });
  expect(wizard.told.onChargeSuccess).not.toHaveBeenCalled();
});

test('a charge whose answer is lost counts as made', async () => {
  const { owed, wizard, charge } = await openOwed();
  backend.faults.next(CHARGE, 'lost-answer');
  await charge();
  expect(wizard.now.doneMessage).toBe('Payment Charged!');
  // Exactly one payment shows that the lost answer was settled without charging the card a second
  // time.
  expect(owed.payments()).toHaveLength(1);
});

test('a charge that got no answer does not put its invoice back to draft', async () => {
  const { wizard, charge } = await openOwed();
  // A cut request is not a `ChargeRefusedError`, so `afterFailure` reports a network failure and
  // does not release the invoice.
  backend.faults.next(CHARGE, 'cut');
  await charge();
  expect(wizard.now.subSteps[1]!.error).toBe('Payment failed (Network). Tap "Send Invoice Instead" below.');
  // The one write is the save.
  expect(backend.faults.requests({ method: 'PATCH', path: '/rest/v1/invoices' })).toHaveLength(1);
});

test('a charge that cannot be checked is unconfirmed, and its invoice stays locked', async () => {
  const { owed, wizard } = await openOwed();
  backend.regions.AU.cards.events.hold();
  backend.regions.AU.cards.next('settles_later');
  backend.faults.next(CHARGE, 'late-answer');
  await act(() => wizard.now.handleDeliverySelect('charge'));
  // Wait until the payment's id is on the invoice. Only then has the charge got far enough for its
  // outcome to be in doubt.
  await waitFor(async () => expect((await owed.now()).stripe_payment_intent_id).toBeTruthy());
  // The reset drops the charge's late answer.
  backend.faults.reset();
  // From here on every read of the invoice fails, so the wizard cannot find out how the charge
  // ended.
  backend.faults.next({ method: 'GET', path: '/rest/v1/invoices' }, { status: 400 }, { times: Infinity });

  await waitFor(() => expect(wizard.now.hasFailedSubSteps).toBe(true));
  expect(wizard.now.subSteps[1]!.error).toContain(t('client.revertCheckFailedTitle'));
  // An unconfirmed charge may still go through, so the invoice must not return to a state in which
  // it could be charged again.
  expect(await owed.now()).toMatchObject({ status: 'processing' });
});

test('a visit that was paid meanwhile is not charged', async () => {
  const { owed, wizard, charge } = await openOwed();
  // The wizard is already open and still holds the old status. `attemptCharge` has to read it
  // afresh.
  await query(`update jobs set payment_status = 'paid' where id = $1`, owed.jobId);
  await charge();
  expect(wizard.now).toMatchObject({ step: 'done', doneMessage: 'Already Paid!' });
  expect(backend.faults.requests(CHARGE)).toEqual([]);
});

test('an invoice without a visit is charged through a hidden job', async () => {
  const { clientId } = await anOwedInvoice(backend);
  const client = { id: clientId, name: 'Ada Fern' };
  // There is no visit behind this record, so the charge step first inserts a job that carries the
  // invoice, with the total of 90 as its price.
  const wizard = await open({ id: 'standalone-inv-new', _isStandaloneInvoice: true, client, price: 90 });
  await act(() => wizard.now.runProcessing('charge'));
  // Look the job up by its invoice, since the wizard's own record keeps the standalone id.
  const { rows } = await query(
    'select to_jsonb(j) as job from jobs j where invoice_id = $1',
    wizard.now.invoiceIdState,
  );
  expect(rows).toMatchObject([
    { job: { archived: true, service_type: 'Invoice', price: 90, payment_status: 'paid' } },
  ]);
});

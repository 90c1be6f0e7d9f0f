/*
 * Runs the invoicing view against a test backend and checks that choices are saved, that failed
 * ones are undone, and where the reminder notice leads.
 */
import { cleanup, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend';
import { showAsHome } from '../../../../tests/support/homeRoute';
import { ownerSettings } from '../../../../tests/support/ownerSettings';
import '../../../../tests/support/screens';
import { button, findAndPress, press } from '../../../../tests/support/taps';
import { setCachedRole } from '@/core/identity';
import { t } from '@/i18n/messages';
import { InvoicingView } from './InvoicingView';

const backend = freshBackend();
const phone = ownerSettings(backend);
/**
 * Picks out the saves of the profile, both to make one fail and to count them.
 */
const PATCH = { method: 'PATCH', path: '/rest/v1/profiles' };
const leadsOn = vi.fn();

beforeEach(async () => {
  setCachedRole('admin');
  // 21 days is none of the offered choices, so no button is pressed at first.
  await phone.business({ default_invoice_delivery: 'both', default_quote_valid_days: 21 });
});
afterEach(cleanup);
const open = () => showAsHome(() => <InvoicingView onShow={leadsOn} />);

// The first save is cut off, so the row must still read "Email + SMS" when it is pressed again.
// The second one succeeds and changes the label. The two counted requests are the failed save and
// the good one.
test('another way to send invoices is chosen from a list, and kept once it is saved', async () => {
  open();
  phone.ask.mockResolvedValue(2);
  backend.faults.next(PATCH, 'cut');
  await findAndPress('Send invoices by. Email + SMS');
  await expect.poll(() => phone.toasts).toEqual([t('common.dbErrNoConnection')]);
  await findAndPress('Send invoices by. Email + SMS');
  await findAndPress('Send invoices by. Email');
  expect(phone.toasts.at(-1)).toBe('Saved');
  expect(backend.faults.requests(PATCH)).toHaveLength(2);
});

const chosen = () =>
  ['No expiry', '7 days', '14 days', '30 days'].filter(
    (name) => button(name).getAttribute('aria-pressed') === 'true',
  );

// A choice shows as pressed before its save has ended. When the save of "No expiry" fails, the
// last saved choice, "14 days", returns.
test('a failed choice of how long quotes hold is taken back', async () => {
  open();
  expect(chosen()).toEqual([]);
  press('14 days');
  await screen.findByText('Saved');
  expect(chosen()).toEqual(['14 days']);
  backend.faults.next(PATCH, 'cut');
  press('No expiry');
  expect(chosen()).toEqual(['No expiry']);
  await screen.findByText(t('common.dbErrNoConnection'));
  expect(chosen()).toEqual(['14 days']);
});

test.each([
  ['US', 'paid'],
  ['AU', 'banktax'],
])('reminders that can’t go out lead a business in %s to the view "%s"', async (country, view) => {
  // With neither Stripe nor a bank account the business has no way to be paid, which brings up the
  // notice.
  await phone.business({ country, stripe_onboarded: false, bank_account: '' });
  open();
  press(t('howToPay.addHowClientsPay'));
  expect(leadsOn).toHaveBeenCalledExactlyOnceWith(view);
  // The mock is shared by the cases, and a call left over from the first would break the "exactly
  // once" of the next.
  leadsOn.mockClear();
});

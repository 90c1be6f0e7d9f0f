/*
 * Checks how the payment details hook decides whether a send may go on: it saves the edits first,
 * and only then asks the owner about an invoice that can't be paid. The tests edit through the
 * change handlers and call `prepareSend`, whose boolean is the decision.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { people } from '../../../../tests/support/people.ts';
import { fetchBusiness } from '@/core/business';
import type { DeliveryMode } from '../../types';
import { usePaymentDetails } from './usePaymentDetails';

const backend = freshBackend();
const phone = freshPhone(backend);

/**
 * Reads the row from the backend, as the hook's own `rail` shows what was typed even when the save
 * failed.
 */
const stored = () => fetchBusiness(people.owner.id);

/** For a US business that has no way to be paid, and an owner who declines to send without one. */
async function open() {
  const profile = {
    ...(await stored()),
    country: 'US',
    payment_instructions: null,
    show_bank_on_invoices: false,
  };
  // As the answer is no, `prepareSend` returns true only where the question wasn't needed.
  const ask = vi.fn(async () => false);
  __registerDialogHost(ask);
  const { result } = renderHook(() => usePaymentDetails(profile, true));
  const prepare = (delivery: DeliveryMode) => act(() => result.current.prepareSend(delivery));
  return { result, prepare, ask };
}

test('only an invoice that goes to the client asks about its missing payment details', async () => {
  const { prepare, ask } = await open();
  expect(await prepare('update_only')).toBe(true);
  expect(await prepare('share')).toBe(false);
  // Counted over both calls: `update_only` went on without a question, and `share` brought it up.
  expect(ask).toHaveBeenCalledOnce();
});

test('bank details that could not be saved hold the invoice back, and go with the next try', async () => {
  const { result, prepare } = await open();
  // Two edits in a row, as while typing. `bankBefore` keeps the details from before the first one,
  // not the half-typed ones.
  act(() => result.current.onChangeBank({ bankName: '', branch: '021000021', account: '' }));
  act(() => result.current.onChangeBank({ bankName: '', branch: '021000021', account: '555' }));
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/profiles' }, { status: 500 });
  // The failed save ends `prepareSend` before it looks at whether the invoice can be paid.
  expect(await prepare('email')).toBe(false);
  expect(phone.toasts).toEqual([t('invoiceWizard.bankSaveFailed')]);

  expect(await prepare('email')).toBe(true);
  expect(await stored()).toMatchObject({
    bank_bsb: '021000021',
    bank_account: '555',
    show_bank_on_invoices: true,
  });
  // The edits are noted in a ref, so this reads the state after the save without waiting for a
  // render.
  expect(result.current.isBankEdited()).toBe(false);
});

test('payment instructions are checked before they are saved', async () => {
  const { result, prepare } = await open();
  act(() => result.current.onChangeHowToPay({ venmo: { on: true, handle: '@x' } }));
  expect(await prepare('sms')).toBe(false);
  expect(phone.toasts).toEqual([t('howToPay.errVenmoInvalid')]);

  act(() => result.current.onChangeHowToPay({ venmo: { on: true, handle: '@olive-mows' } }));
  expect(await prepare('sms')).toBe(true);
  // The leading `@` is dropped on the way to the row, and `v: 1`, which the typed object lacks, is
  // added.
  expect((await stored()).payment_instructions).toEqual({ v: 1, venmo: { on: true, handle: 'olive-mows' } });
});

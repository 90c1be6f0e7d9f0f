/*
 * Runs the whole wizard hook against a test backend to check the saves it makes before it sends a
 * document or leaves for a client. Each test waits for `dataReady`, lets one PATCH fail, checks
 * that nothing went further, and repeats the same action to see it succeed. The stored rows are
 * read back at the end, so the tests cover what was saved as well as what the hook reports.
 */
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { setBusiness } from '../../../../tests/support/cards.ts';
import { documentsOf } from '../../../../tests/support/invoiceSending.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { people } from '../../../../tests/support/people.ts';
import { addBillingColumns, addRental, propertiesOf } from '../../../../tests/support/properties.ts';
import { aClient, aJob } from '../../../../tests/support/records.ts';
import { fetchBusiness } from '@/core/business';
import { useInvoiceWizard } from './useInvoiceWizard';

// With the switch on and a `property_id` on the job, `send` goes through
// `sendAfterRememberingProperty`. With it off, the channel would be saved for the client, where a
// failure doesn't stop the invoice.
vi.mock('@/clients/properties/billingSwitch', () => ({ PROPERTY_BILLING_ENABLED: true }));

const backend = freshBackend();
const phone = freshPhone(backend);
afterEach(cleanup);

test('where properties are billed apart, one remembers its channel before anything is sent', async () => {
  await addBillingColumns(backend);
  const { id: property_id, client_id } = await addRental(backend);
  const visit = aJob({ client_id, property_id, status: 'completed' });
  await backend.insert('jobs', [visit]);
  await setBusiness(backend, { invoice_setup_complete: true });
  // The user confirms sending without any way to be paid.
  __registerDialogHost(async () => true);
  const props = { visible: true, job: visit, onClose: vi.fn() };
  const { result } = renderHook(() => useInvoiceWizard(props));
  await waitFor(() => expect(result.current.state.dataReady).toBe(true));
  const send = () => act(() => result.current.sendFromReview('share', { remember: true }));

  // The first send meets this failure while it saves the channel, so no run starts: there is a
  // toast and no document. The second send meets no fault and goes through.
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/client_properties' }, { status: 400 });
  await send();
  expect(phone.toasts).toEqual([t('phase5b.rememberFailed')]);
  expect(await documentsOf(backend, client_id)).toEqual([]);

  await send();
  await waitFor(() => expect(result.current.state.step).toBe('done'));
  expect(await documentsOf(backend, client_id)).toHaveLength(1);
  expect(await propertiesOf(backend, client_id)).toMatchObject([{ invoice_delivery: 'share' }]);
});

test('the ways to pay that were entered are kept when the owner leaves to add a missing contact', async () => {
  const client = aClient({ phone: null, email: null });
  const visit = aJob({ client_id: client.id, status: 'completed' });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [visit]);
  await setBusiness(backend, { country: 'US', invoice_setup_complete: true, payment_instructions: null });
  // Would decline any question. The check near the end shows that none was asked, because edits
  // that have been saved must not count as unsaved when the wizard closes.
  const ask = vi.fn(async () => false);
  __registerDialogHost(ask);
  const [onClose, onNavigateToClient] = [vi.fn(), vi.fn()];
  const props = { visible: true, job: visit, onClose, onNavigateToClient };
  const { result } = renderHook(() => useInvoiceWizard(props));
  await waitFor(() => expect(result.current.state.dataReady).toBe(true));
  const add = () => act(async () => result.current.openClient!(client.id));

  act(() => result.current.payment.onChangeHowToPay({ cash: { on: true } }));
  act(() => result.current.payment.onChangeBank({ bankName: '', branch: '021000021', account: '555' }));
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/profiles' }, { status: 500 });
  // `leaveForClient` stops when `payment.save()` returns false, so the wizard stays open and still
  // holds both edits for the next try.
  await add();
  expect(phone.toasts).toEqual([t('invoiceWizard.bankSaveFailed')]);
  expect(onClose).not.toHaveBeenCalled();

  await add();
  expect(onNavigateToClient).toHaveBeenCalledWith(client.id);
  expect(ask).not.toHaveBeenCalled();
  expect(await fetchBusiness(people.owner.id)).toMatchObject({
    payment_instructions: { v: 1, cash: { on: true } },
    bank_account: '555',
  });
});

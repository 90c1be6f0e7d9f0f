import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { setBusiness } from '../../../../tests/support/cards.ts';
import { documentsOf } from '../../../../tests/support/invoiceSending.ts';
import { offlinePhone } from '../../../../tests/support/offlinePhone.ts';
import { addBillingColumns, addRental, propertiesOf } from '../../../../tests/support/properties.ts';
import { aJob } from '../../../../tests/support/records.ts';
import { useInvoiceWizard } from './useInvoiceWizard';

vi.mock('@/clients/properties/billingSwitch', () => ({ PROPERTY_BILLING_ENABLED: true }));

const backend = freshBackend();
const phone = offlinePhone(backend);
afterEach(cleanup);

test('where properties are billed apart, one remembers its channel before anything is sent', async () => {
  await addBillingColumns(backend);
  const { id: property_id, client_id } = await addRental(backend);
  const visit = aJob({ client_id, property_id, status: 'completed' });
  await backend.insert('jobs', [visit]);
  await setBusiness(backend, { invoice_setup_complete: true });
  // The business has no way to be paid yet, and sends all the same.
  __registerDialogHost(async () => true);
  const props = { visible: true, job: visit, onClose: vi.fn() };
  const { result } = renderHook(() => useInvoiceWizard(props));
  await waitFor(() => expect(result.current.state.dataReady).toBe(true));
  const send = () => act(() => result.current.sendFromReview('share', { remember: true }));

  backend.faults.next({ method: 'PATCH', path: '/rest/v1/client_properties' }, { status: 400 });
  await send();
  expect(phone.toasts).toEqual([t('phase5b.rememberFailed')]);
  expect(await documentsOf(backend, client_id)).toEqual([]);

  await send();
  await waitFor(() => expect(result.current.state.step).toBe('done'));
  expect(await documentsOf(backend, client_id)).toHaveLength(1);
  expect(await propertiesOf(backend, client_id)).toMatchObject([{ invoice_delivery: 'share' }]);
});

/*
 * Checks which places a job can be given, and that the billing functions stay idle while the
 * switch is off. The switch isn't mocked here, so its real value applies.
 */
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { addRental } from '../../../tests/support/properties.ts';
import { buildLocationOptions, fetchClientProperties } from './properties';
import {
  loadInvoicePropertyBillingStrict,
  loadPropertyBillingStrict,
  sendAfterRememberingProperty,
} from './propertyBilling';

const backend = freshBackend();
freshPhone(backend);

test("a job's choices: the main address, the properties in use, and its own archived one", async () => {
  const { client_id } = await addRental(backend);
  // The blank label makes the option fall back to the street of its address, here '5 Oak Rd'.
  const kept = await addRental(backend, { client_id, label: ' ', archived: true });
  await addRental(backend, { client_id, label: 'Sold', archived: true });
  // With neither a label nor an address, the option is called 'Property'.
  await addRental(backend, { client_id, label: null, address_text: '' });
  const labels = async (keepId?: string) =>
    buildLocationOptions(null, await fetchClientProperties(client_id, keepId)).map(({ label }) => label);

  expect(await labels()).toEqual(['Main', 'Rental', 'Property']);
  expect(await labels(kept.id)).toEqual(['Main', 'Rental', '5 Oak Rd (archived)', 'Property']);
  // The refused read becomes an empty list, so the main address can still be chosen.
  backend.faults.next({ path: /client_properties/ }, { status: 400, body: { code: '42501', message: 'No' } });
  expect(await labels()).toEqual(['Main']);
});

test('while properties have no billing, nothing is asked, kept or sent', async () => {
  const send = vi.fn();
  expect(await loadPropertyBillingStrict('a')).toBeNull();
  expect(await loadInvoicePropertyBillingStrict('b', 'c', 'd')).toBeNull();
  expect(await sendAfterRememberingProperty('a', 'e', 'sms', send)).toEqual({
    ok: false,
    reason: 'unavailable',
  });
  expect(send).not.toHaveBeenCalled();
  // A null answer alone wouldn't prove that neither table was asked.
  expect(backend.faults.requests({ path: /client_properties|jobs/ })).toEqual([]);
});

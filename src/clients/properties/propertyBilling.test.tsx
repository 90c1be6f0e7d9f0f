/*
 * Exercises property billing with the switch on, from the load and save functions up to the
 * editor. The first test needs a backend without the billing columns, so it stands outside the
 * block whose `beforeAll` adds them. Refused requests show that a failed read is kept apart from a
 * property without billing of its own.
 */
import { screen } from '@testing-library/react';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { addBillingColumns, addRental, propertiesOf } from '../../../tests/support/properties.ts';
import { fill, openEditor } from '../../../tests/support/propertyEditor.tsx';
import { aJob, anInvoice } from '../../../tests/support/records.ts';
import { findAndPress } from '../../../tests/support/taps.ts';
import {
  loadInvoicePropertyBillingStrict,
  loadPropertyBilling,
  loadPropertyBillingStrict,
  PropertyBillingUnavailable,
  savePropertyBilling,
  sendAfterRememberingProperty,
} from './propertyBilling';

// Vitest moves this call above the imports, so the modules under test see the switch as on.
// Otherwise the loaders would return early.
vi.mock('./billingSwitch', () => ({ PROPERTY_BILLING_ENABLED: true }));

const backend = freshBackend();
const phone = freshPhone(backend);
/**
 * Fails one matching request with an error that isn't about a missing column. Each failure a test
 * needs takes its own call.
 */
const refuseNext = (path: RegExp) =>
  backend.faults.next({ path }, { status: 400, body: { code: '57014', message: 'canceled' } });

test('on a backend without the columns, properties are billed as their clients', async () => {
  const { id } = await addRental(backend);
  // The same missing columns read as null but are reported as 'unavailable' by a save.
  expect(await loadPropertyBillingStrict(id)).toBeNull();
  expect(await savePropertyBilling(id, { pass_fees: true })).toEqual({ ok: false, reason: 'unavailable' });
});

describe('with the columns', () => {
  beforeAll(() => addBillingColumns(backend));

  test('billing is what was saved, and a failed read is not taken for none', async () => {
    const { id } = await addRental(backend);
    // The row exists, but nothing in it differs from the client's billing, so it counts as none.
    expect(await loadPropertyBillingStrict(id)).toBeNull();
    // The blank name is stored as null, so switched-off autopay alone makes this property count as
    // billed apart.
    await savePropertyBilling(id, { billing_name: ' ', autopay_enabled: false });
    expect(await loadPropertyBillingStrict(id)).toMatchObject({ billing_name: null, autopay_enabled: false });
    refuseNext(/client_properties/);
    await expect(loadPropertyBillingStrict(id)).rejects.toThrow(PropertyBillingUnavailable);
    refuseNext(/client_properties/);
    // The lenient loader turns the same failure into null.
    expect(await loadPropertyBilling(id)).toBeNull();
  });

  test("an invoice has a property's billing only while all its jobs are there", async () => {
    const { id, client_id, user_id } = await addRental(backend);
    await savePropertyBilling(id, { billing_name: 'Strata 12' });
    const invoice = anInvoice({ client_id });
    await backend.insert('invoices', [invoice]);
    const billing = () => loadInvoicePropertyBillingStrict(invoice.id, user_id);

    await backend.insert('jobs', [aJob({ client_id, property_id: id, invoice_id: invoice.id })]);
    expect(await billing()).toMatchObject({ billing_name: 'Strata 12' });
    // This job is linked through the other invoice column and isn't given the property. The
    // invoice's jobs no longer share one, so the client's billing applies.
    await backend.insert('jobs', [aJob({ client_id, bill_to_invoice_id: invoice.id })]);
    expect(await billing()).toBeNull();
    refuseNext(/jobs/);
    // Null here would wrongly say that the client's billing applies.
    await expect(billing()).rejects.toThrow(PropertyBillingUnavailable);
  });

  test('an invoice is sent only when its delivery was kept', async () => {
    const { id, client_id } = await addRental(backend);
    const send = vi.fn(async () => 'sent');
    expect(await sendAfterRememberingProperty(id, client_id, 'sms', send)).toEqual({
      ok: true,
      result: 'sent',
    });
    // The crew's save is refused, so `send` isn't called a second time and the stored delivery
    // stays 'sms'.
    await phone.signIn('crew');
    expect(await sendAfterRememberingProperty(id, client_id, 'both', send)).toEqual({
      ok: false,
      reason: 'failed',
    });
    expect(send).toHaveBeenCalledOnce();
    expect(await propertiesOf(backend, client_id)).toMatchObject([{ invoice_delivery: 'sms' }]);
  });

  test('the editor waits for the billing, checks it, and writes only what was touched', async () => {
    const property = await addRental(backend);
    // Fails the editor's first billing read. Until the retry succeeds, Save must stay disabled, or
    // the billing would be left out.
    refuseNext(/client_properties/);
    const { save } = openEditor({ clientId: property.client_id, property, clientContact: { phone: '0411' } });
    await screen.findByText(/Couldn't load this property's billing details/);
    expect(screen.getByRole('button', { name: 'Save' })).toHaveProperty('disabled', true);
    await findAndPress(/Retry$/);

    await fill('Invoice email', 'agent@b');
    await findAndPress('Save');
    await screen.findByText("That email doesn't look right.");
    await fill('Invoice email', ' agent@b.example ');
    await findAndPress('Business pays');
    // Saved while the editor is open. The name wasn't touched there, so it must survive the
    // editor's save. The client's phone is only offered, so `phones` stays null.
    await savePropertyBilling(property.id, { billing_name: 'From the office' });
    await save();
    expect(await propertiesOf(backend, property.client_id)).toMatchObject([
      { invoice_email: 'agent@b.example', pass_fees: false, billing_name: 'From the office', phones: null },
    ]);
  });

  test('a new property takes the contacts of the first, and must fill a list that is empty there', async () => {
    const { id, client_id } = await addRental(backend);
    const phones = [{ label: null, phone: '0422', is_default: false }];
    // The only phone isn't marked as default and the email list is empty: the new property must
    // get a default phone, and can't be saved without an email.
    await savePropertyBilling(id, { billing_name: 'Strata 12', phones, emails: [] });
    const initialAddress = { address_text: '9 Oak Rd' };
    const { save, redraw } = openEditor({ clientId: client_id, firstPropertyId: id, initialAddress });
    await screen.findByDisplayValue('0422');
    await findAndPress('Save');
    await screen.findByText(/can't be left empty/);
    await findAndPress(/Add email/);
    await fill('Email', 'shop@b.example');
    await save();
    // The second row is the new property. It took over the phone, now the default, but not the
    // billing name.
    expect((await propertiesOf(backend, client_id))[1]).toMatchObject({
      billing_name: null,
      phones: [{ phone: '0422', is_default: true }],
      emails: [{ email: 'shop@b.example', is_default: true }],
    });

    setClock('2026-10-01T09:00[Australia/Sydney]');
    // With this country and the new time, card fees can't be passed on, so the choice disappears.
    redraw({ country: 'AU' });
    expect(screen.queryByText('Card fees')).toBeNull();
  });
});

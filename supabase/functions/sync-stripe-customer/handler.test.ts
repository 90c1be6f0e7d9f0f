import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { aClient } from '../../../tests/support/records.ts';

const backend = freshBackend();

async function aCustomer(): Promise<string> {
  const client = aClient({
    name: 'Ada',
    phone: null,
    invoice_email: 'pay@clients.example',
    stripe_customer_id: 'cus_1',
  });
  await backend.insert('clients', [client]);
  return client.id;
}

test.each([
  ['owner', undefined],
  ['office', undefined],
  ['crew', 'client_not_found'],
  ['stranger', 'client_not_found'],
  ['nobody', 'not_signed_in'],
] as const)('called by %s', async (who, code) => {
  const answer = await callFunction(backend, who, 'sync-stripe-customer', { clientId: await aCustomer() });
  expect(answer).toMatchObject(code ? { success: false, code } : { success: true });
});

test('the card processor is told the client’s details, and its refusal is no success', async () => {
  const clientId = await aCustomer();
  const sync = () => callFunction(backend, 'owner', 'sync-stripe-customer', { clientId });
  expect(await sync()).toEqual({ success: true });
  expect(backend.regions.AU.cards.ledger.get('customer', 'cus_1')).toMatchObject({
    name: 'Ada',
    email: 'pay@clients.example',
    phone: '',
  });
  backend.faults.next({ at: 'outside' }, { status: 400, body: { error: { type: 'invalid_request_error' } } });
  expect(await sync()).toMatchObject({ success: false });
});

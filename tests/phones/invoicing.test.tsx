import { afterEach, beforeEach, expect, test } from '@jest/globals';
import { signIn, signOut, startApp, tap } from './phone';
import { StackActions } from '@react-navigation/native';
import { fireEvent, screen, waitFor } from '@testing-library/react-native';
import { Platform } from 'react-native';
import { navigationRef } from '@/app/navigation/ref';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { expectNoErrors } from './failOnErrors';
import { settle } from './native/network';

beforeEach(async () => {
  await startApp();
  await signIn('owner');
  await waitFor(() => expect(navigationRef.getCurrentRoute()?.name).toBe('Home'));
  await settle();
});
afterEach(signOut);

/** The test files share one demo, so this one bills work of its own. Returns the client's id. */
async function addFinishedVisit(): Promise<string> {
  const user_id = getCachedBusinessId()!;
  const client = {
    user_id,
    name: `Kit ${Platform.OS}`,
    address_text: '3 Ash St',
    email: 'kit@clients.example',
  };
  const { id } = await dataOf(getClient().from('clients').insert(client).select('id').single());
  const visit = {
    user_id,
    client_id: id,
    service_type: 'Deck wash',
    price: 400,
    scheduled_date: '2025-03-03',
  };
  await dataOf(
    getClient()
      .from('jobs')
      .insert({ ...visit, status: 'completed' }),
  );
  return id;
}

test('the owner invoices a finished visit by e-mail', async () => {
  const clientId = await addFinishedVisit();
  navigationRef.dispatch(StackActions.push('ClientDetails', { clientId }));
  await tap(/^HISTORY/i);
  void fireEvent.press(await screen.findByText(/Deck wash/));
  await screen.findByRole('button', { name: /^SEND INVOICE/, disabled: false });
  for (const row of [/^Note to client/, /^Photos, /, /^Advanced settings/, /^Edit price/]) await tap(row);

  await tap('Change how this is sent');
  await fireEvent.press(await screen.findByText('Email'));
  await tap(/^SEND INVOICE/);
  await screen.findByText('Invoice Sent!');
  const invoices = getClient().from('invoices').select('status, total_amount').eq('client_id', clientId);
  expect(await dataOf(invoices)).toEqual([{ status: 'sent', total_amount: 400 }]);

  await tap(/Saved to Invoices/);
  await waitFor(() => expect(navigationRef.getCurrentRoute()?.name).toBe('JobHistory'));
});

test('each tab of a client’s page opens', async () => {
  const documents = await dataOf(getClient().from('invoices').select('client_id, type, status').order('id'));
  const autopay = await dataOf(getClient().from('payment_authorities').select('client_id').limit(1).single());
  // One client for each kind and state of document, so that every sort of card is drawn.
  const byKind = new Map(documents.map(({ type, status, client_id }) => [`${type} ${status}`, client_id]));

  for (const clientId of new Set([autopay.client_id, ...byKind.values()])) {
    navigationRef.dispatch(StackActions.push('ClientDetails', { clientId }));
    for (const name of ['Jobs', 'Invoices', 'Messages']) {
      await fireEvent.press(await screen.findByRole('tab', { name }));
      await settle();
      if (name !== 'Messages') await tap(/^HISTORY/i);
      expectNoErrors(`The tab ${name}`);
    }
    navigationRef.goBack();
    await settle();
  }
});

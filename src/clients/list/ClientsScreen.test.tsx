import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { openRoutes, Stack } from '../../../tests/support/routes.tsx';
import '../../../tests/support/screens.ts';
import { newAlertTap } from '@/app/header/alertNavigation';
import type { Routes } from '@/app/navigation/routes';
import { setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { buildSettings } from '@/core/buildSettings';
import { links } from '@/platform/links';
import { findAndPress } from '../../../tests/support/taps.ts';
import { ClientDetailsScreen } from '../details/ClientDetailsScreen';
import { ClientsScreen } from './ClientsScreen';

const backend = freshBackend();
const phone = freshPhone(backend);

const hal = aClient({ name: 'Hal', email: 'hal@mail.example', phone: '0412 555 200' });
const una = aClient({ name: 'Una' });
const vic = aClient({ name: 'Vic', invoice_email: 'bills@mail.example' });
const old = aClient({ name: 'Old', archived: true });

beforeAll(async () => {
  const user_id = people.owner.id;
  const usable = { merchant_id: user_id, platform_customer_id: 'cus', platform_payment_method_id: 'pm' };
  await backend.insert('clients', [vic, una, hal, old]);
  await backend.insert('invoices', [
    anInvoice({ client_id: hal.id, total_amount: 30, status: 'failed' }),
    anInvoice({ client_id: hal.id, total_amount: 60.5 }),
    anInvoice({ client_id: una.id, total_amount: 0 }),
    anInvoice({ client_id: una.id, status: 'paid' }),
    anInvoice({ client_id: vic.id, type: 'quote' }),
  ]);
  const done = { client_id: hal.id, status: 'completed' } as const;
  await backend.insert('jobs', [aJob({ ...done, payment_status: 'invoiced', price: 10 }), aJob(done)]);
  await backend.insert('payment_authorities', [
    { ...usable, client_id: vic.id, is_paused: false },
    { ...usable, client_id: hal.id, is_paused: true },
    { ...usable, client_id: una.id, is_paused: false, platform_payment_method_id: null },
  ]);
  await backend.insert(
    'client_properties',
    [false, true].map((archived) => ({ user_id, client_id: hal.id, address_text: '5 Oak Rd', archived })),
  );
});
beforeEach(() => setCachedRole('admin'));
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

function open(params?: Routes['Clients']) {
  return openRoutes(
    <>
      <Stack.Screen name="Clients" component={ClientsScreen} initialParams={params} />
      <Stack.Screen name="ClientDetails" component={ClientDetailsScreen} />
    </>,
  );
}

/** The rows' texts, without the avatar's letter and the icons, which are letters too. */
const rows = () =>
  screen.queryAllByTestId('client-row').map((row) => row.textContent.replace(/^.|\p{Co}/gu, ''));
const listed = (...expected: string[]) => waitFor(() => expect(rows()).toEqual(expected));
const search = (value: string) =>
  fireEvent.change(screen.getByLabelText('Search clients...'), { target: { value } });

const HAL = 'Hal2 properties$100.50 owed';

test('each filter holds its clients, and the search narrows them', async () => {
  open();
  await listed(HAL, 'Una', 'Vic');
  await findAndPress('Owing');
  await listed(HAL);
  await findAndPress('AutoPay');
  await listed('Vic');
  await findAndPress('No email');
  await listed('Una');

  search('0412555200');
  await screen.findByText('No clients match "0412555200".');
  await findAndPress('All');
  await listed('HalPhone: 0412 555 2002 properties$100.50 owed');
});

test('office staff without the finances see seasons but no sums, and import on the web site', async () => {
  await phone.signIn('office');
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  const opened = vi.spyOn(links, 'open').mockRejectedValue(new Error('No browser'));
  open();
  await listed('Hal2 properties', 'Una', 'Vic');
  expect(screen.queryByText(/Owing|AutoPay/)).toBeNull();

  await backend.insert('seasonal_plans', [aSeasonalPlan({ client_id: hal.id })]);
  await findAndPress('Seasonal');
  await screen.findByRole('button', { name: /^Hal, Accepted/ });
  await findAndPress('All');

  await findAndPress('Add a client');
  await findAndPress('Import a list');
  const page = `${buildSettings.siteUrl()}/import`;
  await screen.findByText(`To import clients in bulk, open ${page} in your browser.`);
  expect(opened).toHaveBeenCalledExactlyOnceWith(page);
});

test('the route can ask for the seasonal filter, and for the owner’s import, once', async () => {
  const navigation = open({ filter: 'seasonal' });
  screen.getByRole('button', { name: 'Seasonal', pressed: true });
  await findAndPress('All');
  await listed(HAL, 'Una', 'Vic');

  act(() => navigation.setParams({ openImport: 'home_guide' }));
  await screen.findByText('Import Clients');
  expect(navigation.getCurrentRoute()?.params).toEqual({ filter: 'seasonal' });
});

test('an alert about seasons leads to them each time, also where the clients are open', async () => {
  const navigation = open();
  for (const attentionEvent of ['1', '2']) {
    act(() => navigation.navigate('Clients', { filter: 'seasonal', attentionEvent }));
    screen.getByRole('button', { name: 'Seasonal', pressed: true });
    await findAndPress('All');
    await listed(HAL, 'Una', 'Vic');
  }
});

test('the menu leads to all clients, also where a filter was left', async () => {
  const navigation = open();
  await findAndPress('Archived');
  await listed('OldArchivedRestore');
  act(() => navigation.navigate('Clients', newAlertTap()));
  await listed(HAL, 'Una', 'Vic');
});

test('without a network it shows what the phone has saved', async () => {
  const offline = setOnline(false);
  open();
  await screen.findByText('No saved clients on this phone');
  offline.mockRestore();
  await findAndPress('Retry');
  await listed(HAL, 'Una', 'Vic');

  cleanup();
  setOnline(false);
  open();
  await screen.findByRole('button', { name: 'Could not load clients. Retry' });
  await listed('Hal', 'Una', 'Vic');
});

test('the pencil opens the form on its client', async () => {
  open();
  await listed(HAL, 'Una', 'Vic');
  fireEvent.click(screen.getAllByRole('button', { name: 'Edit' })[1]!);
  await screen.findByDisplayValue('Una');
});

test('a client archived from their page can be restored', async () => {
  open();
  await findAndPress('Una');
  await findAndPress('More options');
  await findAndPress('Archive Client');
  await findAndPress('Archive');
  await listed(HAL, 'Vic');

  await findAndPress('Archived');
  await listed('OldArchivedRestore', 'UnaArchivedRestore');
  const restoreUna = () => fireEvent.click(screen.getAllByRole('button', { name: 'Restore' })[1]!);
  backend.faults.next({ method: 'PATCH' }, { status: 200, body: [] });
  restoreUna();
  await screen.findByText('Could not restore client.');
  restoreUna();
  await screen.findByText(/^Client restored, without their former bookings/);
  await listed('OldArchivedRestore');
  await findAndPress('All');
  await listed(HAL, 'Una', 'Vic');
});

test('the list says which invoice is too dear for AutoPay, and leads to the limit', async () => {
  const [gus, ivy] = [aClient({ name: 'Gus' }), aClient({ name: 'Ivy' })];
  await backend.insert('clients', [gus, ivy]);
  const card = { platform_customer_id: 'cus', platform_payment_method_id: 'pm', max_amount_cents: 20_000 };
  await backend.insert(
    'payment_authorities',
    [gus, ivy].map(({ id, user_id }) => ({ ...card, merchant_id: user_id, client_id: id })),
  );
  await backend.insert('invoices', [
    // Only the card fee lifts this invoice above the limit. The card works, so no new one is asked for.
    anInvoice({
      client_id: gus.id,
      status: 'failed',
      total_amount: 200.01,
      net_amount: 195,
      fees_passed: true,
    }),
    anInvoice({ client_id: ivy.id, total_amount: 200 }),
  ]);
  // While online payments are off, a higher limit changes nothing.
  await setBusiness(backend, { stripe_onboarded: true, online_payments_disabled: true });
  open();
  await findAndPress('AutoPay');
  await listed('Gus$195.00 owed', 'Ivy$200.00 owed', 'Vic');
  cleanup();

  await setBusiness(backend, { online_payments_disabled: false });
  open();
  await findAndPress('AutoPay');
  await listed('Gus$195.00 owedOver AutoPay limit', 'Ivy$200.00 owed', 'Vic');

  fireEvent.click(screen.getByText('Gus'));
  await findAndPress('An invoice is over the limit. Raise it');
  const limit = await screen.findByLabelText('AutoPay Limit');
  expect(document.activeElement).toBe(limit);
});

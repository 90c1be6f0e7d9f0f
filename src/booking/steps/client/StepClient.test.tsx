import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { getCachedClients, mergeServerClients } from '@/core/offline/caches';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { setOnline } from '../../../../tests/support/network.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { people } from '../../../../tests/support/people.ts';
import { aClient } from '../../../../tests/support/records.ts';
import { findAndPress } from '../../../../tests/support/taps.ts';
import { StepClient, type StepClientProps } from './StepClient';

const backend = freshBackend();
freshPhone(backend);

const zoe = aClient({ name: 'Zoe Hill', address_text: '1 Bay St' });
const ada = aClient({ name: 'ada Fern', address_text: '12 Hill Rd' });
const gone = aClient({ name: 'Gone Away', archived: true });
const BULK_IMPORT = 'Got a list? Bulk import clients';

function show(props: Partial<StepClientProps> = {}) {
  const onSelect = vi.fn();
  render(<StepClient onSelect={onSelect} onBulkImport={() => {}} {...props} />);
  return onSelect;
}

const ICONS = /\p{Co}/gu;
const nameOf = (button: HTMLElement) =>
  button.getAttribute('aria-label') ?? button.textContent.replace(ICONS, '');
const expectButtons = (...names: string[]) =>
  waitFor(() => expect(screen.queryAllByRole('button').map(nameOf)).toEqual(names));

beforeAll(async () => {
  await backend.insert('clients', [zoe, ada, gone]);
  const card = {
    platform_customer_id: 'cus',
    platform_payment_method_id: 'pm',
    mandate_status: 'active',
  } as const;
  await backend.insert('payment_authorities', [
    { ...card, merchant_id: people.owner.id, client_id: zoe.id, is_paused: false },
    { ...card, merchant_id: people.owner.id, client_id: ada.id, is_paused: true },
  ]);
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const LIVE = ['ada Fern, 12 Hill Rd', 'Zoe Hill, AutoPay, 1 Bay St'];

test('lists the clients by name, keeps them on the phone, and finds the best matches', async () => {
  const onSelect = show();
  await expectButtons(...LIVE, 'New Client', BULK_IMPORT);
  expect(await getCachedClients()).toHaveLength(2);

  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'hill' } });
  await expectButtons(LIVE[1]!, 'New Client');
  await findAndPress(/^Zoe/);
  expect(onSelect.mock.calls).toMatchObject([[{ id: zoe.id, address_text: '1 Bay St' }]]);
});

test('offline it shows the phone’s copy, and the live list once the network is back', async () => {
  await mergeServerClients([zoe, gone]);
  const offline = setOnline(false);
  show({ isReschedule: true });
  await expectButtons('Offline — showing saved clients Retry', 'Zoe Hill, 1 Bay St');

  offline.mockRestore();
  await findAndPress(/Retry$/);
  await expectButtons(...LIVE);
});

test('in place of a list that is refused it shows the phone’s copy, and says so', async () => {
  await mergeServerClients([zoe, gone]);
  backend.faults.next({ method: 'GET', path: '/rest/v1/clients' }, { status: 400 });
  show({ isReschedule: true });
  await expectButtons("Can't reach your client list Retry", LIVE[1]!);
});

test.each([
  ['offline', () => setOnline(false), /Open the Clients tab once/],
  [
    'refused',
    () => backend.faults.next({ method: 'GET', path: '/rest/v1/clients' }, { status: 400 }),
    "Couldn't load your clients",
  ],
])('a list that is %s isn’t taken for an empty one', async (_case, spoil, reason) => {
  spoil();
  show();
  await expectButtons('Retry', 'New Client');
  screen.getByText(reason);
});

test('a phone number beside the name of a note is no part of the name', async () => {
  setOnline(false);
  await mergeServerClients([zoe]);
  const onSelect = show({ initialNote: { name: `${zoe.name} / 07700 900555`, address: '' } });
  await findAndPress(new RegExp(`^${zoe.name}`));
  expect(onSelect).toHaveBeenCalled();
  await findAndPress('New Client');
  await screen.findByDisplayValue('07700 900555');
  expect(screen.getByRole('textbox', { name: 'NAME' })).toHaveProperty('value', zoe.name);
});

test('the name of a note is searched, and begins the new client who is then chosen', async () => {
  setOnline(false);
  await mergeServerClients([zoe]);
  const onSelect = show({ initialNote: { name: 'Zed', address: '12 Hill Rd' } });
  await screen.findByText('No matches found');
  await findAndPress('New Client');
  await findAndPress(/^Save/);
  await waitFor(() => expect(onSelect.mock.calls).toMatchObject([[{ name: 'Zed' }]]));
});

import { randomUUID } from 'node:crypto';
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { HOME_KEYS } from '@/core/offline/caches';
import { contacts } from '@/platform/contacts';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { field, type } from '../../../tests/support/fields.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import '../../../tests/support/screens.ts';
import { press } from '../../../tests/support/taps.ts';
import { AddClientModal } from './AddClientModal';

vi.mock('@/platform/idle', () => ({ whenIdle: async () => {} }));

const backend = freshBackend();
const phone = freshPhone(backend);

afterEach(cleanup);

type Props = Partial<ComponentProps<typeof AddClientModal>>;

function open(props: Props = {}, country = 'US') {
  setCachedRole('admin');
  setCachedCountry(country);
  const told = { onClientAdded: vi.fn(), onClose: vi.fn() };
  const form = (more: Props) => <AddClientModal isVisible {...told} {...more} />;
  const { rerender } = render(form(props));
  return {
    ...told,
    reopen(next: Props = {}) {
      rerender(form({ isVisible: false }));
      rerender(form(next));
    },
    async save() {
      press('Save');
      await waitFor(() => expect(told.onClose).toHaveBeenCalled());
      return told.onClientAdded.mock.lastCall![0];
    },
  };
}

const feeSwitch = () => screen.queryByRole('switch', { name: 'Pass card fees to client' });
const setProfile = (columns: string) =>
  backend.regions.AU.db.query(`update profiles set ${columns} where id = $1`, [people.owner.id]);
const answered = (path: string) => backend.faults.requests({ path }).filter(({ status }) => status).length;

test('a new client is checked, helped with the e-mail, and saved with the numbers', async () => {
  const form = open();
  press('Save');
  screen.getByText('Client name is required.');
  type('NAME', ' Wendy Park ');
  expect(screen.queryByRole('alert')).toBeNull();
  type('EMAIL', 'wendy@gmial.com');
  expect(screen.queryByText(/Did you mean/)).toBeNull();
  fireEvent.blur(field('EMAIL'));
  press('Did you mean wendy@gmail.com?');
  press('Sunday');
  type('Phone number 1', '0400 1');
  press('Add Phone Number');
  type('Phone number 2', '(02) 95');
  const block = (number: number) => within(screen.getByRole('group', { name: `Phone number ${number}` }));
  press('Work', block(2));
  press('Remove phone', block(1));

  expect(await form.save()).toMatchObject({
    name: 'Wendy Park',
    email: 'wendy@gmail.com',
    preferred_day_of_week: 0,
    phone: '0295',
    phones: [{ label: 'Work', phone: '0295', is_default: true }],
  });
  form.reopen();
  expect(field('NAME').value).toBe('');
});

test('a wrong field in the closed details is brought into view, and forgotten with the form', () => {
  const form = open({ initialNote: { name: 'Zed' } });
  press('More details');
  type('CC EMAIL', 'office');
  press('More details');
  press('Save');
  screen.getByText('The CC email doesn’t look right.');
  expect(document.activeElement).toBe(field('CC EMAIL'));
  form.reopen();
  expect(screen.queryByRole('alert')).toBeNull();
});

test('a contact’s address does not keep the position of the note', async () => {
  vi.spyOn(contacts, 'readPermission').mockResolvedValue({ granted: true, canAskAgain: true });
  vi.spyOn(contacts, 'pick').mockResolvedValue({
    phones: [],
    emails: [],
    addresses: [{ street: '9 Elm St' }],
  });
  const form = open({
    autoOpenImport: true,
    initialNote: { name: 'Zed', address: '5 Oak Rd', lat: 1, lng: 2 },
  });
  await screen.findByText(/^Tip: pick from the search results/);
  expect(await form.save()).toMatchObject({ name: 'Zed', address_text: '9 Elm St', lat: null, lng: null });
});

test('a slow save gives the form back, and does not end in the next one', async () => {
  const slow = backend.faults.next({ method: 'PATCH', path: '/rest/v1/clients' }, 'stall');
  const client = aClient();
  await backend.insert('clients', [client]);
  const form = open({ clientToEdit: client });
  type('NAME', 'Ada Hill');
  const timers = vi.spyOn(globalThis, 'setTimeout');
  press('Save');
  const [watchdog] = timers.mock.calls.find(([, ms]) => ms === 15_000)!;
  act(() => watchdog());
  expect(phone.toasts).toEqual([expect.stringContaining('Save took too long')]);
  expect(screen.getByRole('button', { name: 'Save' }).getAttribute('aria-busy')).toBe('false');

  form.reopen();
  type('NAME', 'Next');
  slow.release();
  await waitFor(() => expect(answered('/functions/v1/sync-stripe-customer')).toBeGreaterThan(0));
  expect(form.onClientAdded).not.toHaveBeenCalled();
  expect(form.onClose).not.toHaveBeenCalled();
  expect(field('NAME').value).toBe('Next');
});

test('a refused save says why and keeps the form', async () => {
  const form = open({ clientToEdit: aClient() });
  type('NAME', 'Nobody’s');
  press('Save');
  await screen.findByRole('alert');
  expect(field('NAME').value).toBe('Nobody’s');
  expect(form.onClose).not.toHaveBeenCalled();
});

test('one client’s properties are never shown under another, nor as none if they can’t be read', async () => {
  const [ada, bea] = [aClient(), aClient()];
  await backend.insert('clients', [ada, bea]);
  await backend.insert('client_properties', [
    { id: randomUUID(), user_id: ada.user_id, client_id: ada.id, label: 'Rental', address_text: '5 Oak Rd' },
  ]);
  const path = '/rest/v1/client_properties';
  backend.faults.next({ method: 'GET', path }, { status: 400 });
  const form = open({ clientToEdit: ada });
  await screen.findByText('Could not load properties.');
  press(/Retry$/);
  await screen.findByText('Rental');

  const slow = backend.faults.next({ method: 'GET', path }, 'late-answer');
  form.reopen({ clientToEdit: ada });
  await waitFor(() => expect(backend.faults.requests({ method: 'GET', path })).toHaveLength(3));
  form.reopen({ clientToEdit: bea });
  await screen.findByText('No additional properties');
  const before = answered(path);
  slow.release();
  await waitFor(() => expect(answered(path)).toBeGreaterThan(before));
  await form.save();
  expect(screen.queryByText('Rental')).toBeNull();
});

test('office staff get the business’s fee default, but not the tax fields', async () => {
  await setProfile('default_pass_fees = false, is_gst_registered = true');
  await phone.signIn('office');
  const form = open({ initialNote: { name: 'Zed' } });
  press('More details');
  await waitFor(() => expect(feeSwitch()!.getAttribute('aria-checked')).toBe('false'));
  expect(screen.queryByRole('textbox', { name: 'TAX RATE (%)' })).toBeNull();
  expect(await form.save()).toMatchObject({ pass_fees: false, user_id: people.owner.id });
});

test('a client who is added without a signal doesn’t pay the card fee that the business has taken over', async () => {
  await phone.signIn('owner');
  const kept = { id: people.owner.id, default_pass_fees: false };
  await storage.set(HOME_KEYS.profile, JSON.stringify(kept));
  const outage = backend.faults.next({ path: '/rest/v1/' }, 'cut', { times: Infinity });
  const form = open({ initialNote: { name: 'Zoe' } });
  press('More details');
  await waitFor(() => expect(feeSwitch()!.getAttribute('aria-checked')).toBe('false'));
  expect(await form.save()).toMatchObject({ name: 'Zoe', pass_fees: false });
  outage.release();
});

test('the fee default does not undo what the owner has just set', async () => {
  await setProfile('default_pass_fees = true, is_gst_registered = true');
  open();
  press('More details');
  fireEvent.click(feeSwitch()!);
  await screen.findByRole('textbox', { name: 'TAX RATE (%)' });
  expect(feeSwitch()!.getAttribute('aria-checked')).toBe('false');
});

test.each([
  ['2026-09-30T23:59', true, /^From 1 October 2026/],
  ['2026-10-01T00:00', false, /^Card surcharges aren't allowed/],
])('card fees in Australia at %s', (moment, hasSwitch, note) => {
  setClock(`${moment}[Australia/Brisbane]`);
  open({ clientToEdit: aClient() }, 'AU');
  expect(!!feeSwitch()).toBe(hasSwitch);
  screen.getByText(note);
});

test('a US business chooses among the ways to pay that it takes', async () => {
  await setProfile(
    `payment_instructions = '{"cash": {"on": true}, "venmo": {"on": true, "handle": "sam"}, "zelle": {"on": true}}'`,
  );
  const client = { ...aClient(), usual_payment_method: 'zelle' } as const;
  await backend.insert('clients', [client]);
  const choose = vi.fn(async () => 1);
  __registerDialogHost(choose);
  const form = open({ clientToEdit: client });
  await screen.findByText('Usually pays by: Zelle (off in Settings)');
  press(/^Usually pays by/);
  await screen.findByText('Usually pays by: Cash');
  expect(choose.mock.lastCall).toMatchObject([
    { items: [{ label: 'Venmo' }, { label: 'Cash' }, { label: 'Not set' }] },
  ]);
  expect(await form.save()).toMatchObject({ usual_payment_method: 'cash' });
});

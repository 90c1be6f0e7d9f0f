import { act, cleanup, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { showAsHome } from '../../../tests/support/homeRoute.tsx';
import { connectMailbox, consent } from '../../../tests/support/mailboxes.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { setCachedRole } from '@/core/identity';
import { externalPage } from '@/platform/externalPage';
import { EmailSenderRow } from './EmailSenderRow';

const backend = freshBackend();
const phone = freshPhone(backend);
const STATUS = { path: /-sender\/status/ };

const dialog = vi.fn<DialogHost>();
beforeEach(async () => {
  setCachedRole('admin');
  await backend.regions.AU.db.query('delete from mailbox_senders');
  onTestFinished(__registerDialogHost(dialog));
});
afterEach(cleanup);

/** Taps the button, and chooses on the provider's page. Done when the row shows buttons again. */
async function connect(name: string, choice: string): Promise<void> {
  vi.spyOn(externalPage, 'open').mockImplementation(async (url) => ({
    type: 'success',
    url: (await consent(url, choice)).href,
  }));
  await findAndPress(name);
  await screen.findAllByRole('button');
}
const show = () => showAsHome(() => <EmailSenderRow />);

test('the owner connects a mailbox, and takes it back once sure', async () => {
  show();
  await connect('Microsoft', 'deny');
  expect(phone.toasts).toEqual([]);
  await connect('Microsoft', 'admin');
  expect(phone.toasts.pop()).toMatch(/^Your organisation's Microsoft 365 admin/);
  await connect('Gmail', 'allow');
  screen.getByText('Client emails send from olive@own.example');
  expect(phone.toasts).toEqual(['Client emails now send from olive@own.example']);

  dialog.mockResolvedValueOnce(false).mockResolvedValue(true);
  press('Disconnect');
  await waitFor(() => expect(dialog).toHaveBeenCalledOnce());
  await findAndPress('Disconnect');
  await screen.findByText('Send emails from your own mailbox');
  expect(phone.toasts[1]).toMatch(/^Disconnected\./);
});

test('on coming back, the owner learns that the provider stopped, and reconnects', async () => {
  await connectMailbox(backend, 'gmail');
  const navigation = show();
  await screen.findByRole('button', { name: 'Disconnect' });
  expect(backend.faults.requests(STATUS)).toHaveLength(2);
  await backend.regions.AU.db.query(`update mailbox_senders set status = 'needs_reconnect'`);
  act(() => navigation.navigate('Clients'));
  act(() => navigation.goBack());
  await connect('Reconnect', 'allow');
  screen.getByText(/^Every email to your clients goes from your own Gmail/);
});

test('a browser that opens no page leaves the row as it was', async () => {
  show();
  vi.spyOn(externalPage, 'open').mockRejectedValue(new Error('The browser did not open the page'));
  await findAndPress('Gmail');
  await findAndPress('Gmail');
  expect(phone.toasts).toEqual([]);
});

test('the office sees no row, and asks for none', async () => {
  await phone.signIn('office');
  setCachedRole('office');
  backend.faults.reset();
  await act(async () => void show());
  expect(screen.queryByText(/emails/)).toBeNull();
  expect(backend.faults.requests(STATUS)).toEqual([]);
});

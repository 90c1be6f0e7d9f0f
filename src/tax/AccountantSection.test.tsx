import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { freshBackend } from '../../tests/support/backend';
import { freshPhone } from '../../tests/support/freshPhone';
import { people } from '../../tests/support/people';
import { whoCan } from '../../tests/support/rights';
import '../../tests/support/screens';
import { button, findAndPress, isOff, press } from '../../tests/support/taps';
import { AccountantSection } from './AccountantSection';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

const type = (field: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name: field }), { target: { value } });

test('an owner invites an accountant once, and revokes the access', async () => {
  render(<AccountantSection />);
  await screen.findByText('INVITE ACCOUNTANT');
  expect(isOff('Send Invite')).toBe(true);
  // Otherwise a stranger with the mistyped address could read the books.
  type('Accountant email', 'ada@gmial.com');
  press('Did you mean ada@gmail.com?');
  expect(screen.getByRole('textbox', { name: 'Accountant email' })).toHaveProperty('value', 'ada@gmail.com');
  type('Accountant email', ' Ada@Books.example ');
  type('Name (optional)', 'Ada');
  press('Send Invite');
  await screen.findByText('ada@books.example');
  screen.getByText('INVITE ANOTHER');

  type('Accountant email', 'ADA@books.example');
  await findAndPress('Send Invite');
  await screen.findByText('This accountant is already invited.');
  expect(screen.getByRole('textbox', { name: 'Accountant email' })).toHaveProperty(
    'value',
    'ADA@books.example',
  );

  const questions: unknown[] = [];
  __registerDialogHost(async (request) => {
    questions.push(request.message);
    return true;
  });
  press('Revoke');
  await waitFor(() => expect(screen.queryByText('ada@books.example')).toBeNull());
  expect(questions).toEqual(["Remove Ada's access to your financials?"]);
  const { rows } = await backend.regions.AU.db.query('select revoked_at from accountant_links');
  expect(rows).toEqual([{ revoked_at: expect.any(Date) }]);

  press('Send Invite');
  await screen.findByText('ada@books.example');
  button('Revoke');
});

test('an address that no e-mail reaches is refused, not listed as invited', async () => {
  render(<AccountantSection />);
  await screen.findByText(/^INVITE/);
  type('Accountant email', 'di@books');
  press('Send Invite');
  await screen.findByText('Please enter a valid email address.');
  expect(screen.queryByText('di@books')).toBeNull();
});

test('an invitation whose answer was lost is listed after the next try', async () => {
  await backend.regions.AU.db.query('truncate accountant_links');
  backend.faults.next({ method: 'POST', path: '/rest/v1/accountant_links' }, 'lost-answer');
  render(<AccountantSection />);
  await screen.findByText('INVITE ACCOUNTANT');
  type('Accountant email', 'cy@books.example');
  press('Send Invite');
  await screen.findByText(/^No connection/);
  await findAndPress('Send Invite');
  await screen.findByText('This accountant is already invited.');
  await screen.findByText('cy@books.example');
});

test('only the owner sees and makes invitations', async () => {
  const { db } = backend.regions.AU;
  const { id } = people.owner;
  await db.query(`insert into accountant_links (user_id, accountant_email) values ($1, 'bo@books.example')`, [
    id,
  ]);
  const invite = `insert into accountant_links (user_id, accountant_email) values ('${id}', 'me@books.example')`;
  expect(await whoCan(db, 'select from accountant_links')).toBe('owner');
  expect(await whoCan(db, invite)).toBe('owner');
  expect(await whoCan(db, 'update accountant_links set revoked_at = now()')).toBe('owner');
});

import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aClient } from '../../tests/support/records.ts';
import { App } from './App';

const backend = freshBackend();

test('who signs in sees the clients of the own business; a wrong password is told', async () => {
  const password = 'hedges-and-edges';
  await (await backend.clientFor('owner')).auth.updateUser({ password });
  await backend.insert('clients', [
    aClient({ name: 'Zoe Palm' }),
    aClient({ name: 'Ada Fern' }),
    aClient({ name: 'Old Oak', archived: true }),
    aClient({ name: 'Next Door Nell', user_id: people.stranger.id }),
  ]);
  render(<App />);

  await signIn(people.owner.email, 'wrong');
  expect((await screen.findByRole('alert')).textContent).toBe('Invalid login credentials');

  await signIn(people.owner.email, password);
  await screen.findByRole('heading', { name: 'Field & Daughters' });
  expect(screen.getAllByText(/Palm|Fern|Oak|Nell/).map((row) => row.textContent)).toEqual([
    'Ada Fern',
    'Zoe Palm',
  ]);
});

test('clients that could not be read are asked for again', async () => {
  await signInApp(backend, 'office');
  backend.faults.next({ at: 'AU', path: '/rest/v1/business_members' }, 'cut', { times: 2 });
  render(<App />);

  fireEvent.click(await screen.findByRole('button', { name: 'Try again' }));
  await screen.findByRole('heading', { name: 'Field & Daughters' });
});

async function signIn(email: string, password: string) {
  fireEvent.change(await screen.findByLabelText('Email'), { target: { value: email } });
  fireEvent.change(screen.getByLabelText('Password'), { target: { value: password } });
  fireEvent.click(screen.getByRole('button', { name: 'Sign in' }));
}

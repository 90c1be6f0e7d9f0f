import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import { settledRequests } from '../../../tests/support/requests.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, isOff, press } from '../../../tests/support/taps.ts';
import { getClient } from '@/core/backend/state';
import { setCachedDisplayName } from '@/core/identity';
import { t } from '@/i18n/messages';
import { Overview } from './Overview';

const backend = freshBackend();
const phone = freshPhone(backend);
const { crew } = people;
const sql = async (text: string) => (await backend.regions.AU.db.query(text, [crew.id])).rows;
const FAILURE = { status: 500, body: { message: '' } };

beforeEach(() => phone.signIn('crew'));
afterEach(cleanup);

const open = () =>
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <Overview onOpen={vi.fn()} onChangePassword={vi.fn()} onRestarting={vi.fn()} />
    </SafeAreaProvider>,
  );

test('a member sees the e-mail address of their sign-in, unless it is made up', async () => {
  await sql('update profiles set email = null where id = $1');
  open();
  await screen.findByText(crew.email);
  cleanup();
  await sql(`update auth.users set email = id || '@team.invalid' where id = $1`);
  open();
  await screen.findByText(crew.full_name);
  expect(screen.queryByText(/@/)).toBeNull();
});

test('a member keeps their name while the backend fails', async () => {
  setCachedDisplayName('Cora');
  backend.faults.next({ path: '/rest/v1/profiles' }, { status: 500, body: {} }, { times: Infinity });
  open();
  await settledRequests(backend);
  screen.getByText('Cora');
});

test('a clock PIN that could not be saved is chosen anew', async () => {
  open();
  await findAndPress('Change Clock PIN');
  async function chooseTwice(digit: string) {
    for (const request of ['Choose a 4-digit PIN', 'Enter it again to confirm']) {
      await screen.findByText(request);
      for (let i = 0; i < 4; i += 1) press(digit);
    }
  }
  backend.faults.next({ path: /set_own_clock_pin/ }, FAILURE);
  await chooseTwice('1');
  await screen.findByText(t('settings.clockPinUpdateFailed'));
  await chooseTwice('2');
  await vi.waitFor(() => expect(phone.toasts).toEqual([t('settings.clockPinUpdated')]));
});

test('an account that could not be deleted stays, and can be deleted at once, though the answer is lost', async () => {
  open();
  await findAndPress('Delete account');
  fireEvent.click(screen.getByRole('radio', { name: 'Something else' }));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'I retire now' } });
  press('Continue');
  const word = screen.getByRole('textbox');
  fireEvent.change(word, { target: { value: 'DELETE' } });
  backend.faults.next({ path: /delete_user_account/ }, FAILURE);
  press('DELETE MY ACCOUNT');
  await screen.findByText(t('settings.deleteAccountFailed'));
  expect(word).toHaveProperty('value', 'DELETE');
  expect((await getClient().auth.getSession()).data.session).not.toBeNull();

  expect(isOff('DELETE MY ACCOUNT')).toBe(false);
  backend.faults.next({ path: /delete_user_account/ }, 'lost-answer');
  press('DELETE MY ACCOUNT');
  await vi.waitFor(async () => expect((await getClient().auth.getSession()).data.session).toBeNull());
  expect(await sql('select from auth.users where id = $1')).toEqual([]);
});

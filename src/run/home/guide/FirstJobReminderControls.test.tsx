/*
 * Checks the reminder controls as an owner sees them, with settings written to a test backend and
 * read back through the real loading code. Each test sets the profile's fields, renders the
 * controls inside a navigator and then works with the texts and buttons that appear. Between them
 * they cover a list of days, reminders that are off, clients without an address and missing
 * payment instructions.
 */
import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { setCachedBusinessId } from '@/core/identity';
import { signInApp } from '../../../../tests/support/app.ts';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { people } from '../../../../tests/support/people.ts';
import { aClient } from '../../../../tests/support/records.ts';
import { FirstJobReminderControls } from './FirstJobReminderControls';

const backend = freshBackend();
const { owner } = people;

beforeEach(async () => {
  await backend.insert('clients', [aClient({ email: 'bea@clients.example' })]);
  await signInApp(backend, 'owner');
  // The controls take the business from this cache, and turning reminders off does nothing without
  // an id there.
  setCachedBusinessId(owner.id);
});
afterEach(cleanup);

async function press(name: string) {
  // Buttons appear only after the settings have loaded, so this waits for the button instead of
  // expecting it at once.
  const button = await screen.findByRole('button', { name });
  await act(async () => fireEvent.click(button));
}

/**
 * `fields` becomes part of the SQL text, so pass only literals written in the test. The update has
 * to come before the render, because the controls load as soon as the screen has focus.
 */
async function showReminders(fields: string) {
  await backend.regions.AU.db.query(`update profiles set ${fields} where id = $1`, [owner.id]);
  const changeTiming = vi.fn();
  // The controls load through `useFocusEffect`, which needs a screen of a navigator around it.
  const Stack = createNativeStackNavigator();
  render(
    <NavigationContainer documentTitle={{ enabled: false }}>
      <Stack.Navigator screenOptions={{ headerShown: false }}>
        <Stack.Screen name="Home">
          {() => <FirstJobReminderControls onChangeTiming={changeTiming} />}
        </Stack.Screen>
      </Stack.Navigator>
    </NavigationContainer>,
  );
  return changeTiming;
}

test('the owner sees when clients are reminded, and turns it off after a second thought', async () => {
  // One answer for each press: the first dialog is cancelled, the second confirmed.
  const answers = [false, true];
  const ask = vi.fn(async () => answers.shift());
  __registerDialogHost(ask);
  await showReminders(`reminder_enabled = true, payment_instructions = '{"cash": {"on": true}}'`);
  await screen.findByText('day 3: still active');
  screen.getByText('day 7: due today');
  screen.getByText('day 10: overdue');

  await press('Turn off');
  // The first dialog must have taken its `false` before the next press, which then gets `true`.
  await waitFor(() => expect(ask).toHaveBeenCalledOnce());
  await press('Turn off');
  await screen.findByText('Invoice reminders are off.');
  // The text on screen could come from local state alone, so the stored row is checked too.
  const { rows } = await backend.regions.AU.db.query('select reminder_enabled from profiles where id = $1', [
    owner.id,
  ]);
  expect(rows).toEqual([{ reminder_enabled: false }]);
});

test('no days are promised while no client has an address for reminders', async () => {
  // Without a `where`, this clears the address of every client, including the one added in
  // `beforeEach`.
  await backend.regions.AU.db.query('update clients set email = null');
  const paid = `payment_instructions = '{"cash": {"on": true}}'`;
  const changeTiming = await showReminders(`reminder_enabled = true, ${paid}`);
  await press('Change the timing');
  expect(changeTiming).toHaveBeenCalledOnce();
  // The button pressed above shows only after loading, so the missing days aren't just late.
  expect(screen.queryByText(/days 3, 7/)).toBeNull();
});

test('nobody is reminded to pay while invoices don’t say how', async () => {
  const changeTiming = await showReminders('reminder_enabled = true, payment_instructions = null');
  await press('Add how your clients pay you');
  // The payment link calls the same callback as the timing link.
  expect(changeTiming).toHaveBeenCalledOnce();
  expect(screen.queryByRole('button', { name: 'Turn off' })).toBeNull();
});

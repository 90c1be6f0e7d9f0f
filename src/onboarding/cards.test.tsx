import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/app/ui/dialogs/service';
import { bundledConfig, setRegionConfigInForce } from '@/core/backend/state';
import {
  clearAllAuthCaches,
  setCachedBusinessId,
  setCachedCountry,
  setCachedRole,
  setCachedUserId,
  whenAuthCachePersisted,
} from '@/core/identity';
import { storage } from '@/platform/storage';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import {
  BANK_OFFER_PART,
  effectiveReminderDays,
  FirstJobReminderControls,
  FirstLoginRoleCard,
  useBankFeedOffer,
} from './cards';
import { firstRunKey, saveFirstRunValue } from './firstRun';

const backend = freshBackend();
const { owner, crew } = people;

beforeEach(async () => {
  await signInApp(backend, 'owner');
  setRegionConfigInForce(bundledConfig('AU'));
  setCachedUserId(owner.id);
  setCachedBusinessId(owner.id);
  setCachedRole('admin');
});
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

async function press(name: string) {
  const button = await screen.findByRole('button', { name });
  await act(async () => fireEvent.click(button));
}

test.each([
  ['advanced', [10, 3, 3, 0, 91, 7.5, 45], [3, 10, 45]],
  ['advanced', [60, 50, 40, 30, 20, 10, 5], [5, 10, 20, 30, 40]],
  ['advanced', [0, '7'], [3, 7, 10]],
  ['gentle', [1, 2], [7]],
  ['standard', [1, 2], [3, 7, 10]],
])('%s reminders on the days %j go out on %j', (reminder_cadence, reminder_schedule_days, expected) => {
  expect(effectiveReminderDays({ reminder_cadence, reminder_schedule_days })).toEqual(expected);
});

async function showReminders(fields: string) {
  await backend.regions.AU.db.query(`update profiles set ${fields} where id = $1`, [owner.id]);
  const changeTiming = vi.fn();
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
  const answers = [false, true];
  const ask = vi.fn(async () => answers.shift());
  __registerDialogHost(ask);
  await showReminders(`reminder_enabled = true, payment_instructions = '{"cash": {"on": true}}'`);
  await screen.findByText('day 3: still active');
  screen.getByText('day 7: due today');
  screen.getByText('day 10: overdue');

  await press('Turn off');
  await waitFor(() => expect(ask).toHaveBeenCalledOnce());
  await press('Turn off');
  await screen.findByText('Invoice reminders are off.');
  const { rows } = await backend.regions.AU.db.query('select reminder_enabled from profiles where id = $1', [
    owner.id,
  ]);
  expect(rows).toEqual([{ reminder_enabled: false }]);
});

test('nobody is reminded to pay while invoices don’t say how', async () => {
  const changeTiming = await showReminders('reminder_enabled = true, payment_instructions = null');
  await press('Add how your clients pay you');
  expect(changeTiming).toHaveBeenCalledOnce();
  expect(screen.queryByRole('button', { name: 'Turn off' })).toBeNull();
});

test('a new crew member is welcomed until they have read it', async () => {
  setCachedUserId(crew.id);
  await whenAuthCachePersisted();
  const welcome = () => screen.queryByText('Your run in Tavrel');
  const { unmount } = render(<FirstLoginRoleCard role="crew" />);
  vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('Full'));
  await press('Got it');
  await press('Got it'); // what couldn't be kept would come back at the next start anyway
  expect(welcome()).toBeNull();
  unmount();

  render(<FirstLoginRoleCard role="crew" />);
  render(<FirstLoginRoleCard role="office" />);
  await screen.findByText('Your office in Tavrel');
  expect(welcome()).toBeNull();
});

test('an American owner is offered bank feeds once', async () => {
  setRegionConfigInForce(bundledConfig('US'));
  setCachedCountry('US');
  await saveFirstRunValue(owner.id, BANK_OFFER_PART, 'on');
  const { result, rerender } = renderHook(() => useBankFeedOffer(owner.id));
  await waitFor(() => expect(result.current.visible).toBe(true));
  setCachedRole('office');
  rerender();
  expect(result.current.visible).toBe(false);
  setCachedRole('admin');
  act(() => result.current.close('dismiss'));

  expect(result.current.visible).toBe(false);
  const kept = () => storage.get(firstRunKey(owner.id, BANK_OFFER_PART));
  await waitFor(async () => expect(await kept()).toBe('off'));
});

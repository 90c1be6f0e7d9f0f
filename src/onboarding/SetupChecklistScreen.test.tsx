/*
 * Runs the checklist inside a real stack navigator with blank neighbouring screens, so that the
 * current route tells where a tap has led. Each test starts with the owner signed in as admin and
 * no faults, and ends with the tree unmounted and the caches cleared. Registered hosts stand in
 * for the toasts and dialogs, and database writes or injected faults set the scene.
 */
import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AlertsProvider } from '@/app/attention/alertStore';
import { MenuProvider } from '@/app/menu/menu';
import { navigationRef } from '@/app/navigation/ref';
import type { Routes } from '@/app/navigation/routes';
import { __registerDialogHost, __registerToastHost } from '@/core/dialogs';
import { clearAllAuthCaches, setCachedBusinessId, setCachedRole, setCachedUserId } from '@/core/identity';
import { resumeEvents } from '@/core/session';
import { externalPage } from '@/platform/externalPage';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { phoneFrame } from '../../tests/support/phoneFrame.ts';
import { aClient } from '../../tests/support/records.ts';
import { findAndPress } from '../../tests/support/taps.ts';
import { SetupChecklistScreen } from './SetupChecklistScreen';

const backend = freshBackend();
const { owner } = people;
const Stack = createNativeStackNavigator<Routes>();
const Empty = () => null;

/**
 * Starts on Home and then navigates, so that the checklist has a screen to go back to.
 */
async function open() {
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <AlertsProvider>
          <NavigationContainer ref={navigationRef} documentTitle={{ enabled: false }}>
            <Stack.Navigator initialRouteName="Home" screenOptions={{ headerShown: false }}>
              <Stack.Screen name="Home" component={Empty} />
              <Stack.Screen name="Settings" component={Empty} />
              <Stack.Screen name="SetupChecklist" component={SetupChecklistScreen} />
            </Stack.Navigator>
          </NavigationContainer>
        </AlertsProvider>
      </MenuProvider>
    </SafeAreaProvider>,
  );
  await act(async () => navigationRef.navigate('SetupChecklist'));
}

/**
 * The parameters are undefined for a route opened without any, which is why the expected values
 * spell that out.
 */
const place = () => {
  const { name, params } = navigationRef.getCurrentRoute()!;
  return [name, params];
};

beforeEach(async () => {
  backend.faults.reset();
  await signInApp(backend, 'owner');
  setCachedUserId(owner.id);
  // The owner's own user id serves as the business id too.
  setCachedBusinessId(owner.id);
  setCachedRole('admin');
});
afterEach(() => {
  // Unmounts first, so that no mounted screen sees the caches being emptied.
  cleanup();
  clearAllAuthCaches();
});

test('an office member is told that it is the owner’s, and sent back', async () => {
  const told = vi.fn();
  __registerToastHost(({ message }) => told(message));
  // Must come before open(), because the screen checks the role in an effect on mount.
  setCachedRole('office');
  await open();
  await waitFor(() => expect(place()).toEqual(['Home', undefined]));
  expect(told).toHaveBeenCalledExactlyOnceWith(
    'Admin Only — Business settings are only available to the account owner.',
  );
});

test('a return to the app without a signal leaves the list', async () => {
  await open();
  await screen.findByText('Set up payments');
  // The empty pattern matches any request, so the whole backend stays cut off from here on.
  backend.faults.next({}, 'cut', { times: Infinity });
  act(() => resumeEvents._emit('return'));
  // Passes only if the search times out: for 2.5 seconds no failure may take the place of the
  // list.
  await expect(screen.findByText("Couldn't refresh", {}, { timeout: 2500 })).rejects.toThrow();
  screen.getByText('Set up payments');
});

/**
 * Marks the cases that stay on the checklist and open an outside page. The test compares it by
 * identity, so the table must use this very array.
 */
const STRIPE = ['SetupChecklist', undefined];

// The order of the answers depends on the country: card is choice 1 in the US and choice 0
// elsewhere. The lower-case 'us' checks that the stored country is normalized.
test.each([
  ['us', 0, ['Settings', { section: 'payments' }]],
  ['us', 1, STRIPE],
  ['UK', 0, STRIPE],
  ['UK', 1, ['Settings', { section: 'payments', focusBank: true }]],
] as const)('in %s, choice %i of how to be paid leads there', async (country, choice, expected) => {
  await backend.regions.AU.db.query('update profiles set country = $1 where id = $2', [country, owner.id]);
  __registerDialogHost(async () => choice);
  const page = vi.spyOn(externalPage, 'prepare').mockReturnValue();
  await open();
  await findAndPress('Set up payments');
  // The route is the checklist from the start, so checking it alone would pass before the tap had
  // any effect.
  if (expected === STRIPE) await waitFor(() => expect(page).toHaveBeenCalledOnce());
  await waitFor(() => expect(place()).toEqual(expected));
  page.mockRestore();
});

test('a way to be paid that was set up in the settings counts on the way back', async () => {
  // Outside the US, choice 1 is the bank transfer, which opens the settings.
  __registerDialogHost(async () => 1);
  await open();
  await findAndPress('Set up payments');
  await waitFor(() => expect(place()[0]).toBe('Settings'));
  // Writes the bank details straight to the profile, as if saved in the settings. Only the reload
  // on coming back can make the list show the next step.
  await backend.regions.AU.db.query(
    `update profiles set show_bank_on_invoices = true, bank_bsb = '062-000', bank_account = '12345678'
     where id = $1`,
    [owner.id],
  );
  act(() => navigationRef.goBack());
  await screen.findByRole('heading', { name: 'Add card payments' });
});

test('says when it can’t tell what is open, and what was put off is gone', async () => {
  await backend.insert('clients', [aClient()]);
  // Only the next request for clients fails, so Retry gets through.
  backend.faults.next({ path: '/rest/v1/clients' }, { status: 500, body: {} });
  await open();
  await screen.findByText("Couldn't refresh");
  await findAndPress('Retry');
  // Hiding this one item empties the list, so the message that all is set up follows.
  await findAndPress('Hide for 7 days');
  await screen.findByText("You're all set up");
});

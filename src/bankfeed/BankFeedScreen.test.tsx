/*
 * Opens the bank feed screen in a real stack, with Home below it and an empty payments screen to
 * land on, and checks which links stay, lead on or go back. The tests set the signed-in member and
 * the region first, then open the screen and read either the stack's routes or the drawn text.
 * Bank answers come from spies, while the screen and its gate run their own code.
 */
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MenuProvider } from '@/app/menu/menu';
import type { Routes } from '@/app/navigation/routes';
import { getRegion } from '@/core/backend/state';
import {
  setCachedCountry,
  setCachedMemberPermissions,
  setCachedRole,
  setCachedUserId,
} from '@/core/identity';
import { aBankConnection } from '../../tests/support/banks';
import { phoneFrame } from '../../tests/support/phoneFrame';
import { findAndPress, press } from '../../tests/support/taps';
import { BankFeedScreen } from './BankFeedScreen';
import { reconcileBankConnections } from './connections/connectionsData';
import { linkBank } from './connections/linkBank';
import { resetConnectedBanksCache } from './connections/useConnectedBanks';

// With `spy`, these modules keep their real code, and a test can still override single exports, as
// `getRegion` and `linkBank` are below.
vi.mock('@/core/backend/state', { spy: true });
vi.mock('./connections/connectionsData', { spy: true });
vi.mock('./connections/linkBank', { spy: true });

const Stack = createNativeStackNavigator<Routes>();
const navigation = createNavigationContainerRef<Routes>();
const Empty = () => null;

function open(params: Routes['BankFeed']) {
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <NavigationContainer ref={navigation}>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen name="Home" component={Empty} />
            <Stack.Screen name="JobHistory" component={Empty} />
            <Stack.Screen name="BankFeed" component={BankFeedScreen} />
          </Stack.Navigator>
        </NavigationContainer>
      </MenuProvider>
    </SafeAreaProvider>,
  );
  // Home is the first route, so the bank feed has a screen to go back to. `act` flushes the effect
  // that replaces the route, which is why a test can read `routes()` right after.
  act(() => navigation.navigate('BankFeed', params));
}
/**
 * The navigator's generated route keys are left out, so whole stacks can be compared.
 */
const routes = () => navigation.getRootState()!.routes.map(({ name, params }) => ({ name, params }));

function signIn(role: string, region: 'AU' | 'US', canSeeFinances = true) {
  vi.mocked(getRegion).mockReturnValue(region);
  setCachedUserId('me');
  setCachedRole(role);
  setCachedCountry(region);
  setCachedMemberPermissions({ canSeePay: true, canSeeFinances });
}

beforeEach(() => {
  // The cache outlives a mounted card, so banks from one test would show up in the next.
  resetConnectedBanksCache();
  vi.mocked(reconcileBankConnections).mockResolvedValue([]);
});
afterEach(cleanup);

// A focus of exactly 100 characters still passes. At 101 it is dropped whole, not cut, and the tab
// opens without it.
test.each([
  ['no focus', undefined, { tab: 'payments' }],
  ['the longest focus', { focus: 'x'.repeat(100) }, { tab: 'payments', focus: 'x'.repeat(100) }],
  ['too long a focus', { focus: 'x'.repeat(101) }, { tab: 'payments' }],
])('with %s the payments tab takes its place', (_case, params, expected) => {
  signIn('admin', 'AU');
  open(params);
  expect(routes()).toEqual([{ name: 'Home' }, { name: 'JobHistory', params: expected }]);
});

test('the office sees the American sample in Australia too, until it may not see the finances', async () => {
  signIn('office', 'AU');
  open({ entry: 'sample' });
  press('Look around on my own');
  screen.getByText('The business owner can connect a bank to see real payments.');
  expect(reconcileBankConnections).not.toHaveBeenCalled();

  // Losing the finances while the screen is open turns `mayOpen` false, and the gate's effect then
  // goes back to Home.
  act(() => setCachedMemberPermissions({ canSeePay: true, canSeeFinances: false }));
  await waitFor(() => expect(routes()).toEqual([{ name: 'Home' }]));
});

test('connections that can’t be read hide the sample, and are read again', async () => {
  signIn('admin', 'US');
  // This answer serves the first read. Retry then gets the empty list from `beforeEach`, which
  // lets the sample show.
  vi.mocked(reconcileBankConnections).mockResolvedValueOnce(null);
  open({ entry: 'sample' });
  screen.getByLabelText(/^Loading/);
  await findAndPress('Retry');
  await findAndPress('Start walkthrough');
  screen.getByText('1 of 8');
});

test('a bank that is linked during the walkthrough ends it', async () => {
  signIn('admin', 'US');
  open({ entry: 'sample' });
  await findAndPress('Start walkthrough');
  vi.mocked(linkBank).mockResolvedValue({ ok: true, connections: [aBankConnection()], added: 0 });
  press('Link your bank');
  await screen.findByText('Linked bank accounts (1)');
  expect(screen.queryByText(/of 8$|^SAMPLE DATA$/)).toBeNull();
});

test('the sample’s notice leads past the intro, and the tour leaves out a step that has nothing to show', async () => {
  signIn('admin', 'US');
  open({ focus: 'featured' });
  await findAndPress('Show me around again');
  for (const line of ['ZELLE FROM MARISOL TORRES', 'MOBILE DEPOSIT'])
    press('Confirm', within(screen.getByRole('group', { name: line })));
  // With both lines confirmed, step 4 is passed over, yet the total stays at 8: the counter goes
  // 2, 3, 5.
  for (const step of [2, 3, 5]) {
    press('Next');
    screen.getByText(`${step} of 8`);
  }
});

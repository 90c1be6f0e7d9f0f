/*
 * Tests the header inside a real navigator, with the real menu and alert providers around it.
 * `open` mounts a few tiny screens and publishes the given alerts, and the tests then tap buttons
 * by their accessible names and look at the open routes or the text. Roles and permissions are set
 * through the identity cache, which outlives a single test and is therefore emptied after each.
 * The last test runs the payments hook on its own, without a navigator.
 */
import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, renderHook, screen, within } from '@testing-library/react';
import { type ReactNode, useEffect } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, test, vi } from 'vitest';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import { clearAllAuthCaches, setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { isSetupItemDismissed } from '../firstRun/checklist';
import { button } from '../../../tests/support/taps.ts';
import { AlertsProvider, type AttentionAlert, useAlerts } from '../attention/alertStore';
import { MenuProvider } from '../menu/menu';
import { navigationRef } from '../navigation/ref';
import type { RouteName, Routes, ScreenProps } from '../navigation/routes';
import { useAlertDate, usePaymentAlertRoute } from './alertNavigation';
import { AppHeader } from './AppHeader';

// Unmounts first, so that no mounted header is left to react when the caches are emptied.
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

/**
 * The fields given come last and override the defaults, among them the target and whether the
 * alert can be dismissed.
 */
const alert = (key: AttentionAlert['key'], fields: Partial<AttentionAlert> = {}): AttentionAlert => ({
  key,
  title: `About ${key}`,
  target: { screen: 'Clients' },
  dismissable: false,
  ...fields,
});

const Stack = createNativeStackNavigator<Routes>();
const Clients = () => <AppHeader title="Clients" />;
const Home = () => <AppHeader title="Tavrel" />;
const Settings = () => <AppHeader showBack />;

/**
 * Its button moves to another day by hand, which gives an alert something to bring back.
 */
function OperatorHome({ route }: ScreenProps<'OperatorHome'>) {
  const [day, setDay] = useAlertDate(route.params?.date, route.params?.attentionEvent);
  return (
    <>
      <AppHeader title="My Run" />
      <button onClick={() => setDay('2025-01-01')}>Day {day}</button>
    </>
  );
}

/**
 * Puts alerts into the store from inside the provider. The effect depends on the array itself, so
 * `alerts` must stay the same object between renders; a new array each time would undo a
 * dismissal.
 */
function Published({ alerts, children }: { alerts: AttentionAlert[]; children: ReactNode }) {
  const { setAlerts } = useAlerts();
  useEffect(() => setAlerts(alerts), [setAlerts, alerts]);
  return children;
}

/**
 * Waits inside `act`, so that the effects which publish the alerts and start the refresh have run
 * before a test goes on. The container gets the app's own `navigationRef`, because the header
 * navigates through it.
 */
async function open(first: RouteName, alerts: AttentionAlert[] = []) {
  await act(async () =>
    render(
      <SafeAreaProvider initialMetrics={phoneFrame}>
        <MenuProvider>
          <AlertsProvider>
            <Published alerts={alerts}>
              <NavigationContainer ref={navigationRef} documentTitle={{ enabled: false }}>
                <Stack.Navigator initialRouteName={first} screenOptions={{ headerShown: false }}>
                  <Stack.Screen name="Home" component={Home} />
                  <Stack.Screen name="Clients" component={Clients} />
                  <Stack.Screen name="Settings" component={Settings} />
                  <Stack.Screen name="OperatorHome" component={OperatorHome} />
                </Stack.Navigator>
              </NavigationContainer>
            </Published>
          </AlertsProvider>
        </MenuProvider>
      </SafeAreaProvider>,
    ),
  );
}

const tap = (name: string | RegExp) => act(async () => fireEvent.click(button(name)));
/**
 * The names of the open screens from the bottom up. It needs a mounted container, as there is no
 * root state before that.
 */
const openRoutes = () => navigationRef.getRootState()!.routes.map(({ name }) => name);

test('the way home and back leaves no screens behind', async () => {
  await open('Home');
  await act(async () => navigationRef.navigate('Clients'));
  await tap('Home');
  // Home must be returned to, not opened a second time, which would give Home, Clients, Home.
  expect(openRoutes()).toEqual(['Home']);
  await tap('Settings');
  expect(openRoutes()).toEqual(['Home', 'Settings']);
  expect(screen.queryByRole('button', { name: /^Menu/ })).toBeNull();
  await tap('Back');
  expect(openRoutes()).toEqual(['Home']);
});

// The same button leads elsewhere by role: `headerHomeRoute` gets the answer of `isOperator()` at
// the moment of the tap.
test('crew members come home to their run', async () => {
  setCachedRole('operator');
  await open('Clients');
  await tap('Home');
  expect(navigationRef.getCurrentRoute()?.name).toBe('OperatorHome');
});

test('each tap on an alert brings back its day', async () => {
  const params = { date: '2025-04-07' };
  await open('OperatorHome', [alert('not_done', { target: { screen: 'OperatorHome', params } })]);
  // The second round is the one that matters. Its date equals the one the screen already has in
  // its params, so nothing but the new tap number can move the day from 2025-01-01 back to
  // 2025-04-07.
  for (const _tap of ['first', 'second']) {
    await tap(/^Day/);
    expect(button(/^Day/).textContent).toBe('Day 2025-01-01');
    await tap(/^Alerts/);
    await tap('About not_done');
    await screen.findByText('Day 2025-04-07');
  }
});

// In the first case the bell shows 3, not 3 + 2 = 5, since the declined payments are already among
// those owed. In the second, 7 + 3 = 10 is past the limit of 9.
test.each([
  ['a declined payment counts once', [alert('owed', { count: 3 }), alert('declined', { count: 2 })], '3'],
  ['many', [alert('quotes', { count: 7 }), alert('not_done', { count: 3 })], '9+'],
  ['nothing', [], ''],
])('the bell counts %s', async (_case, alerts, expected) => {
  await open('Home', alerts);
  // Looks for text that starts with a digit. Without a badge there is none, and joining the empty
  // list gives the empty text expected in the last case.
  const texts = within(button(/^Alerts/)).queryAllByText(/^\d/);
  expect(texts.map((text) => text.textContent).join()).toBe(expected);
});

test('an office member loses sight of money with the right to it', async () => {
  setCachedRole('office');
  await open('Home', [alert('owed'), alert('quotes')]);
  await tap(/^Alerts/);
  expect(button('About owed')).toBeTruthy();
  // Changes the permission while the sheet is open, so the row has to go without the sheet being
  // opened again.
  act(() => setCachedMemberPermissions({ canSeePay: true, canSeeFinances: false }));
  expect(screen.queryByText('About owed')).toBeNull();
  expect(button('About quotes')).toBeTruthy();
});

test('a reminder that is put off leaves the list at once', async () => {
  // The alert has neither an id nor visit ids, so dismissing it takes the path of the setup step.
  await open('Home', [alert('payments_setup', { dismissable: true })]);
  await tap(/^Alerts/);
  await tap('Dismiss reminder');
  expect(screen.getByText('Nothing needs you right now.')).toBeTruthy();
  expect(openRoutes()).toEqual(['Home']);
  // The row goes before the dismissal is stored, so this has to be waited for.
  await vi.waitFor(async () => expect(await isSetupItemDismissed('connect_stripe')).toBe(true));
});

test('payments open once for each tap on their alert', () => {
  const openPayments = vi.fn();
  const initialProps: { tab?: string; event?: string } = { tab: 'payments', event: '1' };
  // Both callbacks are new functions on each render, so the hook's effect runs each time. What
  // stops a second opening is the event it remembers, and that is what the repeated '1' checks.
  const { rerender } = renderHook(
    ({ tab, event }) => usePaymentAlertRoute(tab, event, () => openPayments(), vi.fn()),
    { initialProps },
  );
  rerender({ tab: 'payments', event: '1' });
  expect(openPayments).toHaveBeenCalledTimes(1);
  rerender({ tab: 'payments', event: '2' });
  expect(openPayments).toHaveBeenCalledTimes(2);
  // Rendering without a tab makes the hook forget the last event. The next visit has no event
  // number and counts as 'direct', which makes the third opening.
  rerender({});
  rerender({ tab: 'payments' });
  expect(openPayments).toHaveBeenCalledTimes(3);
});

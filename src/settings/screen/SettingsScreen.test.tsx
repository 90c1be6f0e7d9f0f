import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Fault } from '../../../local/faults.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setBusiness } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import { aClient } from '../../../tests/support/records.ts';
import { settledRequests } from '../../../tests/support/requests.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { MenuProvider } from '@/app/menu/menu';
import { navigationRef } from '@/app/navigation/ref';
import type { Routes } from '@/app/navigation/routes';
import { __registerDialogHost } from '@/core/dialogs';
import { setCachedBusinessId, setCachedRole } from '@/core/identity';
import { pause } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { SettingsScreen } from './SettingsScreen';
import { settingsStore } from './store';

const backend = freshBackend();
const phone = freshPhone(backend);

beforeEach(() => setCachedRole('admin'));
afterEach(async () => {
  cleanup();
  // Settings that are still being saved would be there for the next test.
  await waitFor(() => expect(settingsStore().get().row).toBeNull());
});

const Stack = createNativeStackNavigator<Routes>();

async function open(params?: Routes['Settings']) {
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <NavigationContainer ref={navigationRef} documentTitle={{ enabled: false }}>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen name="Home" component={() => null} />
            <Stack.Screen name="Settings" component={SettingsScreen} />
            <Stack.Screen name="SetupChecklist" component={() => null} />
          </Stack.Navigator>
        </NavigationContainer>
      </MenuProvider>
    </SafeAreaProvider>,
  );
  await goTo(params);
}

const goTo = (params?: Routes['Settings']) => act(async () => navigationRef.navigate('Settings', params));
const goBack = () => act(async () => navigationRef.goBack());
const shows = (title: string) => screen.findByRole('heading', { name: title });

test('settings open with as many requests for many clients as for one, and read none of them', async () => {
  async function asked() {
    backend.faults.reset();
    await open();
    await shows('Settings');
    // The title appears before the last request is sent.
    const requests = await settledRequests(backend);
    cleanup();
    return requests.map(({ method, path }) => `${method} ${path}`).sort();
  }
  await backend.insert('clients', [aClient()]);
  const forOne = await asked();
  await backend.insert(
    'clients',
    Array.from({ length: 1100 }, () => aClient()),
  );
  expect(await asked()).toEqual(forOne);
  expect(forOne.filter((request) => /clients/.test(request))).toEqual(['HEAD /rest/v1/clients']);
});

test('a link opens its view, each time, and the way back leads to the list first', async () => {
  await open({ section: 'payments', focusBank: true });
  await shows('Bank details and tax');
  await goBack();
  await shows('Settings');
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'spanish' } });
  await vi.waitFor(() => expect(screen.queryByText('Team')).toBeNull());
  await findAndPress(/^Language\./);
  await shows('Language');
  await goBack();
  await screen.findByRole('button', { name: /^Language\./ });
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'spanish');

  await goTo({ section: 'bankfeeds' });
  await shows('Settings');
  await goTo({ section: 'payments', focusBank: true });
  await shows('Bank details and tax');
  await goBack();
  expect(await screen.findByRole('textbox')).toHaveProperty('value', '');
  await goBack();
  expect(navigationRef.getCurrentRoute()?.name).toBe('Home');
});

test('what was typed is saved at once when the phone is locked, as the app may not come back', async () => {
  await open({ section: 'payments', focusBank: true });
  await shows('Bank details and tax');
  await waitFor(() => expect(settingsStore().get().row).not.toBeNull());
  fireEvent.change(screen.getByRole('textbox', { name: 'Account #' }), { target: { value: '12345678' } });
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  onTestFinished(() => visibility.mockRestore());
  act(() => void document.dispatchEvent(new Event('visibilitychange')));
  await waitFor(() => expect(settingsStore().isDirty()).toBe(false), { timeout: 1500 });
  const { rows } = await backend.regions.AU.db.query('select bank_account from profiles where id = $1', [
    people.owner.id,
  ]);
  expect(rows).toEqual([{ bank_account: '12345678' }]);
});

test('the steps of the setup that the owner takes from here are gone on the way back', async () => {
  await setBusiness(backend, { stripe_account_id: null, stripe_onboarded: false });
  await open();
  await findAndPress(new RegExp(t('phase9.getStarted')));
  await vi.waitFor(() => expect(navigationRef.getCurrentRoute()?.name).toBe('SetupChecklist'));
  await setBusiness(backend, { stripe_account_id: 'acct_fern', stripe_onboarded: true });
  await backend.insert('clients', [aClient()]);
  await goBack();
  await vi.waitFor(() => expect(screen.queryByText(t('phase9.getStarted'))).toBeNull());
});

test('from a view, other ways than back leave the settings', async () => {
  await open({ section: 'team' });
  await shows('Team');
  await act(async () => navigationRef.navigate('Home', undefined, { pop: true }));
  expect(navigationRef.getCurrentRoute()?.name).toBe('Home');
});

test('the way back from a view first leaves the field in use, which puts right what was typed', async () => {
  await setBusiness(backend, { stripe_onboarded: true, default_autopay_limit: 200 });
  await open({ section: 'paid' });
  const limit = await screen.findByLabelText(t('settings.autopayLimit'));
  act(() => limit.focus());
  fireEvent.change(limit, { target: { value: '30' } });
  press('Back');
  await shows('Settings');
  await vi.waitFor(async () => {
    const { rows } = await backend.regions.AU.db.query(
      'select default_autopay_limit::int as limit from profiles where id = $1',
      [people.owner.id],
    );
    expect(rows).toEqual([{ limit: 50 }]);
  });
});

test('so does a link from one view to another', async () => {
  await setBusiness(backend, { stripe_onboarded: false, bank_account: '', reminder_operator_notify_day: 14 });
  await open({ section: 'invoicing' });
  const day = await screen.findByLabelText(t('settings.notifyMeWhenUnpaidLabel'));
  act(() => day.focus());
  fireEvent.change(day, { target: { value: '120' } });
  await findAndPress(t('howToPay.addHowClientsPay'));
  await shows('Bank details and tax');
  await vi.waitFor(async () => {
    const { rows } = await backend.regions.AU.db.query(
      'select reminder_operator_notify_day as day from profiles where id = $1',
      [people.owner.id],
    );
    expect(rows).toEqual([{ day: 90 }]);
  });
});

test.each<[string, Fault, TextKey]>([
  ['without a network', 'cut', 'settings.offlinePaused'],
  ['by a server that fails', { status: 500, body: {} }, 'settings.couldNotLoad'],
])('settings that can’t be loaded %s say so, and show no default as what is set', async (_, fault, words) => {
  await setBusiness(backend, { stripe_onboarded: true });
  const outage = backend.faults.next({ path: '/rest/v1/profiles' }, fault, { times: Infinity });
  await open();
  await screen.findByText(t(words));
  await findAndPress('Getting paid');
  await shows('Getting paid');
  screen.getByText(t(words));
  expect(screen.queryByRole('switch')).toBeNull();
  expect(phone.toasts).toEqual([]);
  outage.release();
  press(t('common.retry'));
  await waitFor(() => expect(screen.queryByText(t(words))).toBeNull());
  press('Back');
  await screen.findByRole('button', { name: /^Getting paid\. Stripe connected/ });
});

test('a search that finds nothing leads to help', async () => {
  await open();
  await shows('Settings');
  // "restart" belongs to a row that is shown only while an update waits.
  for (const value of ['my bank', 'restart']) {
    fireEvent.change(screen.getByRole('textbox'), { target: { value } });
    await screen.findByText(t('settings.noMatches'));
    press(t('invoices.clearSearch'));
    await waitFor(() => expect(screen.queryByText(t('settings.noMatches'))).toBeNull());
  }
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'my bank' } });
  await screen.findByText(t('settings.noMatches'));
  expect(screen.queryByText('Money')).toBeNull();
  screen.getByRole('button', { name: 'Sign out' });
  press(t('invoices.clearSearch'));
  screen.getByRole('button', { name: /^Getting paid/ });
});

test('a second tap on “Sign out”, while the last edit is still being saved, doesn’t ask twice', async () => {
  const ask = vi.fn().mockResolvedValue(false);
  __registerDialogHost(ask);
  await open();
  await waitFor(() => expect(settingsStore().get().row).not.toBeNull());
  const saving = { method: 'PATCH', path: '/rest/v1/profiles' };
  const line = backend.faults.next(saving, 'stall');
  act(() => settingsStore().editProfile((old) => ({ ...old, phone: '0400 000 000' })));
  press('Sign out');
  press('Sign out');
  await vi.waitFor(() => expect(backend.faults.requests(saving)).toHaveLength(1));
  line.release();
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  await pause(50);
  expect(ask).toHaveBeenCalledOnce();
});

test('a log is sent to our team, also without a ticket', async () => {
  __registerDialogHost(async () => true);
  const tickets = () =>
    backend.regions.AU.db.query('select user_id, type from support_tickets').then(({ rows }) => rows);
  await open();
  await findAndPress('Send Debug Report');
  await vi.waitFor(() => expect(phone.toasts).toContain(t('settings.reportSent')));
  expect(await tickets()).toEqual([{ user_id: people.owner.id, type: 'debug_log' }]);

  setCachedBusinessId(null);
  backend.faults.next({ path: /send-debug-report/ }, { status: 500, body: {} });
  await findAndPress('Send Debug Report');
  await vi.waitFor(() => expect(phone.toasts).toContain(t('settings.uploadFailedRetry')));
  expect(await tickets()).toHaveLength(1);
});

test('who has become an office member is sent back', async () => {
  setCachedRole('office');
  await open();
  await vi.waitFor(() => expect(navigationRef.getCurrentRoute()?.name).toBe('Home'));
  expect(phone.toasts).toContain(t('settings.adminOnlyBody'));
});

import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { cleanup, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import { aClient } from '../../../tests/support/records.ts';
import '../../../tests/support/screens.ts';
import { press } from '../../../tests/support/taps.ts';
import { navigationRef } from '@/app/navigation/ref';
import type { Routes } from '@/app/navigation/routes';
import { setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { type Help, HelpContext } from '@/app/help/help';
import { fetchFeatureStatuses } from './featureStatusData';
import { WhatCanTavrelDoScreen } from './WhatCanTavrelDoScreen';

const backend = freshBackend();
const phone = freshPhone(backend);
const { id: user_id } = people.owner;
const sql = (text: string) => backend.regions.AU.db.query(text, [user_id]);
const openHelp = vi.fn();

beforeEach(() => setCachedRole('admin'));
afterEach(cleanup);

const Stack = createNativeStackNavigator<Routes>();

async function open() {
  const help = { supportUnread: 0, openHelp } as Partial<Help> as Help;
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <HelpContext value={help}>
        <NavigationContainer ref={navigationRef} documentTitle={{ enabled: false }}>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen name="WhatCanTavrelDo" component={WhatCanTavrelDoScreen} />
            <Stack.Screen name="Settings" component={() => null} />
          </Stack.Navigator>
        </NavigationContainer>
      </HelpContext>
    </SafeAreaProvider>,
  );
  await screen.findByText('What Can Tavrel Do?');
}

const cards = () => screen.getAllByText(/^(Active|Set up|Coming soon)$/).length;

test('a feature is in use once the business has records of it that count', async () => {
  const clients = Array.from({ length: 5 }, () => aClient());
  const [paused, revoked] = clients.map(({ id }) => id);
  await backend.insert('clients', [...clients, aClient({ archived: true })]);
  const card = { merchant_id: user_id, platform_customer_id: 'cus_1', platform_payment_method_id: 'pm_1' };
  await backend.insert('payment_authorities', [
    { ...card, client_id: paused!, is_paused: true, mandate_status: 'active' },
    { ...card, client_id: revoked!, is_paused: false, mandate_status: 'revoked' },
  ]);
  const accountant = { user_id, accountant_email: 'pat@books.example' };
  await backend.insert('accountant_links', [{ ...accountant, revoked_at: '2025-01-06T08:00Z' }]);
  await sql('update business_members set is_active = false where business_id = $1 and user_id <> $1');
  await sql('update profiles set stripe_onboarded = false, briefing_enabled = false where id = $1');
  const byRecords = {
    morningBriefing: 'setup',
    autoPay: 'setup',
    partnerCC: 'setup',
    stripePayments: 'setup',
    accountantPortal: 'setup',
    importClients: 'setup',
    crewMode: 'setup',
  };
  expect(await fetchFeatureStatuses()).toMatchObject(byRecords);

  await backend.insert('clients', [aClient({ cc_email: 'partner@mail.example' })]);
  await sql(
    `update payment_authorities set mandate_status = 'active', is_paused = false where merchant_id = $1`,
  );
  await backend.insert('accountant_links', [accountant]);
  await sql('update business_members set is_active = true where business_id = $1');
  await sql('update profiles set stripe_onboarded = true, briefing_enabled = true where id = $1');
  expect(await fetchFeatureStatuses()).toMatchObject(
    Object.fromEntries(Object.keys(byRecords).map((key) => [key, 'active'])),
  );
});

test('clients are counted, not read', async () => {
  await open();
  const asked = backend.faults.requests({ path: /^\/rest/ });
  expect(asked.filter(({ method }) => method === 'HEAD')).toHaveLength(5);
  expect(asked.filter(({ method }) => method === 'GET').map(({ path }) => path)).toEqual([
    '/rest/v1/profiles',
  ]);
});

test('each member sees what is theirs', async () => {
  await open();
  expect(cards()).toBe(21);
  cleanup();
  await phone.signIn('office');
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: true, canSeeFinances: true });
  await open();
  expect(cards()).toBe(15);
});

test('a card leads to its feature, and says how to set it up while it isn’t in use', async () => {
  await sql('update profiles set briefing_enabled = false where id = $1');
  await open();
  expect(screen.queryByRole('button', { name: /^Optimise Week/ })).toBeNull();
  press(/^Help Assistant.*(?<!Open chat)$/s);
  expect(openHelp).toHaveBeenCalledWith('assistant');
  press(/^Morning Briefing.*Enable in Settings/s);
  expect(navigationRef.getCurrentRoute()).toMatchObject({ name: 'Settings', params: { section: 'alerts' } });
});

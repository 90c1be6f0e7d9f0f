import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { offlinePhone } from '../../../tests/support/offlinePhone.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import { aJob } from '../../../tests/support/records.ts';
import '../../../tests/support/screens.ts';
import { findAndPress } from '../../../tests/support/taps.ts';
import { MenuProvider } from '@/app/menu/menu';
import type { Routes } from '@/app/navigation/routes';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { getCachedHasOperators, setCachedRole } from '@/core/identity';
import { TeamManagementScreen } from './TeamManagementScreen';

const backend = freshBackend();
const phone = offlinePhone(backend);
const { crew, office } = people;

beforeEach(() => setCachedRole('admin'));
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const Stack = createNativeStackNavigator<Routes>();

const open = () =>
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <DialogProvider>
        <MenuProvider>
          <NavigationContainer>
            <Stack.Navigator screenOptions={{ headerShown: false }}>
              <Stack.Screen name="TeamManagement" component={TeamManagementScreen} />
            </Stack.Navigator>
          </NavigationContainer>
        </MenuProvider>
      </DialogProvider>
    </SafeAreaProvider>,
  );

async function member(who: PersonName): Promise<Row<'business_members'>> {
  const { rows } = await backend.regions.AU.db.query('select * from business_members where user_id = $1', [
    people[who].id,
  ]);
  return rows[0];
}
const type = async (label: string, value: string) =>
  fireEvent.change(await screen.findByLabelText(label, { selector: 'input' }), { target: { value } });
const agree = async (name: string) =>
  fireEvent.click(within(await screen.findByRole('dialog', { name: /\?$/ })).getByRole('button', { name }));

test('a rate is read from what was typed, and a colour is made dark enough', async () => {
  open();
  await findAndPress(/^Cora Hedge/);
  await findAndPress(/^Set hourly rate/);
  await type('Hourly Rate', 'thirty');
  await findAndPress('Save Rate');
  await screen.findByText('Enter a valid number.');
  await type('Hourly Rate', '12.5 an hour');
  await findAndPress('Save Rate');
  await screen.findByText('Crew · $12.5/hr');

  await findAndPress(/^Cora Hedge/);
  await findAndPress(/^Change colour/);
  fireEvent.click(await screen.findByRole('radio', { name: 'Custom Hex' }));
  await type('Custom Hex', '#FFF');
  await findAndPress('Save Colour');
  await screen.findByText('Enter a 6-digit hex like #2563EB.');
  await type('Custom Hex', '#FFFFFF');
  await findAndPress('Save Colour');
  await waitFor(async () =>
    expect(await member('crew')).toMatchObject({ hourly_rate: '12.5', color: '#9d9d9d' }),
  );
});

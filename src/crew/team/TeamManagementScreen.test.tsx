import {
  createNavigationContainerRef,
  NavigationContainer,
  type NavigationContainerRefWithCurrent,
} from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import '../../../tests/support/screens.ts';
import { findAndPress } from '../../../tests/support/taps.ts';
import { MenuProvider } from '@/app/menu/menu';
import type { Routes } from '@/app/navigation/routes';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { setCachedRole } from '@/core/identity';
import { TeamManagementScreen } from './TeamManagementScreen';

const backend = freshBackend();
const phone = freshPhone(backend);
const { crew, office } = people;

beforeEach(() => setCachedRole('admin'));
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const Stack = createNativeStackNavigator<Routes>();

const open = (ref?: NavigationContainerRefWithCurrent<Routes>) =>
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <DialogProvider>
        <MenuProvider>
          <NavigationContainer
            ref={ref}
            initialState={{ routes: [{ name: 'Calendar' }, { name: 'TeamManagement' }] }}
          >
            <Stack.Navigator screenOptions={{ headerShown: false }}>
              <Stack.Screen name="Calendar">{() => null}</Stack.Screen>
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

test('the office is sent back to where it came from', async () => {
  await phone.signIn('office');
  setCachedRole('office');
  const navigation = createNavigationContainerRef<Routes>();
  open(navigation);
  await screen.findByText('Team management is only available to the account owner.');
  await waitFor(() => expect(navigation.getCurrentRoute()?.name).toBe('Calendar'));
});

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

test('a new rate holds from today, or for all hours when the old one was mistyped', async () => {
  const rates = async () => {
    const { hourly_rate, past_rates } = await member('crew');
    return [Number(hourly_rate), past_rates];
  };
  async function setRate(rate: string, from: string) {
    open();
    await findAndPress(/^Cora Hedge/);
    await findAndPress(/^Set hourly rate/);
    await type('Hourly Rate', rate);
    await findAndPress('Save Rate');
    await findAndPress(from);
    await screen.findByText(`Crew · $${rate}/hr`);
    cleanup();
  }
  await backend.regions.AU.db.query(
    'update business_members set hourly_rate = 30, past_rates = null where user_id = $1',
    [crew.id],
  );
  await setRate('32', 'From today');
  await setRate('33', 'From today');
  const { rows } = await backend.regions.AU.db.query('select private.today_of($1)::text as today', [
    people.owner.id,
  ]);
  expect(await rates()).toEqual([33, [{ until: rows[0].today, rate: 30 }]]);
  await setRate('31', 'For all hours, also past ones');
  expect(await rates()).toEqual([31, []]);
});

const tomorrow = getBusinessDateOffset(getBusinessToday(), 1);
const yesterday = getBusinessDateOffset(getBusinessToday(), -1);

/** What the backend has pushed to a member's phone. */
async function pushesTo(who: PersonName) {
  const { rows } = await backend.regions.AU.db.query('select token from push_tokens where user_id = $1', [
    people[who].id,
  ]);
  const sent = backend.regions.AU.outbox
    .list()
    .filter(({ kind, to }) => kind === 'push' && to === rows[0].token);
  return sent.map(({ subject, body }) => `${subject}: ${body}`);
}

beforeAll(() =>
  backend.regions.AU.db.query(`update profiles set push_token = 'ExponentPushToken[cora]' where id = $1`, [
    crew.id,
  ]),
);

test('all work that is still nobody’s goes to one member, who hears how much it is', async () => {
  const [first] = await Promise.all([
    phone.job({ scheduled_date: tomorrow }),
    phone.job({ scheduled_date: tomorrow }),
    phone.job({ scheduled_date: tomorrow }),
    phone.job({ scheduled_date: tomorrow, archived: true }),
    phone.job({ scheduled_date: yesterday }),
  ]);
  open();
  await findAndPress('Assign 3 Unassigned Jobs');
  expect(screen.queryByRole('button', { name: 'Omar Desk' })).toBeNull(); // works in the office
  await phone.elsewhere(first.id, { assigned_to: people.owner.id });
  await findAndPress('Cora Hedge');
  backend.faults.next({ path: '/rest/v1/rpc/assign_unassigned_jobs' }, 'cut');
  await agree('Assign');
  await screen.findByText('2 jobs assigned to Cora Hedge.');
  await waitFor(async () =>
    expect(await pushesTo('crew')).toEqual(['Jobs assigned to you: 2 jobs assigned to you.']),
  );
  expect(screen.queryByRole('button', { name: /^Assign \d/ })).toBeNull();
});

test('work that was given away on a weak signal counts, although no answer came', async () => {
  const job = await phone.job({ scheduled_date: tomorrow });
  open();
  await findAndPress('Assign 1 Unassigned Job');
  await findAndPress('Cora Hedge');
  backend.faults.next({ path: '/rest/v1/rpc/assign_unassigned_jobs' }, 'lost-answer');
  await agree('Assign');
  await screen.findByText('1 job assigned to Cora Hedge.');
  expect(await phone.read(job.id)).toMatchObject({ assigned_to: crew.id });
});

test('a member whose adding was never confirmed is there once', async () => {
  open();
  await findAndPress('Add Team Member');
  await type('Their Name', 'Kit ');
  await type('Password', ' kit-pass-1');
  backend.faults.next({ path: '/functions/v1/create-operator' }, 'lost-answer');
  await findAndPress('Create Account');
  await screen.findByText(/^Could not confirm whether this member was added/);
  await findAndPress('Create Account');
  await screen.findByText('A team member with this name already exists. Use a different name.');

  await type('Their Name', 'Max');
  await type('Hourly Rate (optional)', '30');
  await findAndPress('Create Account');
  const card = await screen.findByRole('dialog', { name: 'Max is ready' });
  expect(within(card).getByText('kit-pass-1')).toBeDefined();
  await waitFor(() =>
    expect(screen.getAllByText(/^(Kit|Max)$/).map((name) => name.textContent)).toEqual(['Kit', 'Max', 'Max']),
  );
  expect(screen.getByText('Crew · $30/hr')).toBeDefined();
});

test('a refused password is told, and stays to be corrected, but not for another member', async () => {
  open();
  await findAndPress(/^Cora Hedge/);
  await findAndPress(/^Reset password/);
  await type('New password', 'for-cora-1');
  await findAndPress('Close');
  await findAndPress(/^Omar Desk/);
  await findAndPress(/^Reset password/);
  expect(await screen.findByLabelText('New password')).toHaveProperty('value', '');
  await type('New password', ' short ');
  await findAndPress('Update Password');
  await screen.findByText('Password must be at least 8 characters.');
  await type('New password', ' leaked-pass ');
  backend.faults.next(
    { method: 'PUT', path: `/auth/v1/admin/users/${office.id}` },
    { status: 422, body: { error_code: 'weak_password', msg: 'Leaked' } },
  );
  await findAndPress('Update Password');
  await screen.findByText('That password is too easy to guess. Please choose a different one.');
  // On a weak signal, the password may be set although no answer comes.
  backend.faults.next({ path: '/functions/v1/reset-crew-password' }, 'lost-answer');
  await findAndPress('Update Password');
  await screen.findByText('Password updated successfully.');
});

test('a member who is switched off loses the work to come, and hears of it', async () => {
  const [led, helped, archived, late] = await Promise.all([
    phone.job({ scheduled_date: tomorrow, assigned_to: crew.id }),
    phone.job({ scheduled_date: tomorrow, assigned_to: office.id, helper_id: crew.id }),
    phone.job({ scheduled_date: tomorrow, assigned_to: crew.id, archived: true }),
    phone.job({ scheduled_date: yesterday, assigned_to: crew.id }),
  ]);
  open();
  await findAndPress(/^Cora Hedge/);
  await findAndPress(/^Deactivate/);
  // On a weak signal, the write arrives, but its answer doesn't.
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/business_members' }, 'lost-answer');
  await agree('Deactivate');
  await screen.findByRole('button', { name: /^Cora Hedge.*INACTIVE/ });
  expect(await phone.read(led.id)).toMatchObject({ assigned_to: null });
  expect(await phone.read(helped.id)).toMatchObject({ assigned_to: office.id, helper_id: null });
  expect(await phone.read(archived.id)).toMatchObject({ assigned_to: null });
  expect(await phone.read(late.id)).toMatchObject({ assigned_to: crew.id });
  await waitFor(async () =>
    expect(await pushesTo('crew')).toContain(
      'Schedule update: Your future jobs have been unassigned. Contact your admin for details.',
    ),
  );
});

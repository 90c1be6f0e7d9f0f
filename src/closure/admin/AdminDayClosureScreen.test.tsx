/*
 * Renders the whole closure screen in a real navigator against a test backend, and checks what a
 * member may see, what the next review holds after a charge, and what a failed load leaves on
 * screen. The business, one crew shift and its hourly rate are set up once, while the jobs are
 * renewed before each test. The figures expected on screen follow from that data: two jobs of $40
 * and $50, and one hour of work at $30.
 */
import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { cleanup, render, screen, waitFor, within } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { finishedWork } from '../../../tests/support/billing.ts';
import { setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import '../../../tests/support/screens.ts';
import { findAndPress, press } from '../../../tests/support/taps.ts';
import { MenuProvider } from '@/app/menu/menu';
import type { Routes } from '@/app/navigation/routes';
import { __registerDialogHost } from '@/core/dialogs';
import { setCachedCountry, setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { t } from '@/i18n/messages';
import { AdminDayClosureScreen } from './AdminDayClosureScreen';

const backend = freshBackend();
freshPhone(backend);
withCardAccount(backend);
afterEach(cleanup);

const MONDAY = '2025-01-06';
const BATCH = { path: '/functions/v1/batch-charge-jobs', method: 'POST' };
const JOBS = { path: '/rest/v1/jobs' };
const crew = people.crew.id;

beforeAll(async () => {
  await setBusiness(backend, { invoice_setup_complete: true });
  // Exactly one hour, so at the rate of 30 set below the crew's cost is $30. It is also short
  // enough to raise the single daily alert that the first test opens.
  const hours = { clock_in: `${MONDAY}T07:00Z`, clock_out: `${MONDAY}T08:00Z` };
  await backend.insert('time_entries', [
    { business_id: people.owner.id, user_id: crew, scheduled_date: MONDAY, ...hours },
  ]);
  await backend.regions.AU.db.query('update business_members set hourly_rate = 30 where user_id = $1', [
    crew,
  ]);
});
beforeEach(async () => {
  setOnline(true);
  setCachedRole('admin');
  setCachedCountry('AU');
  __registerDialogHost(async () => true);
  // Archives the jobs of earlier tests, so each test starts with just the two added next and the
  // counts and sums hold.
  await backend.regions.AU.db.query('update jobs set archived = true');
  // Ada's job can be charged and Ben's can only be invoiced, so a review has one of each: “Charge
  // 1 ($40.00)” and “Send 1 invoice”.
  await finishedWork(backend, { price: 40, assigned_to: crew }, { name: 'Ada' }, {});
  await finishedWork(backend, { price: 50, assigned_to: crew }, { name: 'Ben' });
});

const Stack = createNativeStackNavigator<Routes>();

const open = () =>
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <NavigationContainer documentTitle={{ enabled: false }}>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen
              name="AdminDayClosure"
              component={AdminDayClosureScreen}
              initialParams={{ date: MONDAY }}
            />
          </Stack.Navigator>
        </NavigationContainer>
      </MenuProvider>
    </SafeAreaProvider>,
  );

const sees = (text: string | RegExp) => screen.findByText(text);

test.each([
  ['the owner', null, { totals: 2, margins: 1 }],
  [
    'an office member without the finances',
    { canSeePay: true, canSeeFinances: false },
    { totals: 1, margins: 0 },
  ],
  ['an office member without the pay', { canSeePay: false, canSeeFinances: true }, { totals: 2, margins: 0 }],
])('%s sees the prices, and else only what the rights allow', async (_who, rights, shown) => {
  // The owner's row has null and keeps the admin role from the setup. The others become office
  // members with just the rights listed.
  if (rights) {
    setCachedRole('office');
    setCachedMemberPermissions(rights);
  }
  open();
  await findAndPress('DAILY ALERTS (1)');
  await sees(/^Cora Hedge: 1h 0m/);
  screen.getByText('$40');
  // The price of a single job shows for all three members, but sums depend on rights. The line
  // with the margin, 90 - 30 = 60, needs both the pay and the finances, so lacking either right
  // hides it.
  expect(screen.getAllByText('$90')).toHaveLength(shown.totals);
  expect(screen.queryAllByText('$90 earned · $30 cost · $60 margin')).toHaveLength(shown.margins);
});

test.each([
  ['was charged', undefined],
  ['was charged without an answer', 'lost-answer'],
] as const)('a half that %s isn’t in the next review', async (_case, fault) => {
  open();
  await findAndPress('Review & send (2)');
  await sees('Charge 1 ($40.00)');
  if (fault) backend.faults.next(BATCH, fault);
  press(/^Charge/);
  // Waits until the charge has reached the backend, since leaving the review earlier would prove
  // nothing about a charged job.
  await waitFor(() => expect(backend.faults.requests(BATCH)).toHaveLength(1));
  press('Back', within(screen.getByText('Send 1 invoice').parentElement!.parentElement!));
  // The count falls from 2 to 1 even when the answer was lost. The charge may have gone through,
  // so offering that job again could bill the client twice.
  await findAndPress('Review & send (1)');
  await sees('Send 1 invoice');
  expect(screen.queryByText(/^Charge/)).toBeNull();
});

test('a day that can’t be read shows no other day’s work in its place', async () => {
  open();
  await sees('Review & send (2)');
  // The fault lasts until it is released, so a repeated read can't succeed unnoticed before the
  // error is checked.
  const cut = backend.faults.next(JOBS, 'cut', { times: Infinity });
  press('Next day');
  await sees(t('calendar.loadDayFailed'));
  // Neither the footer's button nor Ada's row may remain, since both belong to the day that was
  // left.
  expect(screen.queryByText(/^Review & send|^Ada/)).toBeNull();
  cut.release();
  // Retry must read the newly chosen day, which has no jobs, and not return to the one before.
  press('Retry');
  await sees(/^No completed jobs/);
});

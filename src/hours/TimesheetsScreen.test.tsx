import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { setClock } from '../../tests/support/clock.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { people, type PersonName } from '../../tests/support/people.ts';
import { phoneFrame } from '../../tests/support/phoneFrame.ts';
import { aClient, aJob } from '../../tests/support/records.ts';
import { settledRequests } from '../../tests/support/requests.ts';
import '../../tests/support/screens.ts';
import { findAndPress, press } from '../../tests/support/taps.ts';
import { MenuProvider } from '@/app/menu/menu';
import type { Routes } from '@/app/navigation/routes';
import type { Row } from '@/core/database';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { setCachedCountry, setCachedMemberPermissions, setCachedRole, setCachedTzid } from '@/core/identity';
import { pause } from '@/core/net';
import { loadTimesheetReport } from './reportData';
import { TimesheetsScreen } from './TimesheetsScreen';

const backend = freshBackend();
const phone = freshPhone(backend);
afterEach(cleanup);

const TUESDAY = '2025-01-07';
const business_id = people.owner.id;
const crew = people.crew.id;
const sql = async (text: string, ...values: unknown[]) =>
  (await backend.regions.AU.db.query(text, values)).rows;

async function signIn(who: PersonName, role: string): Promise<void> {
  await phone.signIn(who);
  setCachedRole(role);
  setCachedCountry('AU');
  setCachedTzid('Etc/GMT');
}

const ask = vi.fn<DialogHost>();

beforeEach(async () => {
  ask.mockReset();
  setClock('2025-01-07T17:00[UTC]');
  await sql('truncate jobs, time_entries, time_entry_auto_suppress cascade');
  await signIn('owner', 'admin');
  __registerDialogHost(async () => true);
});

const clocked = (scheduled_date: string, from: string, to?: string) =>
  backend.insert('time_entries', [
    {
      business_id,
      user_id: crew,
      scheduled_date,
      clock_in: `${scheduled_date}T${from}Z`,
      clock_out: to ? `${scheduled_date}T${to}Z` : null,
      source: 'crew',
    },
  ]);

const Stack = createNativeStackNavigator<Routes>();

const NoScreen = () => null;

function open(params?: Routes['Timesheets']) {
  const navigation = createNavigationContainerRef<Routes>();
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <NavigationContainer ref={navigation} documentTitle={{ enabled: false }}>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen name="Timesheets" component={TimesheetsScreen} initialParams={params} />
            <Stack.Screen name="TeamManagement" component={NoScreen} />
          </Stack.Navigator>
        </NavigationContainer>
      </MenuProvider>
    </SafeAreaProvider>,
  );
  return navigation;
}

const type = async (label: RegExp, value: string) =>
  fireEvent.change(await screen.findByLabelText(label, { selector: 'input' }), { target: { value } });
const entries = () =>
  sql(`select to_char(clock_in at time zone 'UTC', 'HH24:MI') as start, source, auto_clock_out,
    to_char(clock_out at time zone 'UTC', 'HH24:MI') as end from time_entries`);

test.each([
  ['had none', undefined, /^Tue 7 Jan.*no clock out/],
  ['had an automatic one', '12:00', /^Tue 7 Jan.*12:00/],
])('correcting the start of a shift that %s keeps the end clocked since', async (_case, soFar, shown) => {
  await clocked(TUESDAY, '07:00', soFar);
  await sql('update time_entries set auto_clock_out = clock_out is not null');
  open();
  await findAndPress(shown);
  await sql(`update time_entries set clock_out = $1, auto_clock_out = true`, `${TUESDAY}T16:00Z`);
  await type(/^Clock In/, '0630');
  await findAndPress('Save');
  await screen.findByRole('button', { name: /^Tue 7 Jan.*6:30.*4:00/ });
  expect(await entries()).toEqual([{ start: '06:30', end: '16:00', source: 'manual', auto_clock_out: true }]);

  // Emptying the field of a known end removes that end.
  press(/^Tue 7 Jan/);
  await type(/^Clock Out/, '');
  await findAndPress('Save');
  await screen.findByRole('button', { name: /^Tue 7 Jan.*no clock out/ });
  expect(await entries()).toMatchObject([{ end: null, auto_clock_out: false }]);
});

test('a shift that an arrival began of which the phone told late asks to be checked, until the arrival is corrected', async () => {
  const job = aJob({ scheduled_date: TUESDAY, assigned_to: crew });
  await backend.insert('jobs', [job]);
  await clocked(TUESDAY, '12:00', '16:00');
  await sql(`update time_entries set source = 'auto'`);
  const visit = { user_id: business_id, job_id: job.id, worker_id: crew, arrived_at: `${TUESDAY}T12:00Z` };
  await backend.insert('job_time_logs', [{ ...visit, inferred_arrival: true }]);
  open();
  await screen.findByRole('button', { name: /^Tue 7 Jan.*12:00.*Auto · check time/ });
  cleanup();

  await sql('update job_time_logs set corrected_arrived_at = arrived_at');
  open();
  await screen.findByRole('button', { name: /^Tue 7 Jan.*12:00.*Auto(?! · check)/ });
});

test('a shift whose end is corrected is paid for the time that it reads, though it began some seconds past seven', async () => {
  await clocked(TUESDAY, '07:00:40', '14:02:10');
  open();
  await findAndPress(/^Tue 7 Jan/);
  await type(/^Clock Out/, '1330');
  await findAndPress('Save');
  await screen.findByRole('button', { name: /^Tue 7 Jan.*7:00.*1:30/ });
  expect(await sql('select clock_out - clock_in as time from time_entries')).toMatchObject([
    { time: { hours: 6, minutes: 30 } },
  ]);
});

test('a correction whose answer was lost shows behind the form', async () => {
  await clocked(TUESDAY, '07:00', '15:00');
  open();
  await findAndPress(/^Tue 7 Jan/);
  await type(/^Clock In/, '0630');
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/time_entries' }, 'lost-answer');
  await findAndPress('Save');
  await waitFor(() => expect(phone.toasts).toHaveLength(1));
  await findAndPress('Close');
  await screen.findByRole('button', { name: /^Tue 7 Jan.*6:30/ });
});

test.each([
  ['keeps', 1, { start: '06:00', end: '15:00' }],
  ['replaces', 0, { start: '07:00', end: '15:30' }],
])(
  'who corrects the end of a shift %s the start that another phone corrected',
  async (_case, choice, expected) => {
    await clocked(TUESDAY, '07:00', '15:00');
    open();
    await findAndPress(/^Tue 7 Jan/);
    await sql('update time_entries set clock_in = $1', `${TUESDAY}T06:00Z`);
    await type(/^Clock Out/, '1530');
    __registerDialogHost(ask.mockResolvedValueOnce(choice));
    await findAndPress('Save');
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
    expect(ask).toHaveBeenLastCalledWith(
      expect.objectContaining({
        items: [
          { label: 'Save mine: 7:00 am – 3:30 pm' },
          { label: 'Keep what is saved: 6:00 am – 3:00 pm' },
        ],
      }),
    );
    expect(await entries()).toMatchObject([{ ...expected, source: choice ? 'crew' : 'manual' }]);
  },
);

test('a shift is added for a day without one, and never over one that was clocked meanwhile', async () => {
  await clocked('2025-01-06', '07:00', '15:00');
  open();
  const cora = within(await screen.findByRole('group', { name: 'Cora Hedge' }));
  fireEvent.click(cora.getByRole('button', { name: /Add a shift/ }));
  await type(/^Clock In/, '0700');
  await clocked(TUESDAY, '06:30', '12:00');
  __registerDialogHost(ask.mockResolvedValueOnce(null));
  await findAndPress('Save');
  await waitFor(() => expect(ask).toHaveBeenCalled());
  expect(await entries()).toMatchObject([{}, { start: '06:30', end: '12:00', source: 'crew' }]);

  await sql('delete from time_entries where scheduled_date = $1', TUESDAY);
  ask.mockReset();
  backend.faults.next({ method: 'POST', path: '/rest/v1/time_entries' }, 'lost-answer');
  await findAndPress('Save');
  await waitFor(() => expect(phone.toasts).toHaveLength(1));
  await findAndPress('Save');
  await screen.findByRole('button', { name: /^Tue 7 Jan.*7:00/ });
  expect(ask).not.toHaveBeenCalled();
  expect(await entries()).toMatchObject([{}, { start: '07:00', end: null, source: 'manual' }]);
});

test('a deleted shift stays deleted, and a failed deletion leaves the form open', async () => {
  await clocked(TUESDAY, '07:00', '15:00');
  open();
  await findAndPress(/^Tue 7 Jan/);
  backend.faults.next({ method: 'DELETE', path: '/rest/v1/time_entries' }, { status: 503 });
  await findAndPress('Delete Entry');
  await waitFor(() => expect(phone.toasts).toHaveLength(1));
  expect(await entries()).toHaveLength(1);
  await findAndPress('Delete Entry');
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Tue 7 Jan/ })).toBeNull());
  expect(await entries()).toEqual([]);
  expect(await sql('select user_id from time_entry_auto_suppress')).toEqual([{ user_id: crew }]);
});

test('the office without the right to pay sees hours, and no money or rates', async () => {
  await sql('update business_members set hourly_rate = 30');
  await clocked('2025-01-06', '07:00', '15:00');
  await phone.job({ scheduled_date: TUESDAY, assigned_to: crew, status: 'completed' });
  await signIn('office', 'office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  open({ tab: 'requests' });
  const cora = within(await screen.findByRole('group', { name: 'Cora Hedge' }));
  cora.getByRole('button', { name: /^Mon 6 Jan.*8h 0m$/ });
  cora.getByRole('button', { name: /^Tue 7 Jan.*Work recorded — shift missing$/ });
  expect(document.body.textContent).not.toMatch(/\$|Total pay|rate|Working time/);
  expect(screen.queryByRole('tab')).toBeNull();
});

test('the last period stays until the next has come, and can’t be exported as it', async () => {
  await clocked(TUESDAY, '07:00', '15:00');
  await clocked('2024-12-31', '07:00', '12:00');
  open();
  await screen.findByRole('button', { name: /^Tue 7 Jan/ });

  const late = backend.faults.next({ path: '/rest/v1/time_entries' }, 'stall');
  press('Last Week');
  await screen.findByText('Showing the last loaded period.');
  screen.getByRole('button', { name: /^Tue 7 Jan/ });
  const [, inList] = screen.getAllByRole('button', { name: 'Export CSV' });
  expect(inList!.getAttribute('aria-disabled')).toBe('true');

  // The answer for last week arrives after this week's.
  press('This Week');
  await waitFor(() => expect(screen.queryByText('Showing the last loaded period.')).toBeNull());
  late.release();
  const jobReads = () => backend.faults.requests({ path: '/rest/v1/jobs' }).filter(({ status }) => status);
  await waitFor(() => expect(jobReads()).toHaveLength(3));
  await act(() => pause(50)); // for the screen to get the answer
  screen.getByRole('button', { name: /^Tue 7 Jan/ });

  backend.faults.next({ path: '/rest/v1/jobs' }, { status: 503 });
  press('Last Week');
  await findAndPress(/^Couldn't refresh timesheets/);
  await screen.findByRole('button', { name: /^Tue 31 Dec/ });
  expect(screen.queryByText("Couldn't refresh timesheets.")).toBeNull();
});

test('a first load that fails says nothing of the hours', async () => {
  backend.faults.next({ path: '/rest/v1/time_entries' }, { status: 503 }, { times: Infinity });
  open();
  await screen.findByText(/^Couldn't refresh timesheets/);
  expect(screen.queryByText('No hours in this range')).toBeNull();
});

test('a rate that was set on the team’s screen counts on the way back', async () => {
  await sql('update business_members set hourly_rate = null, past_rates = null');
  await clocked(TUESDAY, '07:00', '15:00');
  const navigation = open();
  const cora = within(await screen.findByRole('group', { name: 'Cora Hedge' }));
  fireEvent.click(cora.getByRole('button', { name: 'Set rate' }));
  await waitFor(() => expect(navigation.getCurrentRoute()?.name).toBe('TeamManagement'));
  await sql('update business_members set hourly_rate = 30 where user_id = $1', crew);
  act(() => navigation.goBack());
  await screen.findByRole('button', { name: /^Tue 7 Jan.*\$240\.00/ });
});

test('an owner who works too sees what the crew are paid, and is asked for no rate of their own', async () => {
  await sql('update business_members set hourly_rate = 30 where user_id = $1', crew);
  await clocked(TUESDAY, '07:00', '15:00');
  const [clock_in, clock_out] = [`${TUESDAY}T08:00Z`, `${TUESDAY}T10:00Z`];
  await backend.insert('time_entries', [
    { business_id, user_id: business_id, scheduled_date: TUESDAY, clock_in, clock_out },
  ]);
  const times = { started_at: clock_in, completed_at: `${TUESDAY}T11:00Z` };
  await backend.insert('jobs', [
    aJob({ assigned_to: crew, scheduled_date: TUESDAY, status: 'completed', ...times }),
  ]);
  open();
  const olive = await screen.findByRole('group', { name: 'Olive Field' });
  expect(olive.textContent).toContain('2h 0m');
  expect(olive.textContent).not.toMatch(/rate|pay/i);
  const total = screen.getByText('ALL CREW').parentElement!;
  expect(total.textContent).toContain('$240.00');
  screen.getByRole('button', { name: /^Tue 7 Jan.*Working time: 3h 0m/ });
});

test('each tap on the alert leads the owner to the requests', async () => {
  const navigation = open({ tab: 'requests', attentionEvent: '1' });
  const selected = () => screen.getByRole('tab', { selected: true }).textContent;
  expect(selected()).toBe('Requests');
  fireEvent.click(screen.getByRole('tab', { name: 'Hours' }));
  expect(selected()).toBe('Hours');
  act(() => navigation.setParams({ tab: 'requests', attentionEvent: '2' }));
  expect(selected()).toBe('Requests');
});

test('members and days cost no requests, only jobs do: two for each 50', async () => {
  const client = aClient();
  await backend.insert('clients', [client]);
  await backend.insert(
    'jobs',
    Array.from({ length: 120 }, () => aJob({ client_id: client.id, assigned_to: crew })),
  );
  await settledRequests(backend); // the last test may still be reading
  backend.faults.reset();
  const [cora] = (await loadTimesheetReport(business_id, '2025-01-06', '2025-01-12', true, TUESDAY)).filter(
    ({ userId }) => userId === crew,
  );
  expect(cora!.missingDates).toEqual([TUESDAY]);
  expect(
    backend.faults.requests({ path: /^\/rest/ }).filter(({ method }) => method !== 'OPTIONS'),
  ).toHaveLength(5 + 2 * 3);
});

test('who works ahead within their shift is paid those hours once', async () => {
  await clocked('2025-01-06', '01:00', '09:00');
  const [started_at, completed_at] = ['2025-01-06T06:00Z', '2025-01-06T09:00Z'];
  await backend.insert('jobs', [
    aJob({ assigned_to: crew, scheduled_date: TUESDAY, status: 'completed', started_at, completed_at }),
  ]);
  const report = await loadTimesheetReport(business_id, '2025-01-06', '2025-01-12', true, TUESDAY);
  const cora = report.find(({ userId }) => userId === crew)!;
  expect(cora.days).toMatchObject([
    { date: '2025-01-06', payHours: 8, onSiteMinutes: 180, jobsCompleted: 1 },
  ]);
});

const openAgain = { status: 'pending', started_at: null, completed_at: null } as const;
const moved = { scheduled_date: '2025-01-20' };

test.each<[string, Partial<Row<'jobs'>>, ...Partial<Row<'jobs'>>[]]>([
  ['given to a colleague, and moved', {}, { assigned_to: people.office.id, ...moved }],
  ['started again after a stop', {}, { started_at: '2025-01-07T13:00Z', completed_at: null }],
  ['moved after it was skipped half-done', { status: 'skipped' }, { ...openAgain, ...moved }],
  ['moved to a later day of the week', {}, { ...openAgain, scheduled_date: '2025-01-09' }],
  ['moved, and done there', {}, moved, { status: 'completed', completed_at: '2025-01-20T11:00Z' }],
])('what was worked on a job is paid on its day once it is %s', async (_how, fields, ...changes) => {
  const job = aJob({
    assigned_to: crew,
    scheduled_date: TUESDAY,
    started_at: '2025-01-07T08:00Z',
    completed_at: '2025-01-07T12:00Z',
    ...fields,
  });
  const seen = { user_id: business_id, job_id: job.id, worker_id: crew, arrived_at: job.started_at! };
  await backend.insert('jobs', [job]);
  await backend.insert('job_time_logs', [{ ...seen, departed_at: job.completed_at }]);
  const app = await backend.clientFor('owner');
  for (const change of changes) await app.from('jobs').update(change).eq('id', job.id).throwOnError();
  const report = await loadTimesheetReport(business_id, '2025-01-06', '2025-01-12', true, TUESDAY);
  const cora = report.find(({ userId }) => userId === crew)!;
  expect(cora.days).toMatchObject([{ date: TUESDAY, payHours: 4, onSiteMinutes: 240 }]);
});

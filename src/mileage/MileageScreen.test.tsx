/*
 * Drives the whole mileage screen against a test backend and checks what a user reads after taps,
 * links and failed requests. Rows that a test needs are stored before the screen opens, because
 * the screen shows what it has loaded. `backend.faults` makes chosen requests fail, stall or lose
 * their answer, and a fault has to be set before the tap or opening that sends the request. Text
 * that depends on a load is awaited with `sees`, while `isShown` judges the present moment, so it
 * can prove that something is there without waiting or is absent.
 */
import 'fake-indexeddb/auto';
import { CommonActions } from '@react-navigation/native';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { showAsHome } from '../../tests/support/homeRoute.tsx';
import { mileageLog } from '../../tests/support/mileageLog.ts';
import { people } from '../../tests/support/people.ts';
import { phoneFrame } from '../../tests/support/phoneFrame.ts';
import { aClient, aJob, aTrip } from '../../tests/support/records.ts';
import { settledRequests } from '../../tests/support/requests.ts';
import { kmNorth } from '../../tests/support/runs.ts';
import '../../tests/support/screens.ts';
import { findAndPress, press, pressAction } from '../../tests/support/taps.ts';
import { MenuProvider } from '@/app/menu/menu';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { setCachedMemberPermissions } from '@/core/identity';
import type { Row } from '@/core/database';
import { MileageScreen } from './MileageScreen';

const backend = freshBackend();
const log = mileageLog(backend);
/**
 * A Tuesday. The dates in the tests are picked around it: Monday 6 January lies in the same week,
 * Sunday 5 January already in the week before.
 */
const TODAY = '2025-01-07';
afterEach(cleanup);

/**
 * Returns the navigation, so that a test can send new link parameters to a screen that is already
 * open.
 */
const open = () =>
  showAsHome(() => (
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <DialogProvider>
        <MenuProvider>
          <MileageScreen />
        </MenuProvider>
      </DialogProvider>
    </SafeAreaProvider>
  ));

/**
 * The card's title shows only the part of the label before the comma, so a test can look for the
 * client's name at the very end of a text. `fields` comes last and can replace any of the
 * defaults.
 */
const tripTo = (client: string, trip_date: string, fields: Partial<Row<'mileage_trips'>> = {}) =>
  aTrip({ source: 'manual', to_label: `${client}, 4 Oak Road`, trip_date, ...fields });
const add = (...trips: Row<'mileage_trips'>[]) => backend.insert('mileage_trips', trips);
const sees = (text: string | RegExp) => screen.findByText(text);
const isShown = (text: string | RegExp) => screen.queryByText(text) !== null;
/** Requests wait until the returned function is called. */
function holdRequests(): () => void {
  // Without the endless count, only some of the requests would be held, and a later one could fill
  // the screen while the test claims that nothing has come. The release is also tied to the end of
  // the test, so a failed expectation leaves no request hanging.
  const silence = backend.faults.next({ at: 'AU' }, 'stall', { times: Infinity });
  const release = () => silence.release();
  onTestFinished(release);
  return release;
}

test('another day of the week is there at once, and a day of another week once it has come', async () => {
  await add(tripTo('Ada', TODAY), tripTo('Bo', '2025-01-06'), tripTo('Cy', '2025-01-05'));
  open();
  await sees(/→ Ada$/);
  const release = holdRequests();
  press('Previous day');
  // There is no waiting between the tap and this check: with all requests held, the trip can only
  // come from the week that was loaded for Tuesday.
  expect(isShown(/→ Bo$/)).toBe(true);
  expect(screen.queryByLabelText('Loading…')).toBeNull();

  press('Previous day');
  // Sunday belongs to a week that is not there yet. Until it comes, the screen may show neither
  // Monday's trip nor an empty day or a zero total, which would pass for real answers.
  expect(isShown(/→ Bo$/)).toBe(false);
  expect(isShown(/^No trips on this day/)).toBe(false);
  expect(isShown('0.0 km')).toBe(false);
  screen.getByLabelText('Loading…');
  // The late answers for the skipped days change nothing.
  release();
  await sees(/→ Cy$/);
  expect(screen.queryByLabelText('Loading…')).toBeNull();
});

test('a link opens the log on its day', async () => {
  await add(tripTo('Ada', '2024-12-10'), tripTo('Bo', TODAY));
  const navigation = open();
  await sees(/→ Bo$/);
  // The parameters change while the screen is mounted, so this covers a link that arrives at an
  // open log, not only the first opening.
  act(() => navigation.dispatch(CommonActions.setParams({ day: '2024-12-10' })));
  await sees(/→ Ada$/);
});

test('opening the log fills in the last worked days, also those that nobody looks at', async () => {
  // The clients live 4 and 8 km north of the start. Driving there and back gives 4 km to the
  // first, 4 km between the two and 8 km home: 4 km of business and 4 + 8 = 12 km of commuting.
  const [near, far] = [aClient({ name: 'Near', ...kmNorth(4) }), aClient({ name: 'Far', ...kmNorth(8) })];
  await backend.insert('clients', [near, far]);
  await backend.insert(
    'jobs',
    [near, far].map(({ id }, sort_order) =>
      aJob({ client_id: id, scheduled_date: '2025-01-06', status: 'completed', sort_order }),
    ),
  );
  // Filling in starts as soon as the log opens, so the fault must be waiting by then. It makes the
  // storing of the trips fail, and the notice that follows is what the user taps to try again.
  backend.faults.next({ path: '/rest/v1/mileage_trips', method: 'POST' }, { status: 503 });
  open();
  await findAndPress(/^Some days could not be filled in/);
  await sees(/^Week: business 4\.\d+ km · commuting 12\.\d+ km$/);
  // The open day is Tuesday and the jobs were on Monday: the week's totals grew although the day
  // on screen is still empty.
  expect(isShown(/^No trips on this day/)).toBe(true);
  press('Yes, a place of business');
  // Once the start is a place of business, the first and the last drive stop being commuting,
  // which leaves nothing of the 12 km.
  await sees(/ · commuting 0\.0 km$/);
});

test('an older week that a link opens is filled in, also with a second try', async () => {
  // The log has to start before the worked day in November for that day to be filled in.
  await log.sql(`update mileage_settings set started_on = '2024-07-01'`);
  const near = aClient(kmNorth(4));
  await backend.insert('clients', [near]);
  const worked = aJob({ client_id: near.id, scheduled_date: '2024-11-13', status: 'completed' });
  await backend.insert('jobs', [worked]);
  backend.faults.next({ path: '/rest/v1/mileage_trips', method: 'POST' }, { status: 503 });
  const navigation = open();
  // The link names Tuesday 12 November while the job was on the 13th, so the whole week has to be
  // filled in, not just the linked day.
  act(() => navigation.dispatch(CommonActions.setParams({ day: '2024-11-12' })));
  await findAndPress(/^Some days could not be filled in/);
  await sees(/^Week: business .* commuting [1-9]/);
});

test('a day with thirty trips asks no more than one with three', async () => {
  async function requestsWith(trips: number): Promise<number> {
    // The trips of the first round stay in the database, so 27 more make the thirty of the test's
    // name. The total in the label tells the second batch from the first.
    await add(...Array.from({ length: trips }, (_, i) => tripTo(`Client ${i} of ${trips}`, TODAY)));
    backend.faults.reset();
    open();
    await sees(`Ben Moss → Client 2 of ${trips}`);
    // More is read after the trips are drawn.
    const { length } = await settledRequests(backend);
    // The first screen has to go before the second opens, or both would be found and both would
    // send requests.
    cleanup();
    return length;
  }
  const few = await requestsWith(3);
  expect(await requestsWith(27)).toBe(few);
});

test('a trip that waits to count is approved, and leaves the list of trips to check', async () => {
  // An automatic trip with `missed_fence` set does not count until somebody approves it, which
  // puts it on the list to check.
  await add(tripTo('Ada', '2025-01-02', { source: 'auto', missed_fence: true }));
  open();
  await findAndPress(/trip to check/);
  await sees('Thu 2 Jan 2025');
  pressAction(/→ Ada/, 'Approve');
  await sees('Trip approved');
  await sees('Nothing to check.');
  // Approving the last trip does not leave the list by itself. The user goes back to the day that
  // was open before.
  press('Back to Tue 7 Jan');
  await sees(/^No trips on this day/);
});

test('a trip that is gone can’t be approved, and leaves the list', async () => {
  await add(tripTo('Ada', '2025-01-02', { source: 'auto', missed_fence: true }));
  open();
  await findAndPress(/trip to check/);
  await sees('Thu 2 Jan 2025');
  // The card is still on screen when its row disappears, as if another device had removed it.
  // Approving then fails, and the list must be read again even so.
  await log.sql('delete from mileage_trips');
  pressAction(/→ Ada/, 'Approve');
  await sees(/^Could not save/);
  await sees('Nothing to check.');
});

test('a change whose answer got lost shows once the user gives up on it', async () => {
  await add(tripTo('Ada', TODAY));
  open();
  await findAndPress(/→ Ada/);
  fireEvent.change(screen.getByLabelText('Kilometres'), { target: { value: '20' } });
  // The change reaches the database, but the app never hears of it. Cancelling therefore has to
  // reload the log, or the card would keep the old distance.
  backend.faults.next({ path: '/rest/v1/mileage_trips', method: 'PATCH' }, 'lost-answer');
  press('Save');
  await sees(/^Could not save/);
  press('Cancel');
  await screen.findByRole('button', { name: /→ Ada.*20\.0 km/ });
});

test('whether the start place belongs to the business is asked until it is saved', async () => {
  open();
  backend.faults.next({ path: '/rest/v1/mileage_settings', method: 'POST' }, { status: 500 });
  await findAndPress('Yes, a place of business');
  await sees('Could not save. Check your connection and try again.');
  await findAndPress('Yes, a place of business');
  // The second answer is still being saved when the form for a new trip opens. When the answer
  // arrives it may close its own sheet only, so the typed 20 must survive.
  press('Add a trip');
  fireEvent.change(screen.getByLabelText('Kilometres'), { target: { value: '20' } });
  await sees('Start location: a place of business');
  expect(isShown(/^Could not save/)).toBe(false);
  screen.getByDisplayValue('20'); // the answer leaves the trip as it is
});

test('another answer about the start place asks whether it holds for the year’s earlier drives', async () => {
  // Only automatic business drives that begin at the start place depend on the answer, so all
  // three trips are made that way.
  const drive = { source: 'auto', from_kind: 'start', classification: 'business' } as const;
  await add(
    tripTo('Ada', '2024-08-01', drive),
    tripTo('Bo', '2024-06-30', drive),
    tripTo('Cy', '2025-01-05', drive),
  );
  await log.sql('update mileage_settings set home_office = true');
  open();
  await findAndPress(/Week and year totals$/);
  // Only the drive of 5 January falls in 2025: 10 miles are 16.09 km. The two drives of 2024 are
  // left out of this sum.
  await sees('2025 so far: business 16.09 km');
  await findAndPress('Change');
  await findAndPress('No, it is my home');
  await sees(/drives of tax year 2024\/25/);
  press('Change them');
  await sees('Start location: home (commuting)');
  await sees(/^2025 so far: business 0/);
  const trips = await log.trips();
  // The tax year 2024/25 begins on 1 July 2024. The drive of 30 June lies one day before it and
  // stays business, while those of August and January become commuting.
  expect(trips.map(({ classification }) => classification)).toEqual(['business', 'commuting', 'commuting']);
});

test('a log that can’t be read says so, and comes with the next try', async () => {
  await add(tripTo('Ada', TODAY));
  // Every request is cut until the release, so the log has nothing at all to show and must offer a
  // retry in place of an empty day.
  const cut = backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  open();
  await sees('Could not load your trips. Check your connection and try again.');
  cut.release();
  press(/Retry$/);
  await sees(/→ Ada$/);
});

test('the office without the right to finances keeps the log, but has no report', async () => {
  await add(tripTo('Ada', TODAY));
  await log.signIn('office');
  // The rights are put in the cache before the screen opens, so that its menu is built without the
  // right to finances.
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  open();
  await findAndPress('More');
  await findAndPress('Vehicles');
  expect(screen.queryByRole('button', { name: 'Report and export' })).toBeNull();
  await sees('Ute');
});

test('a crew member reads their own trips', async () => {
  await add(tripTo('Ada', TODAY), tripTo('Bo', TODAY, { driver_id: people.crew.id }));
  await log.signIn('crew');
  open();
  await sees(/→ Bo$/);
  expect(isShown(/→ Ada$/)).toBe(false);
  // For a crew member the card is plain text without a button, so this tap must not open the form.
  fireEvent.click(await sees(/→ Bo$/));
  for (const name of ['Add a trip', 'More', 'Yes, a place of business']) {
    expect(screen.queryByRole('button', { name }), name).toBeNull();
  }
  expect(screen.queryByRole('dialog')).toBeNull();
});

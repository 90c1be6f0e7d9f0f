/*
 * Tests the form for adding, changing and deleting a trip, mostly by what ends up in the database.
 * A test opens the form with or without a stored trip, picks places and types a distance, then
 * saves and reads the rows back. Many cases are about timing: road distances, addresses and save
 * answers are held back or lost, to show that a late answer never overrides what the user entered
 * since. The form shows kilometres while the rows hold miles, so expected values differ between
 * the two.
 */
import 'fake-indexeddb/auto';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { pause } from '@/core/net';
import { storage } from '@/platform/storage';
import { loadMileageContext } from '@/utils/mileage/context';
import { claimRecorderData, STOPS_KEY } from '@/utils/mileage/recorderKeys';
import type { MileageTrip } from '@/utils/mileage/records';
import { freshBackend } from '../../tests/support/backend';
import { mileageLog } from '../../tests/support/mileageLog';
import { aClient, aTrip } from '../../tests/support/records';
import { kmNorth } from '../../tests/support/runs';
import '../../tests/support/screens';
import { button, findAndPress, isOff, press } from '../../tests/support/taps';
import { TripSheet } from './TripSheet';

const backend = freshBackend();
const log = mileageLog(backend);
/**
 * Both callbacks only record their calls and never hide the form. That lets a test save twice in
 * the same open sheet.
 */
const onSaved = vi.fn();
const onClose = vi.fn();

const ROADS = { path: '/functions/v1/mileage-distances' };
const ADDING = { method: 'POST', path: '/rest/v1/mileage_trips' };
/**
 * The two clients differ in distance, 8 and 12 km, and only the first has an address. A label or
 * distance left over from the other one would therefore stand out.
 */
const hugo = aClient({ name: 'Hugo', address_text: '4 Hill Road, Ayr QLD 4807', ...kmNorth(8) });
const ines = aClient({ name: 'Ines', address_text: null, ...kmNorth(12) });

// The mocks are shared by all tests, so old calls must be cleared before a test counts its own.
// The clients are replaced as well, which leaves exactly these two to choose from.
beforeEach(async () => {
  onSaved.mockClear();
  onClose.mockClear();
  await log.sql('truncate clients cascade');
  await backend.insert('clients', [hugo, ines]);
});
afterEach(cleanup);

/**
 * A given trip is stored before the form opens, because saving it updates an existing row. The
 * form starts on Monday 6 January.
 */
async function open(trip: MileageTrip | null = null) {
  if (trip) await backend.insert('mileage_trips', [trip]);
  const ctx = await loadMileageContext();
  render(<TripSheet visible {...{ ctx, trip, onSaved, onClose }} initialDate="2025-01-06" />);
}

const distance = () => screen.getByLabelText<HTMLInputElement>('Kilometres').value;
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
const search = (text: string) => type('Search clients and addresses', text);

/**
 * The button's label begins with the end and a comma, followed by the present place. The anchored
 * pattern thus works whether or not a place was chosen before.
 */
async function choose(end: 'From' | 'To', place: RegExp) {
  press(new RegExp(`^${end},`));
  await findAndPress(place);
}
/** Waits until all requests to `path` are answered, and the results rendered. */
async function answered(path: string | RegExp) {
  // A request without a status is still waiting for its answer. The short pause afterwards lets
  // React draw the result, which matters where a test then claims that nothing changed.
  await waitFor(() => expect(backend.faults.requests({ path }).filter(({ status }) => !status)).toEqual([]));
  await act(() => pause(50));
}
const saved = () => waitFor(() => expect(onSaved).toHaveBeenCalledOnce());

test('the road’s distance comes by itself, and saving again after a lost answer adds no second trip', async () => {
  await open();
  await choose('From', /^Home/);
  await choose('To', /^Hugo/);
  await screen.findByText(/^Road distance from the map/);
  // The 8 km are stored as 4.97 miles. Converted back that is 7.998 km, which rounds to 8 again.
  expect(distance()).toBe('8');

  // The row is stored although the form reports a failure. Saving once more has to recognise it,
  // and the comparison below would fail on a second row, as it also checks the length.
  backend.faults.next(ADDING, 'lost-answer');
  press('Save');
  await screen.findByText(/^Could not save/);
  expect(onSaved).not.toHaveBeenCalled();
  await findAndPress('Save');
  await saved();
  expect(await log.trips()).toMatchObject([
    {
      trip_date: '2025-01-06',
      from_label: '5 Home Road',
      to_label: 'Hugo, 4 Hill Road, Ayr QLD 4807',
      to_lat: hugo.lat,
      miles_counted: 4.97,
      purpose: 'Job for Hugo',
    },
  ]);
});

test('a typed distance stays when the road’s comes late', async () => {
  const slow = backend.faults.next(ROADS, 'late-answer');
  await open();
  await choose('From', /^Home/);
  await choose('To', /^Hugo/);
  await screen.findByText(/^Working out/);
  // While the road's distance is being worked out, Save is off, so no trip is stored without the
  // distance that is on its way.
  expect(isOff('Save')).toBe(true);
  type('Kilometres', '14');
  slow.release();
  await answered(ROADS.path);
  expect(distance()).toBe('14');
  expect(screen.queryByText(/^Road distance/)).toBeNull();

  // Typing protects the distance only for the places it was typed for. A new destination brings
  // its own: 12 km become 7.46 miles, which read back as 12.01 km.
  await choose('To', /^Ines/);
  await waitFor(() => expect(distance()).toBe('12.01'));
});

test('the distance to a place that is only typed has to be typed too', async () => {
  await open(aTrip({ source: 'manual', miles_counted: 5 }));
  press(/^To,/);
  search('Quarry');
  // A place taken as plain text has no position, so no road can be looked up. The old distance of
  // 5 miles belonged to another destination and can't stand in for it.
  press(/^Use /);
  screen.getByText(/^Couldn't work out the distance/);
  type('Kilometres', '14');
  expect(screen.queryByText(/^Couldn't work out/)).toBeNull();
});

test('an address that comes late replaces neither a place nor a distance that was entered since', async () => {
  /** Taps an address and goes back before the app hears where it is. */
  async function leaveEarly() {
    const slow = backend.faults.next({ path: /details/ }, 'late-answer');
    press(/^To,/);
    search('12 wat');
    await findAndPress(/Enmore/);
    press('Back');
    return slow;
  }
  await open();
  await choose('From', /^Home/);
  // First case: another destination is chosen while the address is still open, so the late address
  // must be dropped.
  let slow = await leaveEarly();
  await choose('To', /^Hugo/);
  slow.release();
  await answered(/details/);
  button('To, Hugo, 4 Hill Rd, Ayr');

  // Second case: no other place was chosen since, so the late address is still taken. Only the
  // typed distance has to hold, even after the road to that address has been answered.
  slow = await leaveEarly();
  type('Kilometres', '14');
  slow.release();
  await screen.findByRole('button', { name: 'To, 12 Wattle St, Enmore' });
  await answered(ROADS.path);
  expect(distance()).toBe('14');
});

test('an automatic trip keeps its day, and one that a rebuild removed meanwhile can’t be saved', async () => {
  const edit_history = [{}];
  const trip = aTrip({ miles_counted: 12.34, missed_fence: true, edit_history });
  await open(trip);
  screen.getByText('Mon 6 Jan 2025 · built from the jobs of that day');
  screen.getByText(/^Not counted yet/);
  screen.getByText('Changed 1 time. Every change is kept.');
  expect(screen.queryByLabelText('Time (optional)')).toBeNull();
  expect(screen.queryByRole('button', { name: 'Delete trip' })).toBeNull();

  // Stands for a rebuild that replaced the day's trips while the form was open. Saving must fail
  // instead of reporting success for a row that no longer exists.
  await log.sql('delete from mileage_trips');
  press('Save');
  await screen.findByText(/^Could not save/);
  // With the row back, the same open form can be saved: the failure did not use it up. The
  // distance nobody touched stays at exactly 12.34 miles.
  await backend.insert('mileage_trips', [trip]);
  await findAndPress('Save');
  await saved();
  expect(await log.trips()).toMatchObject([{ miles_counted: 12.34, method: 'lookup', edited: true }]);
});

test('what another phone changed of a trip stays, and a distance is replaced only if the user says so', async () => {
  // The first question is dismissed, which gives null. The second is answered with 0, the index of
  // “Save mine”.
  const ask = vi.fn<DialogHost>().mockResolvedValueOnce(null).mockResolvedValueOnce(0);
  const leave = __registerDialogHost(ask);
  await open(aTrip({ from_label: 'Yard', to_label: 'Tip', miles_counted: 5 }));
  // Another phone changes one field and the form another. Both changes can stand side by side, so
  // no question is asked.
  await log.sql("update mileage_trips set classification = 'personal'");
  type('Business purpose', 'Hedges');
  press('Save');
  await saved();
  expect(ask).not.toHaveBeenCalled();
  expect(await log.trips()).toMatchObject([{ classification: 'personal', purpose: 'Hedges' }]);

  // Now both sides changed the distance since the last save: 10 miles there, which are 16.09 km,
  // and 14 km here. One of them would be lost, so the user has to choose.
  await log.sql('update mileage_trips set miles_counted = 10');
  type('Kilometres', '14');
  press('Save');
  await waitFor(() => expect(isOff('Save')).toBe(false));
  expect(ask).toHaveBeenCalledWith(
    expect.objectContaining({
      items: [
        { label: 'Save mine: Mon 6 Jan · Yard → Tip · 14.0 km' },
        { label: 'Keep what is saved: Mon 6 Jan · Yard → Tip · 16.09 km' },
      ],
    }),
  );
  // Dismissing the question saves nothing and keeps the form open, so the count is still that of
  // the first save.
  expect(onSaved).toHaveBeenCalledOnce();
  press('Save');
  await waitFor(() => expect(onSaved).toHaveBeenCalledTimes(2));
  // The 14 km are stored as 8.7 miles, and the classification from the other phone survives this
  // save too.
  expect(await log.trips()).toMatchObject([{ miles_counted: 8.7, classification: 'personal' }]);
  leave();
});

test('a drive that is listed already isn’t added again', async () => {
  await backend.insert('mileage_trips', [aTrip({ from_label: 'Yard', to_label: 'Tool Shed' })]);
  await open();
  // Typed in other letter case and with a doubled space, these still count as the stored places
  // “Yard” and “Tool Shed”.
  for (const [end, place] of [
    ['From', 'yard'],
    ['To', 'Tool  shed'],
  ] as const) {
    press(new RegExp(`^${end},`));
    search(place);
    press(/^Use /);
  }
  type('Kilometres', '5');
  press('Save');
  await screen.findByText(/^This drive is already on that day/);
  expect(onSaved).not.toHaveBeenCalled();
});

// A purpose in the form's own wording, “Job for” and the client, follows the new destination. So
// does the purpose of an automatic trip, which names the job. Words typed into a manual trip stay,
// even if they name the former client.
test.each([
  ['manual', 'Job for Hugo', 'Job for Ines'],
  ['auto', 'Lawn mowing for Hugo', 'Job for Ines'],
  ['manual', 'Soil for Hugo', 'Soil for Hugo'],
] as const)('the %s trip “%s” that led to Ines is saved as “%s”', async (source, purpose, expected) => {
  await open(aTrip({ source, miles_counted: 5, to_label: 'Hugo, 4 Hill Road, Ayr', purpose }));
  await choose('To', /^Ines/);
  await findAndPress('Save');
  await saved();
  expect(await log.trips()).toMatchObject([{ to_label: 'Ines', purpose: expected }]);
});

// The first question is refused and the trip must survive it; the second is confirmed. Deleting
// reports through `onSaved`, like any other change.
test('a manual trip that nobody touched can be deleted, once the user is sure', async () => {
  const ask = vi.fn<DialogHost>().mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  const leave = __registerDialogHost(ask);
  await open(aTrip({ source: 'manual' }));
  press('Delete trip');
  await waitFor(() => expect(ask).toHaveBeenCalledOnce());
  expect(await log.trips()).toHaveLength(1);
  press('Delete trip');
  await saved();
  expect(await log.trips()).toEqual([]);
  leave();
});

test('a stop near the destination gives day, time and start, and isn’t suggested again', async () => {
  // Four stops of a quarter of an hour at the first client's place, starting at 01:05, 02:05,
  // 03:05 and 04:05 UTC. The business's clock is ten hours ahead, so they begin at 11:05.
  const stopAt = (hour: number) => ({
    ...kmNorth(8),
    date: '2025-01-05',
    startedAt: `2025-01-05T0${hour}:05:00.000Z`,
    endedAt: `2025-01-05T0${hour}:20:00.000Z`,
  });
  await claimRecorderData();
  await storage.set(STOPS_KEY, JSON.stringify([1, 2, 3, 4].map(stopAt)));
  const suggested = () =>
    screen.queryAllByRole('button', { name: /^Sun 5 Jan, / }).map((row) => row.textContent);

  await open();
  await choose('To', /^Hugo/);
  await screen.findByText('Was it this one?');
  // At most three stops are offered at a time. Turning them down brings up the fourth, the
  // earliest one at 11:05, so the latest come first.
  expect(suggested()).toHaveLength(3);
  press('None of these');
  expect(suggested()).toHaveLength(1);
  press(/11:05/);
  screen.getByText(/^Day and time from your stop/);
  await waitFor(() => expect(distance()).toBe('8'));
  await findAndPress('Save');
  await saved();
  expect(await log.trips()).toMatchObject([
    { trip_date: '2025-01-05', started_at: '2025-01-05T01:05:00+00:00', from_label: '5 Home Road' },
  ]);
  // The used stop is marked in the phone's storage, which keeps it from being suggested for
  // another trip.
  expect(JSON.parse((await storage.get(STOPS_KEY))!)[0]).toMatchObject({ purpose: 'trip' });
});

// The context is cloned for each render, so it is equal but never the same object. Comparing by
// identity would empty the form whenever the screen behind it renders.
test('the form begins anew for another trip, but not when it is given the same once more', async () => {
  const ctx = await loadMileageContext();
  const sheet = (initialDate: string) => (
    <TripSheet visible trip={null} ctx={structuredClone(ctx)} {...{ initialDate, onSaved, onClose }} />
  );
  const { rerender } = render(sheet('2025-01-06'));
  type('Kilometres', '5');
  rerender(sheet('2025-01-06'));
  expect(distance()).toBe('5');
  // Another initial day means another new trip, so the typed distance goes. The day asked for is 9
  // January, but the form shows Tuesday the 7th, because a trip can't start out on a day after
  // today.
  rerender(sheet('2025-01-09'));
  expect(distance()).toBe('');
  button(/Tue 7 Jan 2025$/);
});

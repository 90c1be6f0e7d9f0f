/*
 * Drives the yearly mileage report through its screen, against a test backend with a clock fixed
 * at 15 March 2026, so that 2025/26 is the current Australian tax year. The tests insert rows,
 * open the sheet, then check the figures shown, the day passed to onOpenDay, the odometer rows
 * stored or the CSV file written. Sharing and the photo picker are mocked, and backend faults
 * stand for failed or lost requests. Rows have to be inserted before the sheet is opened, as it
 * loads its year when it mounts.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setCachedRole } from '@/core/identity';
import { setLookupLanguage } from '@/i18n/messages';
import { pickJobPhoto } from '@/jobs/photos/pickers';
import { files } from '@/platform/files';
import { pictures } from '@/platform/pictures';
import { shareFile } from '@/platform/share';
import { loadMileageContext } from '@/utils/mileage/context';
import { freshBackend } from '../../tests/support/backend';
import { setClock } from '../../tests/support/clock';
import { freshPhone } from '../../tests/support/freshPhone';
import { people } from '../../tests/support/people';
import { aJob, aTrip } from '../../tests/support/records';
import '../../tests/support/screens';
import { findAndPress, press } from '../../tests/support/taps';
import { MileageReportSheet } from './MileageReportSheet';

// Sharing succeeds unless a test overrides it for one call. The CSV is still written, so tests can
// read it back.
vi.mock('@/platform/share', () => ({ shareFile: vi.fn(async () => 'shared') }));
vi.mock('@/jobs/photos/pickers', () => ({ pickJobPhoto: vi.fn() }));

const backend = freshBackend();
freshPhone(backend);
const { owner, crew } = people;
const sql = async (text: string) => (await backend.regions.AU.db.query(text)).rows;
/**
 * Reads the table itself, so the tests compare what was stored and not what the screen claims.
 */
const readings = () =>
  sql('select reading_date::text as day, reading::float, kind, photo_path from vehicle_odometer_readings');

const vehicle = (name: string, archived = false) => ({
  id: crypto.randomUUID(),
  user_id: owner.id,
  name,
  ownership: 'business' as const,
  archived,
});
/**
 * The van is archived, so its name on the screen shows whether an archived vehicle is listed for a
 * year.
 */
const [ute, van] = [vehicle('Ute'), vehicle('Old van', true)];
const addingReading = { method: 'POST', path: '/rest/v1/vehicle_odometer_readings' };

beforeEach(async () => {
  await sql(
    `delete from vehicle_odometer_readings; delete from jobs; delete from mileage_trips; delete from vehicles;
     update profiles set country = 'AU', tzid = 'Australia/Brisbane'`,
  );
  await backend.insert('vehicles', [ute, van]);
  setClock('2026-03-15T08:00[Australia/Brisbane]');
  setLookupLanguage('en');
  setCachedRole('admin');
  // Clears the counted calls but keeps the mock's answer, so the call counts below hold within one
  // test.
  vi.mocked(shareFile).mockClear();
  vi.spyOn(pictures, 'toJpeg').mockImplementation(async (uri) => uri); // the test's browser draws nothing
});
afterEach(cleanup);

const onClose = () => {};
const onOpenDay = vi.fn<(day: string) => void>();

/**
 * Loads the context as the mileage screen would, then waits until the year's report has replaced
 * the loading state. It returns rerender for the test that passes a newer context.
 */
async function open() {
  const ctx = await loadMileageContext();
  const { rerender } = render(<MileageReportSheet visible ctx={ctx} {...{ onClose, onOpenDay }} />);
  await screen.findByText('Odometer');
  return rerender;
}

const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
const dateField = () => screen.getByLabelText<HTMLInputElement>(/^Date/).value;
const openReading = (label: string) => fireEvent.click(screen.getByText(label));

test('shows what counts, and what doesn’t yet', async () => {
  await backend.insert('mileage_trips', [
    aTrip({ trip_date: '2026-02-01' }),
    aTrip({ trip_date: '2026-02-01', classification: 'commuting', miles_counted: 5 }),
    aTrip({ trip_date: '2026-02-01', missed_fence: true }),
    aTrip({ trip_date: '2026-02-01', miles_counted: null }),
    aTrip({ trip_date: '2025-06-30' }),
  ]);
  await open();
  screen.getByRole('heading', { name: 'Mileage record 2025/26' });
  // The trip that needs a look is part of this row though not of the deduction. The sum is rounded
  // once: two trips of 16.09344 km make 32.19, where adding the rounded 16.09 twice would give
  // 32.18. The trip without kilometres adds nothing.
  expect(screen.getByText('Business km').nextSibling?.textContent).toBe('32.19 km');
  screen.getByText('Mileage deduction: 16.09 km × 88¢/km = $14.16');
  screen.getByText(/^1 trip needs a look/);
  screen.getByText(/^1 trip has no kilometres/);

  press('2024/25');
  await screen.findByText(/ = \$14\.16$/);
  // The trip of 30 June 2025 is on the last day of the earlier tax year, so it appears here and
  // was missing above.
  expect(screen.getByText('Business km').nextSibling?.textContent).toBe('16.09 km');
});

test('opens the first day whose trips are still to be built', async () => {
  const worked = { client_id: null, status: 'completed' } as const;
  await sql(`update profiles set home_lat = -27, home_lng = 153`);
  await backend.insert('mileage_settings', [{ user_id: owner.id, started_on: '2025-07-01' }]);
  // The later day is inserted first, so an answer that merely took the first row would not give 5
  // February.
  await backend.insert(
    'jobs',
    ['2026-02-09', '2026-02-05'].map((scheduled_date) => aJob({ ...worked, scheduled_date })),
  );
  await open();
  fireEvent.click(screen.getByRole('link', { name: /^2 worked days have no trips built yet/ }));
  expect(onOpenDay).toHaveBeenCalledWith('2026-02-05');
});

test('opens the first day with a trip whose job has gone, which no list has', async () => {
  const stale = { stale: true, confirmed_at: '2026-03-01T00:00:00Z' };
  // Again the later day comes first, while the link must open the one from September.
  await backend.insert(
    'mileage_trips',
    ['2026-02-09', '2025-09-05'].map((trip_date) => aTrip({ trip_date, ...stale })),
  );
  await open();
  fireEvent.click(screen.getByRole('link', { name: /^2 confirmed trips point at jobs that moved/ }));
  expect(onOpenDay).toHaveBeenCalledWith('2025-09-05');
});

test('without a sum it shows no figure, but still keeps readings and exports', async () => {
  // A failed sum must not fail the whole report: the sheet shows a warning in place of the figures
  // and the rest stays usable.
  backend.faults.next({ path: '/rest/v1/rpc/mileage_summary' }, { status: 500, body: {} });
  await open();
  screen.getByText(/^Could not total this period/);
  expect(screen.queryByText(/deduction|Business km/)).toBeNull();
  await findAndPress('Export CSV');
  await waitFor(() => expect(shareFile).toHaveBeenCalledOnce());
});

test('keeps the readings of both ends of a year', async () => {
  const rerender = await open();
  // An archived vehicle without a reading in this year isn't listed.
  expect(screen.queryByText('Old van')).toBeNull();
  openReading('Current reading (today)');
  // The form proposes a date that suits the row: today for the current reading, the first day of
  // the tax year for its start.
  expect(dateField()).toBe('2026-03-15');
  press('Cancel');
  openReading('Start of year');
  expect(dateField()).toBe('2025-07-01');
  // Saving without a number is refused with a hint, and the form stays open for the steps below.
  press('Save');
  await screen.findByText('Enter the reading and a date (YYYY-MM-DD).');

  vi.mocked(pickJobPhoto).mockResolvedValue(URL.createObjectURL(new Blob(['\x89PNG\r\n\x1a\n dial'])));
  // The first upload breaks off. The button has to come back under its old label, so that the
  // photo can be tried again.
  backend.faults.next({ path: /expense-receipts/ }, 'cut');
  press('Add a photo of the odometer');
  await screen.findByText(/^Could not save/);
  await findAndPress('Add a photo of the odometer');
  await screen.findByRole('button', { name: 'Photo added' });

  // The phone comes back from its camera, and the mileage screen loads anew.
  rerender(<MileageReportSheet visible ctx={await loadMileageContext()} {...{ onClose, onOpenDay }} />);
  // The form and its photo have to outlast the new context passed just above; the stored row below
  // still has its photo.
  type('Odometer reading', '40,210');
  // The first save looks failed because its answer is lost. Saving again must leave one row and
  // not two, which the comparison with the table checks.
  backend.faults.next(addingReading, 'lost-answer');
  await findAndPress('Save');
  await screen.findByText(/^Could not save/);
  await findAndPress('Save');
  await screen.findByText('40,210 km on 1 July 2025', { selector: 'button *' });
  expect(await readings()).toEqual([
    { day: '2025-07-01', reading: 40_210, kind: 'year_start', photo_path: expect.stringMatching(owner.id) },
  ]);

  // Moves the reading to the archived van. It is dated 1 July 2025, so the van has to be absent
  // from 2024/25 and present in 2025/26.
  await sql(`update vehicle_odometer_readings set vehicle_id = '${van.id}'`);
  press('2024/25');
  await screen.findByText('End of year');
  expect(screen.queryByText('Old van')).toBeNull();
  openReading('End of year');
  // A past year has a row for its end, dated on its last day.
  expect(dateField()).toBe('2025-06-30');
  press('2025/26');
  await screen.findByText('Old van');
});

// Commas are read by position: they group thousands in 1,000,000 but mark the decimal in 52870,5.
// Null stands for input that is refused, which includes a number as large as ten million.
test.each([
  ['1,000,000', 1_000_000],
  ['52870,5', 52_870.5],
  ['10,000,000', null],
  ['abc', null],
  [' ', null],
])('a reading of "%s"', async (typed, expected) => {
  await open();
  openReading('Start of year');
  type('Odometer reading', typed);
  press('Save');
  // Waits for the refusal or the saved row first; otherwise the table could be read before the
  // save has finished.
  if (expected === null) await screen.findByText(/^Enter the reading/);
  else await screen.findByText(/on 1 July 2025/, { selector: 'button *' });
  expect((await readings()).map(({ reading }) => reading)).toEqual(expected === null ? [] : [expected]);
});

test('exports the year in English with its drivers, also without the list of members', async () => {
  await backend.insert('mileage_trips', [
    aTrip({ trip_date: '2026-02-01', vehicle_id: van.id }),
    aTrip({ trip_date: '2026-02-02', driver_id: crew.id }),
  ]);
  // The trip gets a shortened driver name of its own, which differs from the name in the team
  // list. This shows below which of the two was used.
  await sql(`update mileage_trips set driver_name = 'Cora H.' where driver_id = '${crew.id}'`);
  await open();
  press('Export CSV');
  await waitFor(() => expect(shareFile).toHaveBeenCalledOnce());
  const path = 'documents/Tavrel-mileage-2025-26.csv';
  expect(vi.mocked(shareFile).mock.calls[0]![0]).toBe(path);
  // Keeps the trip rows, which start with their date, and drops the other lines of the file.
  const [first, second] = (await files.read(path))!.split('\n').filter((line) => line.startsWith('2026-'));
  // The archived van is still named for the trip it made.
  expect(first).toMatch(/,16\.09,road distance,Business,Old van,Olive Field,88,Yes,No$/);
  // This trip has no vehicle, so that column is empty, and the driver's full name comes from the
  // team list.
  expect(second).toMatch(/,,Cora Hedge,88,No,No$/);

  // Without the team list the export still succeeds and falls back to the name kept on the trip.
  backend.faults.next({ path: /get_team_directory/ }, { status: 500, body: {} });
  await findAndPress('Export CSV');
  await waitFor(() => expect(shareFile).toHaveBeenCalledTimes(2));
  expect(await files.read(path)).toContain(',Cora H.,');

  // This share resolves instead of throwing, yet the result has to reach the user as a failed
  // export.
  vi.mocked(shareFile).mockResolvedValueOnce('unavailable');
  await findAndPress('Export CSV');
  await screen.findByText('Could not export. Try again.');

  setLookupLanguage('es');
  await findAndPress('Export CSV');
  // The fourth call, as the unavailable attempt counts too.
  await waitFor(() => expect(shareFile).toHaveBeenCalledTimes(4));
  // The app's language is Spanish by now, but the words in the file stay English.
  expect(await files.read(path)).toMatch(/,road distance,Business,.*,Yes,No\n/);
});

import 'fake-indexeddb/auto';
import { beforeAll, expect, test } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aClient, aJob } from '../../tests/support/records.ts';
import { fetchQuickAddWorkload } from './quickAddWorkload';

const backend = freshBackend();
const { owner, stranger } = people;

beforeAll(() => signInApp(backend, 'office'));

test('days with more jobs than one answer holds come whole and in run order', async () => {
  const jobs = Array.from({ length: 101 }, (_, index) =>
    aJob({ scheduled_date: index % 2 ? '2025-01-07' : '2025-01-06', sort_order: 101 - index }),
  );
  await backend.insert('jobs', [
    ...jobs,
    aJob({ scheduled_date: '2025-01-05' }),
    aJob({ scheduled_date: '2025-01-08' }),
    aJob({ archived: true }),
    aJob({ status: 'skipped' }),
    aJob({ status: 'washed_out' }),
    aJob({ user_id: stranger.id }),
  ]);
  const { jobsByDate } = await fetchQuickAddWorkload(owner.id, '2025-01-06', '2025-01-07');
  const idsOn = (day: string) => jobs.filter((job) => job.scheduled_date === day).map(({ id }) => id);
  expect(Object.entries(jobsByDate).map(([day, rows]) => [day, rows.map(({ id }) => id)])).toEqual(
    expect.arrayContaining([
      ['2025-01-06', idsOn('2025-01-06').reverse()],
      ['2025-01-07', idsOn('2025-01-07').reverse()],
    ]),
  );
  expect(Object.keys(jobsByDate)).toHaveLength(2);
});

test('a job is at its own address, or at the client’s', async () => {
  const client = aClient({ address_text: '1 Home St', lat: -27.1, lng: 153.1 });
  const property = { id: client.id, user_id: owner.id, client_id: client.id, address_text: '2 Rental Rd' };
  const own = { client_id: client.id, scheduled_date: '2025-02-03', lat: -27.9, lng: null };
  await backend.insert('clients', [client]);
  await backend.insert('client_properties', [property]);
  await backend.insert('jobs', [
    aJob({ ...own, sort_order: 1, property_id: property.id, location_address: '2 Rental Rd' }),
    aJob({ ...own, sort_order: 2, location_address: 'Somewhere else' }),
  ]);
  const { jobsByDate } = await fetchQuickAddWorkload(owner.id, '2025-02-03', '2025-02-03');
  expect(jobsByDate['2025-02-03']).toMatchObject([
    { clientId: client.id, clientName: 'Ada Fern', address: '2 Rental Rd', lat: -27.9, lng: 153.1 },
    { address: '1 Home St', lat: -27.1, lng: 153.1 },
  ]);
});

test('the working week', async () => {
  const day = (day_of_week: number, max_minutes: number | null, is_active: boolean | null) => ({
    user_id: owner.id,
    day_of_week,
    max_minutes,
    is_active,
  });
  await backend.insert('user_schedules', [day(0, 0, false), day(1, 300, null), day(2, null, true)]);
  expect(await fetchQuickAddWorkload(owner.id, '2025-03-03', '2025-03-09')).toEqual({
    jobsByDate: {},
    capacity: { 0: 0, 1: 300 },
    inactiveDows: new Set([0]),
  });
});

/*
 * Checks how a booked job is put in its place on a day, against one backend and one phone shared
 * by the tests. `aDay` writes a client and jobs to the backend and returns helpers: `finish`
 * applies a plan given as job indexes, and `places` reads back the sort orders, listed by job and
 * not by place.
 */
import { expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { getBusinessDateOffset } from '@/core/businessDay';
import { setCachedBusinessId } from '@/core/identity';
import { applyQuickAddBookingOrder } from './dayOrder';
import { MissingSavedBookingError, type QuickAddOrderReceipt } from './orderReceipt';

const backend = freshBackend();
const phone = freshPhone(backend);
const businessId = people.owner.id;
const ORDER = { path: '/rest/v1/rpc/set_day_order' };

/**
 * Goes up with each day made, so no two days share a date and jobs left by earlier tests don't
 * count.
 */
let days = 0;

/** Creates a new day with jobs at these places. The last job is the booked one. */
async function aDay(jobs: (number | null | Partial<Row<'jobs'>>)[]) {
  const date = getBusinessDateOffset('2031-01-01', days++);
  const client = aClient();
  const rows = jobs.map((job) =>
    aJob({
      client_id: client.id,
      scheduled_date: date,
      ...(job instanceof Object ? job : { sort_order: job }),
    }),
  );
  await backend.insert('clients', [client]);
  await backend.insert('jobs', rows);
  const ids = rows.map(({ id }) => id);
  return {
    date,
    ids,
    places: () => Promise.all(ids.map(async (id) => (await phone.read(id)).sort_order)),
    /** `planned`: the indexes of these jobs, in the planned order. */
    finish: (planned: number[], fields: Partial<QuickAddOrderReceipt> = {}) =>
      applyQuickAddBookingOrder(
        { businessId, date, jobId: ids.at(-1)!, orderedIds: planned.map((index) => ids[index]!), ...fields },
        businessId,
      ),
  };
}

test('the job gets its place, also beside unplaced jobs and ones that are not run', async () => {
  const day = await aDay([
    1,
    null,
    { sort_order: 7, status: 'skipped' },
    { sort_order: 8, archived: true },
    9,
  ]);
  // Without the booked job 4 the plan is 1, 0, which fits only if the day lists the unplaced job
  // first. The three then get places 1 to 3, while the skipped and the archived job keep 7 and 8.
  expect(await day.finish([1, 4, 0])).toEqual({ positionChanged: false });
  expect(await day.places()).toEqual([3, 1, 7, 8, 2]);
});

test('a long day is read whole', async () => {
  const places = Array.from({ length: 51 }, (_, index) => index);
  const day = await aDay(places);
  // The last job moves to the front, so job 49 ends at place 51. A read that stopped short would
  // miss the booked job or make the plan look outdated.
  expect(await day.finish([50, ...places.slice(0, 50)])).toEqual({ positionChanged: false });
  expect((await day.places()).slice(-2)).toEqual([51, 1]);
});

// Job 2 is the booked one and is left out of the comparison. That leaves 1, 0 against 0, 1 in the
// first case, and 0 against 0, 1 in the second.
test.each([
  ['was reordered meanwhile', [1, 2, 0], {}, true],
  ['has got another job', [2, 0], {}, true],
  ['was never checked', [2], { preserveCurrentOrder: true }, false],
])(
  'a day that %s keeps its order, and the day that the job left is closed up',
  async (_case, planned, fields, positionChanged) => {
    const left = await aDay([2, 5]);
    const day = await aDay([10, 20, 30]);
    expect(await day.finish(planned, { sourceDate: left.date, ...fields })).toEqual({ positionChanged });
    // Not even renumbered to 1, 2, 3, so no order was saved for this day.
    expect(await day.places()).toEqual([10, 20, 30]);
    expect(await left.places()).toEqual([1, 2]);
  },
);

test('a job that has left the day is missed', async () => {
  const day = await aDay([10, { status: 'washed_out' }]);
  await expect(day.finish([1, 0])).rejects.toBeInstanceOf(MissingSavedBookingError);
  expect(backend.faults.requests(ORDER)).toEqual([]);
});

test.each(['cut', 'lost-answer', { status: 502 }] as const)(
  'after %j it fails, and can be repeated',
  async (fault) => {
    const day = await aDay([1, 2, 2]);
    backend.faults.next(ORDER, fault);
    await expect(day.finish([0, 2, 1])).rejects.toBeInstanceOf(Error);
    // The first save may have reached the backend or not. The plan fits both ways, because the
    // booked job's own place isn't compared.
    expect(await day.finish([0, 2, 1])).toEqual({ positionChanged: false });
    expect(await day.places()).toEqual([1, 3, 2]);
  },
);

test('nothing is written once another business is signed in', async () => {
  const day = await aDay([1, 2]);
  const read = { method: 'GET', path: '/rest/v1/jobs' };
  const held = backend.faults.next(read, 'late-answer');
  const finishing = day.finish([1, 0]);
  await vi.waitUntil(() => backend.faults.requests(read).length, 10_000);
  // The check before the read has passed, so it is the one after the read that refuses. Nothing
  // signs the old business in again, so this test must stay last.
  setCachedBusinessId('another');
  held.release();
  await expect(finishing).rejects.toThrow('Invalid booking order receipt');
  expect(await day.places()).toEqual([1, 2]);
});

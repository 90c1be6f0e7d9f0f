import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows';
import { setCachedBusinessId, setCachedRole, setCachedTzid, setCachedUserId } from '@/core/identity';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aJob } from '../../../tests/support/records';
import { subscribeJobTimes } from '../jobTimeChanges';
import { settleNeighbourSplits } from './settleSplits';

const backend = freshBackend();
const { owner } = people;
const at = (time: string) => `2025-01-06T${time}:00+00:00`;
const now = Date.parse(at('12:00'));

beforeAll(() => signInApp(backend, 'owner'));
beforeEach(async () => {
  backend.faults.reset();
  await backend.regions.AU.db.query('delete from job_time_logs');
  await backend.regions.AU.db.query('update jobs set archived = true');
  setCachedUserId(owner.id);
  setCachedBusinessId(owner.id);
  setCachedRole('admin');
  setCachedTzid('Etc/GMT');
});

let streets = 0;
/** The owner's stay at the first of two finished jobs of one street. */
async function aStay(from: string, to: string): Promise<string[]> {
  const place = { lat: -33 - streets++, lng: 151, status: 'completed' } as const;
  const jobs: Row<'jobs'>[] = [aJob({ ...place, sort_order: 1 }), aJob({ ...place, sort_order: 2 })];
  await backend.insert('jobs', jobs);
  const stay = { id: randomUUID(), user_id: owner.id, worker_id: owner.id, job_id: jobs[0]!.id };
  await backend.insert('job_time_logs', [{ ...stay, arrived_at: at(from), departed_at: at(to) }]);
  return jobs.map(({ id }) => id);
}
const visits = async () => {
  const { rows } = await backend.regions.AU.db.query(
    `select job_id, to_char(arrived_at at time zone 'UTC', 'HH24:MI') as from from job_time_logs
      where removed_at is null order by arrived_at`,
  );
  return rows.map((row) => [row.job_id, row.from]);
};

test('the owner’s stays are shared out once, and one that is refused holds up no other', async () => {
  const [[first], [second, neighbour]] = [await aStay('08:00', '09:00'), await aStay('10:00', '11:00')];
  const heard = vi.fn();
  const stop = subscribeJobTimes(heard);
  backend.faults.next(
    { path: '/rest/v1/rpc/apply_neighbour_split' },
    { status: 400, body: { code: 'P0001' } },
  );

  const [counted, joined] = await Promise.all([
    settleNeighbourSplits({ now }),
    settleNeighbourSplits({ now }),
  ]);
  expect([counted, joined]).toEqual([1, 1]);
  const shared = [
    [second, '10:00'],
    [neighbour, '10:30'],
  ];
  expect(await visits()).toEqual([[first, '08:00'], ...shared]);

  expect(await settleNeighbourSplits({ now: now + 299_999 })).toBe(0);
  expect(await settleNeighbourSplits({ now: now + 300_000 })).toBe(1);
  expect((await visits()).slice(2)).toEqual(shared);
  expect(await settleNeighbourSplits({ now, force: true })).toBe(0);
  expect(heard).toHaveBeenCalledTimes(2);
  stop();
});

test('nobody else’s are, and a failed read is no failure of the app', async () => {
  await aStay('08:00', '09:00');
  backend.faults.next({ path: '/rest/v1/job_time_logs' }, 'cut', { times: Infinity });
  expect(await settleNeighbourSplits({ now, force: true })).toBe(0);
  backend.faults.reset();
  setCachedRole('office');
  expect(await settleNeighbourSplits({ now, force: true })).toBe(0);
  setCachedRole('admin');
  setCachedUserId(people.crew.id);
  expect(await settleNeighbourSplits({ now, force: true })).toBe(0);
  expect(await visits()).toHaveLength(1);
});

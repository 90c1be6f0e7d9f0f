import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { aJob } from '../../tests/support/records.ts';
import { applyScheduleUpdate } from './dayOrderData';

const backend = freshBackend();

test('a job gets its place in the day, unless that is refused', async () => {
  const day = '2025-04-10';
  const [first, second, third] = [1, 2, 3].map((sort_order) => aJob({ scheduled_date: day, sort_order }));
  await backend.insert('jobs', [first!, second!, third!]);
  await signInApp(backend, 'office');
  await applyScheduleUpdate(third!.id, day, 1);
  const { rows } = await backend.regions.AU.db.query('select id from jobs order by sort_order');
  expect(rows.map(({ id }) => id)).toEqual([first!.id, third!.id, second!.id]);

  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const refused = applyScheduleUpdate(third!.id, '2025-04-11', 1);
  await expect(refused).rejects.toMatchObject({ message: 'Access denied', code: 'P0001' });
  expect(log).toHaveBeenCalledWith('applyScheduleUpdate (RPC) failed', expect.anything());
});

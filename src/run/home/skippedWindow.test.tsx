import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test } from 'vitest';
import { claimDataCachesFor } from '@/core/offline/caches';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend.ts';
import { homePhone, JOBS_READ, MONDAY, until } from '../../../tests/support/homeDay.ts';
import { aHomeJob } from '../../../tests/support/homeJobs.ts';
import { people } from '../../../tests/support/people.ts';
import { readStillSkippedVisit, useRollingSkipped } from './skippedWindow';
import type { HomeJob } from './types';

const backend = freshBackend();
const phone = homePhone(backend);
const business = people.owner.id;
const COPY = `tavrel.rollingSkipped.v1.${business}`;

const skip = (scheduled_date: string, more: Parameters<typeof phone.book>[0] = {}) =>
  phone.book({ status: 'skipped', scheduled_date, ...more });

function mount() {
  const { result, rerender, unmount } = renderHook(({ shown, key }) => useRollingSkipped(shown, key), {
    initialProps: { shown: [] as HomeJob[], key: 0 },
  });
  const lists = (ids: string[]) => waitFor(() => expect(result.current.map(({ id }) => id)).toEqual(ids));
  return { rerender, unmount, lists };
}

test('lists the last 30 days and all ahead, latest first; the shown jobs win without another read', async () => {
  const oldest = await skip('2025-03-09');
  const second = await skip(MONDAY, { sort_order: 2 });
  const first = await skip(MONDAY, { sort_order: 1 });
  const ahead = await skip('2025-04-14');
  await skip('2025-03-08');
  await skip(MONDAY, { archived: true });
  await phone.book();
  const { lists, rerender } = mount();
  await lists([ahead, first, second, oldest]);

  const restored = aHomeJob({ id: first, scheduled_date: MONDAY });
  const justSkipped = aHomeJob({ status: 'skipped', scheduled_date: MONDAY, sort_order: 3 });
  rerender({ shown: [restored, justSkipped], key: 0 });
  await lists([ahead, second, justSkipped.id, oldest]);

  await phone.elsewhere(ahead, { status: 'pending' });
  rerender({ shown: [], key: 1 });
  await lists([first, second, oldest]);
  expect(backend.faults.requests(JOBS_READ)).toHaveLength(2);
});

test('without the backend the phone’s copy is shown, until another member takes the phone', async () => {
  await claimDataCachesFor(business);
  const id = await skip(MONDAY);
  const online = mount();
  await online.lists([id]);
  await until(async () => expect(await storage.get(COPY)).toContain(id));
  online.unmount();

  backend.faults.next(JOBS_READ, 'cut', { times: Infinity });
  await mount().lists([id]);

  await act(() => claimDataCachesFor(people.crew.id));
  expect(await storage.get(COPY)).toBeNull();
});

test('a visit is still skipped unless it was restored, deleted or is another business’s', async () => {
  const id = await skip(MONDAY);
  expect(await readStillSkippedVisit(business, id)).toEqual({ id, seasonal_plan_id: null });
  expect(await readStillSkippedVisit(people.stranger.id, id)).toBeNull();
  expect(await readStillSkippedVisit(business, await phone.book())).toBeNull();
  expect(await readStillSkippedVisit(business, await skip(MONDAY, { archived: true }))).toBeNull();

  backend.faults.next(JOBS_READ, { status: 500 });
  await expect(readStillSkippedVisit(business, id)).rejects.toThrow();
});

/*
 * Drives the search hook with fake timers and a mocked `searchTrips`, so that each test decides
 * when typing pauses and when an answer arrives. The tests cover the 250 ms pause, answers that
 * arrive out of order, and a retry after a failure.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MileageContext } from '@/utils/mileage/records';
import { searchTrips } from '@/utils/mileage/tripData';
import type { CappedTrips } from '@/utils/mileage/tripLists';
import { aTrip } from '../../tests/support/records';
import { useTripSearch } from './useTripSearch';

vi.mock('@/utils/mileage/tripData', () => ({ searchTrips: vi.fn() }));

const ctx = {} as MileageContext;
const found = { rows: [aTrip()], capped: false };
const search = vi.mocked(searchTrips);

beforeEach(() => {
  vi.useFakeTimers();
  // The reset also drops the calls counted and the implementation set by the test before.
  search.mockReset().mockResolvedValue(found);
});
afterEach(() => vi.useRealTimers());

function open() {
  const { result, rerender } = renderHook(({ active }) => useTripSearch(ctx, active), {
    initialProps: { active: true },
  });
  // `state` is a getter because `result.current` changes with each render; a plain property would
  // keep the first state.
  return {
    get state() {
      return result.current.state;
    },
    type: (text: string) => act(() => result.current.setText(text)),
    refresh: () => act(() => result.current.refresh()),
    switch: (active: boolean) => rerender({ active }),
  };
}
/**
 * The async variant also lets promises settle, so a mocked answer has reached the state when this
 * resolves.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test('asks once when the typing pauses, and never for one letter', async () => {
  const log = open();
  // Each text comes 200 ms after the last and restarts the pause. The final 50 ms complete 250 ms
  // after 'hugo '.
  for (const text of ['h', 'hu', 'hug', 'hugo', 'hugo ']) {
    log.type(text);
    await wait(200);
  }
  expect(search).not.toHaveBeenCalled();
  await wait(50);
  expect(search).toHaveBeenCalledExactlyOnceWith(ctx, 'hugo ');
  expect(log.state).toEqual({ kind: 'done', ...found });

  log.type(' *h* ');
  await wait(250);
  expect(log.state).toEqual({ kind: 'idle' });
  expect(search).toHaveBeenCalledOnce();
});

test('a late answer replaces neither a newer one nor the empty search', async () => {
  // Holds one resolver per search, in the order of the calls, so the test can answer the second
  // search before the first.
  const answers: ((list: CappedTrips) => void)[] = [];
  search.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const log = open();
  log.type('fay');
  await wait(250);
  log.type('hugo');
  await wait(250);
  expect(log.state).toEqual({ kind: 'searching' });
  // `capped: true` tells this answer from `found`.
  const newest = { rows: [aTrip()], capped: true };
  await act(async () => answers[1]!(newest));
  await act(async () => answers[0]!(found));
  expect(log.state).toEqual({ kind: 'done', ...newest });

  log.type('hugo hill');
  await wait(250);
  // Switches the search off while its third request is still running.
  log.switch(false);
  await act(async () => answers[2]!(found));
  expect(log.state).toEqual({ kind: 'idle' });
});

test('says that a search has failed, and tries again at once', async () => {
  search.mockRejectedValueOnce(new Error('offline'));
  const log = open();
  log.type('hugo');
  await wait(250);
  expect(log.state).toEqual({ kind: 'failed' });
  // No timer is advanced here, so the retry can't depend on the typing pause.
  await log.refresh();
  expect(log.state).toEqual({ kind: 'done', ...found });
});

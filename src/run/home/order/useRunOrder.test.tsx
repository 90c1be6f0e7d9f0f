import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { links } from '@/platform/links';
import { freshBackend } from '../../../../tests/support/backend';
import { aHomeJob } from '../../../../tests/support/homeJobs';
import { freshPhone } from '../../../../tests/support/freshPhone';
import { people } from '../../../../tests/support/people';
import { useHomeData } from '../day/useHomeData';
import { useHomeModals } from '../homeModals';
import { useHomeToasts } from '../homeToasts';
import type { HomeScope } from '../scope';
import { useRunOrder } from './useRunOrder';

const backend = freshBackend();
const phone = freshPhone(backend);
const JOB_WRITE = { method: 'PATCH', path: '/rest/v1/jobs' };
const owner = people.owner.id;
let days = 0;

afterEach(cleanup);

/** The owner's run on a day of its own: a and c are the owner's, b is the crew's, and d is done. */
async function ownersRun() {
  const day = `2025-02-${10 + ++days}`;
  const jobs = [{}, { assigned_to: people.crew.id }, {}, { status: 'completed' }] as const;
  for (const [i, fields] of jobs.entries())
    await phone.job({
      scheduled_date: day,
      sort_order: i + 1,
      notes: 'abcd'[i],
      assigned_to: owner,
      ...fields,
    });

  const { result, rerender } = renderHook(
    (viewed) => {
      const scope = {
        data: useHomeData(viewed),
        modals: useHomeModals(),
        toasts: useHomeToasts(),
        day: viewed,
      };
      return {
        ...scope,
        ...useRunOrder({ ...scope, isToday: false, tzid: 'Africa/Abidjan', filter: owner } as HomeScope),
      };
    },
    { initialProps: day },
  );
  await waitFor(() => expect(result.current.data.loadCount).toBeGreaterThan(0));
  return {
    result,
    view: rerender,
    /** Swaps the owner's two jobs. `time` locks the one that is now first. */
    swap: (time?: string) => {
      const ordered = result.current.reorderJobs.toReversed();
      return result.current.handleManualReorderConfirm(ordered, time ? [{ job: ordered[0]!, time }] : []);
    },
    storedOrder: async () => {
      const sql =
        "select string_agg(notes, '' order by sort_order) as jobs from jobs where scheduled_date = $1";
      return (await backend.regions.AU.db.query(sql, [day])).rows[0].jobs;
    },
  };
}

test("one person's new order leaves the others in their places, and its lock shows", async () => {
  const { result, swap, storedOrder } = await ownersRun();
  await act(() => swap('10:00'));
  expect(await storedOrder()).toBe('cbad');
  expect(result.current.toasts.toastMessage).toBe('Run reordered');
  await waitFor(() => expect(result.current.dayRunJobs[0]?.calculated_window).toBe('~ 10:00 - 10:45'));
});

test('who sorts an older list leaves alone what others have sorted since', async () => {
  const { result, storedOrder } = await ownersRun();
  const { day } = result.current;
  for (const notes of ['e', 'f', 'g']) {
    await phone.job({ scheduled_date: day, assigned_to: owner, sort_order: 9, notes });
  }
  await act(() => result.current.data.fetchRemoteData());
  act(() => result.current.openReorder());
  const list = result.current.reorderJobs;
  expect(list.map(({ notes }) => notes).join('')).toBe('acefg');
  const turnRound =
    "update jobs set sort_order = 200 - ascii(notes) where scheduled_date = $1 and notes >= 'e'";
  await backend.regions.AU.db.query(turnRound, [day]);
  const [a, c, ...rest] = list;
  await act(() => result.current.handleManualReorderConfirm([c!, a!, ...rest]));
  expect(await storedOrder()).toBe('cbadgfe');
});

test('a lock that is refused leaves the order as it was', async () => {
  const { result, swap, storedOrder } = await ownersRun();
  backend.faults.next(JOB_WRITE, { status: 403, body: { code: '42501' } });
  await act(() => swap('10:00'));
  expect(await storedOrder()).toBe('abcd');
  expect(result.current.toasts.toastMessage).toBeNull();
});

test('the order reaches its own day when the user steps on while a lock is saved', async () => {
  const { result, swap, view, storedOrder } = await ownersRun();
  const slow = backend.faults.next(JOB_WRITE, 'stall');
  const saving = swap('10:00');
  await waitFor(() => expect(backend.faults.requests(JOB_WRITE)).toHaveLength(1));
  view('2025-01-20');
  slow.release();
  await act(() => saving);
  expect(await storedOrder()).toBe('cbad');
  expect(result.current.data.rawJobs).toEqual([]);
});

test('offline, neither the reorder list nor the optimiser starts', async () => {
  const { result } = await ownersRun();
  backend.faults.next({}, 'cut', { times: Infinity });
  await act(() => result.current.data.fetchRemoteData());
  await waitFor(() => expect(result.current.data.isOffline).toBe(true));
  phone.toasts.length = 0;
  act(() => result.current.openReorder());
  await result.current.optimiseFromHeader();
  expect(result.current.reorderVisible).toBe(false);
  expect(result.current.toasts.toastMessage).toBe('Reorder requires internet connection');
  expect(phone.toasts).toEqual(['Cannot optimize route while offline.']);
});

test('a second tap on Optimise does nothing while the first is at work', async () => {
  const { result } = await ownersRun();
  const asked = vi.fn(async () => false);
  onTestFinished(__registerDialogHost(asked));
  const { optimiseFromHeader } = result.current;
  await Promise.all([optimiseFromHeader(), optimiseFromHeader()]);
  expect(asked).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ confirmText: 'Go to Settings' }));
  await optimiseFromHeader();
  expect(asked).toHaveBeenCalledTimes(2);
});

test('optimising shows until it ends, also when it fails', async () => {
  const { result } = await ownersRun();
  backend.faults.next({}, 'cut', { times: Infinity });
  onTestFinished(__registerDialogHost(async () => false));
  let running: Promise<void>;
  act(() => void (running = result.current.optimizeRun('nearest')));
  expect(result.current.isOptimising).toBe(true);
  await act(() => running);
  expect(result.current.isOptimising).toBe(false);
});

test('the maps app is asked for until one is kept, and never opens without an address', async () => {
  const { result } = await ownersRun();
  const opened = vi.spyOn(links, 'open').mockResolvedValue();
  onTestFinished(__registerDialogHost(async () => true));
  const job = aHomeJob({ address: '1 Bay St' });

  await act(() => result.current.openCardMap(job));
  expect(opened).not.toHaveBeenCalled();
  await act(() => result.current.handleOpenMap('waze'));
  await act(() => result.current.openCardMap(job));
  await act(() => result.current.openCardMap(aHomeJob({ address: 'Sin dirección' })));
  expect(opened.mock.calls.flat()).toEqual(Array(2).fill(expect.stringContaining('/ul?q=1%20Bay%20St')));
  expect(result.current.modals.mapJob).toBeNull();
  expect(result.current.toasts.toastMessage).toBe('No address on file');
});

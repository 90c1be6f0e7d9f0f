import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { people } from '../../../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../../../tests/support/records.ts';
import { setCachedTzid } from '@/core/identity';
import { cacheJobs } from '@/core/offline/caches';
import { amountToCharge, billedAmount } from '@/invoicing/sheetEntries';
import { useJobHistoryData } from './useJobHistoryData';
import { useWeeklyAverage } from './useWeeklyAverage';

const backend = freshBackend();
freshPhone(backend);

const HISTORY = { path: '/rest/v1/rpc/get_invoice_history_page' };
const failNext = () => backend.faults.next(HISTORY, { status: 400, body: { code: 'XX000', message: 'No' } });
const delayNext = () => backend.faults.next(HISTORY, 'stall', { ms: 600 });
const requests = () => backend.faults.requests(HISTORY).length;
const done = { status: 'completed' } as const;
const cat = aClient({ name: 'Cat' });

beforeAll(async () => {
  await backend.insert('clients', [cat]);
  const paid_at = new Date().toISOString();
  await backend.insert('invoices', [anInvoice({ client_id: cat.id, status: 'paid', paid_at })]);
  await backend.insert(
    'jobs',
    Array.from({ length: 220 }, () => aJob(done)),
  );
});
afterEach(cleanup);

async function open() {
  const { result } = renderHook(useJobHistoryData);
  await waitFor(() => expect(result.current.loading).toBe(false));
  return result;
}

test('a page takes one request, and a refresh brings back as many rows as were on show', async () => {
  const list = await open();
  await act(() => Promise.all([list.current.loadMore(), list.current.loadMore()]));
  await act(list.current.loadMore);
  expect([list.current.allJobs.length, requests()]).toEqual([150, 3]);

  act(() => list.current.setAllJobs((rows) => rows.slice(0, 130)));
  await act(list.current.fetchHistory);
  expect([list.current.allJobs.length, requests()]).toEqual([150, 6]);
  expect(list.current).toMatchObject({
    hasMore: true,
    totalCount: 221,
    userProfile: { id: people.owner.id },
  });
});

test('typing asks once; until then the old rows stay without their counts, and their late page is dropped', async () => {
  const list = await open();
  delayNext();
  let latePage: Promise<void>;
  act(() => void (latePage = list.current.loadMore()));
  for (const typed of ['c', 'ca', 'cat']) act(() => list.current.setSearchQuery(typed));
  expect(list.current.allJobs).toHaveLength(50);
  expect(list.current).toMatchObject({ resultsMatchScope: false, counts: null, hasMore: false });

  await waitFor(() => expect(list.current.resultsMatchScope).toBe(true));
  await act(() => latePage);
  expect(list.current.allJobs).toMatchObject([{ service_type: 'Invoice', client: { name: 'Cat' } }]);
  expect([list.current.loadingMore, requests()]).toEqual([false, 3]);
});

test('a row that the user changes while the list loads isn’t shown as before until the next load', async () => {
  const list = await open();
  const late = backend.faults.next(HISTORY, 'late-answer');
  let load: Promise<void>;
  act(() => void (load = list.current.fetchHistory()));
  await expect.poll(requests).toBe(2);
  act(() => list.current.setAllJobs((rows) => rows.slice(1)));
  late.release();
  await act(() => load);
  expect(list.current).toMatchObject({ loading: false, allJobs: { length: 49 } });
  await act(list.current.fetchHistory);
  expect(list.current.allJobs).toHaveLength(50);
});

test('a load that ends out of focus changes nothing', async () => {
  const list = await open();
  act(() => list.current.setAllJobs(() => []));
  list.current.isMountedRef.current = false;
  await act(list.current.fetchHistory);
  expect(list.current.allJobs).toEqual([]);
});

test('a failed page can be asked for again; a failed refresh keeps the rows but not their counts', async () => {
  const list = await open();
  failNext();
  await act(list.current.loadMore);
  expect(list.current).toMatchObject({ pageLoadFailed: true, hasMore: true });
  await act(list.current.loadMore);
  expect(list.current).toMatchObject({ pageLoadFailed: false, staleDataWarning: null });

  failNext();
  await act(list.current.fetchHistory);
  expect(list.current.allJobs).toHaveLength(100);
  expect(list.current).toMatchObject({ resultsMatchScope: true, counts: null, hasMore: false });
  expect(list.current.staleDataWarning).toMatch(/^Couldn't Refresh History — Showing locally saved/);
});

test('when the first load fails, the finished jobs that home has cached stand in', async () => {
  const fromHome = { ...aJob({ ...done, price: 60 }), clients: cat, billed: { price: 60, amount: 66 } };
  await cacheJobs([
    fromHome,
    aJob(),
    aJob({ ...done, archived: true }),
    aJob({ ...done, user_id: people.stranger.id }),
  ]);
  failNext();
  const list = await open();
  expect(list.current.allJobs).toMatchObject([{ id: fromHome.id, client: { id: cat.id, name: 'Cat' } }]);
  expect(list.current.allJobs.map((row) => [billedAmount(row), amountToCharge(row)])).toEqual([[66, 66]]);
  expect(list.current.resultsMatchScope).toBe(false);

  await act(list.current.fetchHistory);
  expect(list.current).toMatchObject({ resultsMatchScope: true, staleDataWarning: null });
});

test('the weekly average is that of the newest call, and goes when that fails', async () => {
  setCachedTzid('Australia/Brisbane');
  const { result } = renderHook(useWeeklyAverage);
  await act(result.current.fetchWeeklyAverage);
  expect(result.current.yearToDate).toBe(60);

  delayNext();
  await act(async () => {
    const older = result.current.fetchWeeklyAverage();
    await expect.poll(requests).toBe(2);
    failNext();
    await Promise.all([older, result.current.fetchWeeklyAverage()]);
  });
  expect(result.current).toMatchObject({ loading: false, yearToDate: null, weeklyAverage: null });
});

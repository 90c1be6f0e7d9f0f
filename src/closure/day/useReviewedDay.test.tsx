import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../../tests/support/records.ts';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { useReviewedDay } from './useReviewedDay';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

const [MONDAY, TUESDAY] = ['2025-01-06', '2025-01-07'];
const JOBS = { path: '/rest/v1/jobs' };
const ada = aClient();
const crew = people.crew.id;

beforeAll(async () => {
  await backend.insert('clients', [ada]);
  await backend.insert('jobs', [
    aJob({ client_id: ada.id, status: 'completed', assigned_to: crew }),
    aJob({ client_id: ada.id, status: 'skipped', scheduled_date: TUESDAY }),
    aJob({ client_id: ada.id, scheduled_date: TUESDAY }),
  ]);
  await backend.insert('invoices', [anInvoice({ client_id: ada.id, due_date: '2025-01-05' })]);
  const hours = { clock_in: `${MONDAY}T07:00Z`, clock_out: `${MONDAY}T09:00Z` };
  await backend.insert('time_entries', [
    { business_id: people.owner.id, user_id: crew, scheduled_date: MONDAY, ...hours },
  ]);
});

async function open() {
  const told = vi.fn<DialogHost>().mockResolvedValue(true);
  __registerDialogHost(told);
  const { result, rerender } = renderHook(({ date }) => useReviewedDay(date), {
    initialProps: { date: MONDAY },
  });
  const loaded = () => waitFor(() => expect(result.current.refreshing).toBe(false));
  return { result, told, loaded, goTo: (date: string) => rerender({ date }) };
}

test('a day has its jobs, its shifts, what is owed and who comes next', async () => {
  const { result, told, loaded } = await open();
  expect(result.current.refreshing).toBe(true);
  await loaded();
  expect(result.current).toMatchObject({
    jobRows: [{ clientName: 'Ada Fern', operatorName: people.crew.full_name }],
    shiftRows: [{ durationMin: 120, earned: 60 }],
    uninvoicedJobs: [{ price: 60 }],
    overdueInvoices: [{ due_date: '2025-01-05' }],
    nextRun: { date: TUESDAY, clients: [{ clientName: 'Ada Fern' }] },
    missingClockIns: [],
  });
  expect(told).not.toHaveBeenCalled();
});

test('who works on Saturdays has the next run then', async () => {
  const [FRIDAY, SATURDAY, NEXT_MONDAY] = ['2025-01-10', '2025-01-11', '2025-01-13'];
  const booked = [NEXT_MONDAY, SATURDAY].map((scheduled_date) => aJob({ client_id: ada.id, scheduled_date }));
  await backend.insert('jobs', booked);
  const { result, loaded, goTo } = await open();
  await loaded();
  goTo(FRIDAY);
  await waitFor(() => expect(result.current.nextRun).toMatchObject({ date: SATURDAY, clients: [{}] }));
});

test('who began a job that somebody else got since keeps the hours', async () => {
  const WEDNESDAY = '2025-01-08';
  const worked = { started_at: `${WEDNESDAY}T12:00Z`, completed_at: `${WEDNESDAY}T14:30Z` };
  const job = aJob({ client_id: ada.id, scheduled_date: WEDNESDAY, assigned_to: crew, ...worked });
  await backend.insert('jobs', [job]);
  await backend.regions.AU.db.query('update jobs set assigned_to = $1 where id = $2', [
    people.office.id,
    job.id,
  ]);
  const { result, loaded, goTo } = await open();
  await loaded();
  goTo(WEDNESDAY);
  await waitFor(() =>
    expect(result.current.shiftRows).toMatchObject([{ userId: crew, durationMin: 150, derived: true }]),
  );
});

test('a late answer never replaces the day that was chosen since', async () => {
  const { result, loaded, goTo } = await open();
  await loaded();
  const monday = backend.faults.next(JOBS, 'late-answer');
  act(() => void result.current.loadClosureDay());
  await waitFor(() => expect(backend.faults.requests(JOBS).length).toBeGreaterThan(2));
  goTo(TUESDAY);
  await waitFor(() => expect(result.current.jobRows).toMatchObject([{ status: 'skipped' }]));
  monday.release();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(result.current).toMatchObject({ jobRows: [{ status: 'skipped' }], refreshing: false });
});

test.each([
  ['jobs', 0],
  ['rpc/overdue_invoices', 1],
])('when the %s can’t be read, the user is told', async (table, listed) => {
  backend.faults.next({ path: `/rest/v1/${table}` }, { status: 400, body: { code: 'XX000', message: 'No' } });
  const { result, told, loaded } = await open();
  await loaded();
  expect(told.mock.calls).toMatchObject([[{ title: 'Error' }]]);
  expect(result.current.jobRows).toHaveLength(listed);
});

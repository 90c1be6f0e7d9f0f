/*
 * Drives the day-closure actions through a phone that talks to a test backend, and checks three
 * places after each tap: the lists and notice on screen, the queue of waiting actions, and the
 * backend's row. Faults are planted on a call before the tap that sends it. Tests that leave work
 * waiting call reconnect, which lifts the faults, replays the queue and demands that it ends
 * empty. The setup before each test puts the connection, country, time zone and dialog answer back
 * to known values.
 */
import { cleanup } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { idsOf, openClosure } from '../../../tests/support/dayClosure.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aSeasonalPlan } from '../../../tests/support/records.ts';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { setCachedCountry, setCachedTzid } from '@/core/identity';
import { mergeServerJobs } from '@/core/offline/caches';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { offerSkipOrEndSeason } from '@/jobs/series/billingSeason';

// Wraps the real function in a spy, so it behaves as usual until a test plants a result. The last
// test does so for a single call.
vi.mock(import('@/jobs/series/billingSeason'), async (load) => {
  const real = await load();
  return { ...real, offerSkipOrEndSeason: vi.fn(real.offerSkipOrEndSeason) };
});

const backend = freshBackend();
const phone = freshPhone(backend);
afterEach(cleanup);

/**
 * The calls that faults are planted on. Completing several ordinary visits uses the first, a
 * season's visit has its own, and completing one ordinary visit is a plain PATCH of its row.
 */
const COMPLETE = { path: '/rest/v1/rpc/set_jobs_completed' };
const COMPLETE_SEASONAL = { path: '/rest/v1/rpc/complete_seasonal_visit' };
const WRITE = { method: 'PATCH', path: '/rest/v1/jobs' };

const ask = vi.fn<DialogHost>();
// The reset matters as much as the answer: it drops the calls counted in the test before and the
// “no” that one test gives, so a question is again answered with yes.
beforeEach(() => {
  setOnline(true);
  setCachedCountry('AU');
  setCachedTzid('Australia/Brisbane');
  __registerDialogHost(ask.mockReset().mockResolvedValue(true));
});

/**
 * Inserts the client before the plan that names it, and the plan before the visit. The given
 * fields are spread last, so they win over the ones set here.
 */
async function bookSeasonal(fields: Partial<Row<'jobs'>> = {}): Promise<Row<'jobs'>> {
  const client = aClient();
  const plan = aSeasonalPlan({ client_id: client.id });
  await backend.insert('clients', [client]);
  await backend.insert('seasonal_plans', [plan]);
  return phone.job({ client_id: client.id, seasonal_plan_id: plan.id, ...fields });
}

/** Two ordinary visits and a season's visit, each on its own day. The timers of two were stopped. */
async function threeDays(): Promise<Row<'jobs'>[]> {
  // 08:30 UTC is 18:30 in Brisbane, so a stopped timer can't be mistaken for the default of 17:00.
  // Both visits share these times, which puts the end of the visit of 4 April on the day after it
  // was due.
  const late = { started_at: '2025-04-05T08:00:00+00:00', completed_at: '2025-04-05T08:30:00+00:00' };
  const visits = [
    await phone.job({ scheduled_date: '2025-04-03' }),
    await phone.job({ scheduled_date: '2025-04-04', ...late }),
    await bookSeasonal({ scheduled_date: '2025-04-05', ...late }),
  ];
  // Gives the visits to the offline caches as well, so the phone knows them before a test cuts the
  // connection.
  await mergeServerJobs(visits);
  return visits;
}

/**
 * Planted faults must go before the replay, or the replayed calls could meet them. An empty queue
 * and no toast show that each waiting action was accepted without troubling the user.
 */
async function reconnect(): Promise<void> {
  setOnline(true);
  backend.faults.reset();
  await syncOfflineActions();
  expect(await getQueue()).toEqual([]);
  expect(phone.toasts).toEqual([]);
}

// The number is how many actions still wait in the queue after the tap. When the call for ordinary
// visits is refused, those two wait and the season's visit gets through on its own call, hence 2
// and not 3.
test.each([
  ['online', 0],
  ['offline', 3],
  ['cut', 3],
  ['lost-answer', 3],
  ['refused', 2],
] as const)(
  'late visits are done when their timer was stopped, else at 17:00 of their day: %s',
  async (way, waiting) => {
    const visits = await threeDays();
    if (way === 'offline') setOnline(false);
    if (way === 'refused') backend.faults.next(COMPLETE, { status: 403, body: { code: '42501' } });
    if (way === 'cut' || way === 'lost-answer') {
      // Both calls need the fault, since the three visits are split between them.
      for (const call of [COMPLETE, COMPLETE_SEASONAL]) backend.faults.next(call, way);
    }
    const day = openClosure({ pendingJobs: visits });
    await day.tap(({ handleCompleteAllPending }) => handleCompleteAllPending());

    // The screen looks the same in all five cases: what still waits is no failure to the user, so
    // the list empties and no notice appears.
    expect(day.now).toMatchObject({ pendingJobs: [], notice: null });
    expect(day.onRefresh).toHaveBeenCalledOnce();
    expect(await getQueue()).toHaveLength(waiting);
    await reconnect();
    for (const { id, scheduled_date, completed_at: stoppedAt } of visits) {
      const { status, completed_at } = await phone.read(id);
      // The visit of 3 April has no stop time, so it must end at 17:00+10:00 that day, which is
      // 07:00 UTC. The other two must keep 08:30 UTC of 5 April. Parsing both sides compares the
      // moments, however their offsets are written.
      expect([status, Date.parse(completed_at!)]).toEqual([
        'completed',
        Date.parse(stoppedAt ?? `${scheduled_date}T17:00+10:00`),
      ]);
    }
  },
);

test('a question lists the chosen visits, and a second tap asks no second one', async () => {
  const [first, , last] = await threeDays();
  const day = openClosure({ pendingJobs: [{ ...first!, service_type: '' }, last!] });
  // With “no” as the answer nothing may be completed, which is why both visits are still pending
  // at the end.
  ask.mockResolvedValue(false);
  await day.tap((actions) =>
    Promise.all([
      actions.handleCompleteAllPending(idsOf([first!, last!])),
      actions.handleCompleteAllPending(),
    ]),
  );
  // Matching the whole list of calls fixes its length too, so a question from the second tap would
  // fail here. The pattern also fixes the order of the visits and their short dates.
  expect(ask.mock.calls).toMatchObject([
    [
      {
        title: 'Mark 2 jobs done?',
        message: expect.stringMatching(/^Job · Thu 3 Apr\nLawn mowing · Sat 5 Apr\n/),
      },
    ],
  ]);
  expect(day.now.pendingJobs).toHaveLength(2);
});

test('a visit that the phone can’t keep stays on the list, and the others are done', async () => {
  const visits = await threeDays();
  setOnline(false);
  // Taken before the spy replaces it. Otherwise the fallback below would call the spy itself
  // without end.
  const { set } = storage;
  // Only a write of the pending actions that contains the second visit's id fails. Other keys, and
  // queues without that visit, are stored as usual, so the failure hits one visit of three.
  const full = vi
    .spyOn(storage, 'set')
    .mockImplementation((key, text) =>
      key === 'tavrel_pending_actions' && text.includes(visits[1]!.id)
        ? Promise.reject(new Error('full'))
        : set(key, text),
    );
  const day = openClosure({ pendingJobs: visits });
  await day.tap(({ handleCompleteAllPending }) => handleCompleteAllPending());
  // Storage has to work again before the second tap, which is still made offline and so needs the
  // queue to keep the visit until reconnect.
  full.mockRestore();
  expect(idsOf(day.now.pendingJobs)).toEqual([visits[1]!.id]);
  expect(day.now.notice).toMatch('2 visits completed, 1 failed');

  await day.tap(({ handleCompleteAllPending }) => handleCompleteAllPending());
  expect(day.now.pendingJobs).toEqual([]);
  await reconnect();
  expect(await phone.read(visits[1]!.id)).toMatchObject({ status: 'completed' });
});

test('visits that were on their way at a sign-out wait for their own member', async () => {
  const visits = await threeDays();
  for (const call of [COMPLETE, COMPLETE_SEASONAL]) backend.faults.next(call, 'stall');
  const day = openClosure({ pendingJobs: visits });
  const done = day.tap(({ handleCompleteAllPending }) => handleCompleteAllPending());
  // The sign-in must come while a completion is under way, so the test waits until the season's
  // call has reached the backend.
  await vi.waitFor(() => expect(backend.faults.requests(COMPLETE_SEASONAL)).toHaveLength(1));
  await phone.signIn('office');
  // The faults are lifted before the tap is awaited, since stalled calls would keep it from
  // finishing.
  backend.faults.reset();
  await done;
  // The office member is signed in by now, yet all three entries must carry the owner's id, as the
  // owner made the tap. Queued under the new member, they would be sent in the wrong name.
  expect((await getQueue()).map(({ userId }) => userId)).toEqual(visits.map(() => people.owner.id));
});

// Both kinds of visit have to behave alike, though one is written by a PATCH and the other by the
// season's own call.
test.each([
  ['an ordinary visit', () => phone.job({ scheduled_date: '2025-04-03' }), WRITE],
  ['a season’s visit', () => bookSeasonal({ scheduled_date: '2025-04-03' }), COMPLETE_SEASONAL],
])('%s: what the backend refuses comes back, a lost answer does not', async (_name, book, call) => {
  const visit = await book();
  const day = openClosure({ pendingJobs: [visit] });
  // A refusal is a definite answer, so the row returns to the list with the reason as its notice.
  backend.faults.next(call, { status: 403, body: { code: '42501', message: 'Access denied' } });
  await day.tap(({ handleCompleteJob }) => handleCompleteJob(visit));
  expect(idsOf(day.now.pendingJobs)).toEqual([visit.id]);
  expect(day.now.notice).toBe(t('common.dbErrNoPermission'));

  // Here the backend may have done the work, so the visit stays off the list and the notice of the
  // first try is cleared. The reconnect then has to settle it as completed without an error.
  backend.faults.next(call, 'lost-answer');
  await day.tap(({ handleCompleteJob }) => handleCompleteJob(visit));
  expect(day.now).toMatchObject({ pendingJobs: [], notice: null });
  await reconnect();
  expect(await phone.read(visit.id)).toMatchObject({ status: 'completed' });
});

// The third visit is already completed in the backend though the list still shows it as pending.
// Its skip must change nothing, so the row stays, a notice explains why, and the status is still
// the one it was booked with.
test.each([
  ['unpaid', {}, true],
  ['paid', { payment_status: 'paid' }, true],
  ['done on another phone meanwhile', { status: 'completed' }, false],
] as const)('a visit that is %s is skipped: %s', async (_how, fields, isSkipped) => {
  const visit = await phone.job(fields);
  const day = openClosure({ pendingJobs: [visit] });
  await day.tap(({ handleSkipPendingJob }) => handleSkipPendingJob(visit));
  expect(day.now.pendingJobs).toHaveLength(isSkipped ? 0 : 1);
  expect(day.now.notice).toBe(isSkipped ? null : t('phase3.bookingChanged'));
  expect(await phone.read(visit.id)).toMatchObject(
    isSkipped ? { status: 'skipped', skip_reason: 'Skipped from catchup' } : fields,
  );
});

test('without signal a skip waits on the phone, but not that of a season’s visit', async () => {
  const [visit, , seasonal] = await threeDays();
  // Goes offline only now, because booking the visits needs the backend.
  setOnline(false);
  const day = openClosure({ pendingJobs: [visit!, seasonal!] });
  await day.tap(({ handleSkipPendingJob }) => handleSkipPendingJob(visit!));
  expect(day.now.notice).toBeNull();
  // A season's visit can't be skipped without a connection, so it stays listed with a request to
  // retry, while the ordinary skip before it waits in the queue without a notice.
  await day.tap(({ handleSkipPendingJob }) => handleSkipPendingJob(seasonal!));
  expect(idsOf(day.now.pendingJobs)).toEqual([seasonal!.id]);
  expect(day.now.notice).toBe(t('common.connectionRetry'));
  await reconnect();
  expect(await phone.read(visit!.id)).toMatchObject({ status: 'skipped' });
});

test('a finished job is reopened, unless a payment has begun since', async () => {
  const done = { status: 'completed', completed_at: '2025-04-03T07:00:00+00:00' } as const;
  const [free, settling] = [
    await phone.job(done),
    await phone.job({ ...done, payment_status: 'processing' }),
  ];
  const day = openClosure({ uninvoicedJobs: [settling, free] });
  // The job with the payment comes last, so the notice that remains is the one about its refusal.
  // In the list it stands first, which shows that the row is removed by its identity and not by
  // its place.
  for (const job of [free, settling]) await day.tap(({ handleUndoJob }) => handleUndoJob(job));
  expect(idsOf(day.now.uninvoicedJobs)).toEqual([settling.id]);
  expect(day.now.notice).toBe(t('dayClosure.undoAlreadyPaid'));
  expect(await phone.read(free.id)).toMatchObject({ status: 'pending', completed_at: null });
  expect(await phone.read(settling.id)).toMatchObject({ status: 'completed', payment_status: 'processing' });

  // An old visit's timer stays stopped, or it would count until the next “Done”.
  const timed = await phone.job({ ...done, started_at: '2025-04-03T06:00:00+00:00' });
  // Unlike the free job above, whose completed_at was set to null, this one has a start time and
  // must keep its stop time when it is reopened.
  await openClosure({ uninvoicedJobs: [timed] }).tap(({ handleUndoJob }) => handleUndoJob(timed));
  expect(await phone.read(timed.id)).toMatchObject({ status: 'pending', completed_at: done.completed_at });
});

test('a row that is deleted leaves its list, and one that can’t be comes back to it', async () => {
  const [pending, finished] = [await phone.job(), await phone.job({ status: 'completed' })];
  const day = openClosure({ pendingJobs: [pending], uninvoicedJobs: [finished] });
  const refused = { status: 400, body: { code: 'XX000', message: 'No' } };
  // Two refusals, one for each row of the loop. The third deletion, further down, then meets a
  // working backend.
  backend.faults.next({ path: /archive_job/ }, refused, { times: 2 });
  for (const job of [pending, finished]) await day.tap(({ handleDeleteJob }) => handleDeleteJob(job));
  // Each row must come back to the list it was taken from: the pending one to the pending jobs,
  // the finished one to the uninvoiced jobs.
  expect([day.now.pendingJobs, day.now.uninvoicedJobs].map(idsOf)).toEqual([[pending.id], [finished.id]]);
  expect(day.now.notice).toBe(t('invoices.couldNotDeleteJob'));

  await day.tap(({ handleDeleteJob }) => handleDeleteJob(finished));
  expect(day.now).toMatchObject({ uninvoicedJobs: [], notice: null });
  // The row can still be read after its deletion, since deleting a job archives it.
  expect(await phone.read(finished.id)).toMatchObject({ archived: true });
});

test('with a season that is ended, all its visits leave both lists', async () => {
  const [visit, other] = [await bookSeasonal(), await phone.job()];
  // A finished visit of the same plan, made by copying the first and giving it another id. It
  // exists only in the list, which is enough to show that visits nobody tapped leave with their
  // season.
  const done = { ...visit, id: other.id, status: 'completed' as const };
  const day = openClosure({ pendingJobs: [visit, other], uninvoicedJobs: [done] });
  vi.mocked(offerSkipOrEndSeason).mockResolvedValueOnce({
    planId: visit.seasonal_plan_id!,
    outcome: 'ended',
  });
  await day.tap(({ handleDeleteJob }) => handleDeleteJob(visit));
  // The job without that plan stays, although its id is also that of the copied visit: rows leave
  // by their plan here, not by their id.
  expect([day.now.pendingJobs, day.now.uninvoicedJobs]).toEqual([[other], []]);
  expect(day.onRefresh).toHaveBeenCalledOnce();
});

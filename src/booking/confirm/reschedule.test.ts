/*
 * Checks what confirming a reschedule writes, queues or refuses. `reschedule` opens a wizard from
 * a database row, lays the owner's changes over it and starts `rescheduleVisit`; the tests then
 * read the rows back, whole or as the short text of `calendar`. Several cases rest on a stale
 * copy: the test holds on to a row, changes it through another client, and then moves the visit
 * from the old copy. The mocked `chooseDialog` gives the owner's answer about the scope, so it has
 * to be set before `reschedule` is called.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { chooseDialog } from '@/core/dialogs';
import { syncOfflineActions } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import { formatJobFromDB } from '@/jobs/job';
import { drainPendingReanchors, reanchorSeries } from '@/jobs/series/reanchor';
import { day, type Job, offsetOf, rebuild, remove, update, visitsOf } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aClient, aJob, aSeasonalPlan } from '../../../tests/support/records';
import { aWizard } from '../../../tests/support/wizard';
import { endConditionFromJob } from '@/jobs/fields/endCondition';
import type { WizardState } from '../types';
import { type Rescheduled, rescheduleVisit } from './reschedule';

// The other exports stay real, because `rescheduleVisit` also takes `longToast` from this module
// and the tests compare the toasts.
vi.mock(import('@/core/dialogs'), async (original) => ({ ...(await original()), chooseDialog: vi.fn() }));

const backend = freshBackend();
const phone = freshPhone(backend);
const asked = vi.mocked(chooseDialog);
/** The owner's answers to the question which visits to change. */
const ANSWERS = { this_one: 0, all_following: 1, cancel: null };

// The reset also drops the recorded calls, on which `not.toHaveBeenCalled` below depends. `void`
// matters: Vitest runs a function returned from `beforeEach` as a cleanup, and the mock is itself
// a function.
beforeEach(() => void asked.mockReset().mockResolvedValue(ANSWERS.all_following));

/**
 * Three weekly visits, on days 1, 8 and 15.
 */
const WEEKLY = { frequency: 'Weekly', scheduled_date: day(1), end_after_visits: 3, visit_number: 1 };
const AT_TWO = { manualTimeEnabled: true, manualTimeText: '14:00' };

/** Opens the wizard for this visit, and confirms the owner's changes. */
function reschedule(row: Job, changes: Partial<WizardState>) {
  const job = formatJobFromDB(row);
  // These fields repeat the row, so that just the entries in `changes` count as edits. Without
  // `endCondition`, for example, `cadence` could see a changed end and write it.
  const opened = {
    date: job.scheduled_date!,
    duration: String(job.duration_minutes),
    notes: job.notes ?? '',
    frequency: job.frequency,
    endCondition: endConditionFromJob(job),
  };
  const w = aWizard({ ...opened, ...changes }, { jobToReschedule: job, timezone: 'Australia/Brisbane' });
  // `saved` is handed over as a promise, so that a test can await either its value or its
  // rejection. The sort order 2 ends up in the visit's row.
  return { w, saved: rescheduleVisit(w, { dayIds: ['a'], position: 1, sortOrder: 2, isUnchecked: false }) };
}

/** The client's visits as days from today, with locked times: "1 14:00, 8". */
async function calendar({ client_id }: Job): Promise<string> {
  const visits = await visitsOf(backend.regions.AU.db, client_id);
  // A visit without a locked time leaves a trailing space, which `trim` removes: "8 " becomes "8".
  return visits.map((v) => `${offsetOf(v.scheduled_date!)} ${v.fixed_start_time ?? ''}`.trim()).join(', ');
}

// Moving from day 1 to day 3 is a shift of two days. For the whole series, 8 and 15 become 10 and
// 17 and take the locked time; otherwise they keep both their day and their open time.
test.each([
  ['this_one', '3 14:00, 8, 15'],
  ['all_following', '3 14:00, 10 14:00, 17 14:00'],
] as const)('a visit moves to another day and time: %s', async (scope, expected) => {
  asked.mockResolvedValue(ANSWERS[scope]);
  const job = await phone.job(WEEKLY);
  const { saved } = reschedule(job, { date: day(3), ...AT_TWO });
  expect(await saved).toEqual({ jobId: job.id, sourceDate: day(1) });
  // The empty list of toasts matters for the series: `moveToDay` shows one if the later visits
  // were neither moved, queued nor refused.
  expect([await calendar(job), phone.toasts]).toEqual([expected, []]);
});

test('a series that another phone has ended stays so when its last visit moves', async () => {
  asked.mockResolvedValue(ANSWERS.this_one);
  const job = await phone.job(WEEKLY);
  const owner = await backend.clientFor('owner');
  const [, second] = await visitsOf(backend.regions.AU.db, job.client_id);
  // `job` was read before this, so it still says that the series ends after three visits.
  // `cadence` compares the wizard with that same old row, finds no difference and leaves the end
  // out of the update. Writing it would bring back the end that the other phone has replaced.
  await remove(owner, second!, true);
  await reschedule(job, { date: day(3) }).saved;
  await update(owner, job, { status: 'completed' });
  expect(await calendar(job)).toBe('3');
});

test('a visit keeps the length and time that another phone has given its series', async () => {
  asked.mockResolvedValue(ANSWERS.this_one);
  const after = { duration_minutes: 90, fixed_start_time: '14:00' };
  const first = await phone.job({ ...WEEKLY, assigned_to: people.crew.id });
  const owner = await backend.clientFor('owner');
  // Read before the series changes, so this copy keeps the old length and has no locked time.
  const [, second] = await visitsOf(backend.regions.AU.db, first.client_id);
  await update(owner, first, after);
  await rebuild(owner, first);
  // Neither length nor time differs from the old copy, so `duration_minutes` and
  // `fixed_start_time` are left out of the update and the newer values stay. `assignedTo` repeats
  // the stored person, which keeps `assigned_to` out as well.
  await reschedule(second!, { date: day(9), assignedTo: people.crew.id }).saved;
  expect(await phone.read(second!.id)).toMatchObject({ scheduled_date: day(9), ...after });
});

test('a visit stays where it is while the phone does not know to whom its series has gone', async () => {
  asked.mockResolvedValue(ANSWERS.this_one);
  const first = await phone.job({ ...WEEKLY, assigned_to: people.crew.id });
  const owner = await backend.clientFor('owner');
  const [, second] = await visitsOf(backend.regions.AU.db, first.client_id);
  const after = { assigned_to: people.office.id };
  await update(owner, first, after);
  // The second visit now belongs to the office on the server, while `second` still names the crew.
  // Unlike a new length or time, this has to stop the move.
  await rebuild(owner, first);
  const { saved } = reschedule(second!, { date: day(9), assignedTo: people.crew.id });
  await expect(saved).rejects.toThrow(t('phase3.bookingChanged'));
  expect(await phone.read(second!.id)).toMatchObject({ scheduled_date: day(8), ...after });
});

test('nothing is written for an owner who turns back, or gives the series no length', async () => {
  const job = await phone.job(WEEKLY);
  const { w, saved } = reschedule(job, { date: day(3), duration: '' });
  // `await saved` comes first in the array, so the message is read after the confirmation has
  // ended. The default answer is for all following visits, where an empty length stops the change
  // before anything is sent.
  expect([await saved, w.store.get().stepMessage]).toEqual(['stop', t('phase4.lengthRequired')]);
  asked.mockResolvedValue(ANSWERS.cancel);
  expect(await reschedule(job, { date: day(3) }).saved).toBe('stop');
  // The whole row is compared, so that a write to any column would show.
  expect(await phone.read(job.id)).toEqual(job);
});

// Day 1 is the visit's own day and goes through `changeOnDay`; day 2 goes through `moveToDay`.
// Both must reopen the visit in the same way.
test.each([1, 2] as const)(
  'a skipped visit comes back on day %i, led by who was its helper',
  async (offset) => {
    const { owner, crew } = people;
    const skipped = { status: 'skipped', skip_reason: 'Rain', started_at: '2025-01-06T08:00:00Z' } as const;
    const crewed = { assigned_to: owner.id, helper_id: crew.id, email_status: 'sent' } as const;
    const job = await phone.job({ scheduled_date: day(1), ...skipped, ...crewed });
    // The new lead is the present helper, so `helper_id` has to be emptied, or one person would
    // hold both roles. The notes are trimmed. The 90 minutes don't reach the row, which is
    // expected to keep 45: for a single visit, `rescheduledVisitLength` decides on the length.
    await reschedule(job, { date: day(offset), assignedTo: crew.id, notes: ' Gate ', duration: '90' }).saved;
    // On day 1 neither day nor time changes, so `askScope` settles on this one visit without a
    // question.
    expect(asked).not.toHaveBeenCalled();
    expect(await phone.read(job.id)).toMatchObject({
      scheduled_date: day(offset),
      status: 'pending',
      skip_reason: null,
      started_at: null,
      assigned_to: crew.id,
      helper_id: null,
      email_status: null,
      notes: 'Gate',
      duration_minutes: 45,
      sort_order: 2,
    });
  },
);

// A washed-out visit is refused whatever its payment; a skipped one if it has an invoice or its
// money is committed, as with `paid` here. A plain skipped visit can move, as the test above
// shows.
test.each([{ status: 'washed_out' }, { status: 'skipped', payment_status: 'paid' }] as const)(
  "a visit that wouldn't come back on the run keeps its day: %j",
  async (closed) => {
    const job = await phone.job({ scheduled_date: day(1), ...closed });
    await expect(reschedule(job, { date: day(2) }).saved).rejects.toThrow(t('quickAdd.undoSkipFirst'));
    expect(await phone.read(job.id)).toEqual(job);
  },
);

test.each([1, 2] as const)('finished work is not undone by a new time on day %i', async (offset) => {
  const job = await phone.job({ scheduled_date: day(1) });
  const finished = { status: 'completed', notes: 'Mower broke' } as const;
  // `job` still shows the visit as open, so its update would set the status to pending and put the
  // old notes back.
  await phone.elsewhere(job.id, finished);
  const changes = { date: day(offset), ...AT_TWO };
  await expect(reschedule(job, changes).saved).rejects.toThrow(t('phase3.bookingChanged'));

  // Read afresh, the visit is known to be completed. The update then holds just day, place and
  // time, which leaves status and notes alone.
  await reschedule(await phone.read(job.id), changes).saved;
  expect(await phone.read(job.id)).toMatchObject({ ...finished, fixed_start_time: '14:00' });
});

test('a new time for all following leaves them on their weekday, though this visit had moved alone', async () => {
  const { id } = await phone.job(WEEKLY);
  // The visit leaves its series' weekday: it is on day 2, the others stay on 8 and 15.
  await phone.elsewhere(id, { scheduled_date: day(2) });
  const job = await phone.read(id);
  // The day is unchanged, so the visit alone is written and the later ones are left to the caller
  // as `reanchor`. The intent has `keepsRhythm` set, since the frequency is the same; otherwise
  // the others could follow to 9 and 16.
  const { reanchor } = (await reschedule(job, AT_TWO).saved) as Rescheduled;
  expect(await reanchorSeries(reanchor!)).toBe('done');
  expect(await calendar(job)).toBe('2 14:00, 8 14:00, 15 14:00');
});

// Day 1 tests the queue behind `writeJob`, day 3 the one behind `moveJob`. With `lost-answer` the
// server may already have the change, so sending it again must lead to the same calendar.
test.each([
  ['cut', 1],
  ['lost-answer', 1],
  [{ status: 502 }, 1],
  ['cut', 3],
] as const)('a change that meets %j waits on the phone, for day %i', async (fault, offset) => {
  const job = await phone.job(WEEKLY);
  backend.faults.next({ method: 'PATCH' }, fault);
  const { w, saved } = reschedule(job, { date: day(offset), ...AT_TWO });
  expect(await saved).toBe('stop');
  expect(phone.toasts).toEqual([t('quickAdd.seriesSavedOffline')]);
  expect(w.told.onSuccess).toHaveBeenCalledOnce();

  // The visit's own change is replayed first, then the waiting changes to the rest of its series.
  await syncOfflineActions();
  await drainPendingReanchors(people.owner.id);
  await expect.poll(() => calendar(job)).toBe([0, 7, 14].map((days) => `${offset + days} 14:00`).join(', '));
});

test('a season takes a new time on the server, and never later', async () => {
  const client = aClient();
  const plan = aSeasonalPlan({ client_id: client.id });
  const ofSeason = { ...WEEKLY, client_id: client.id, seasonal_plan_id: plan.id };
  const first = aJob(ofSeason);
  // Clients and plans go in first, because the later rows refer to their ids.
  await backend.insert('clients', [client]);
  await backend.insert('seasonal_plans', [plan]);
  await backend.insert('jobs', [
    first,
    aJob({ ...ofSeason, scheduled_date: day(8), recurrence_source_id: first.id }),
  ]);

  // A season's change isn't queued: an unanswered call becomes an error that calls the move
  // unconfirmed, and the owner has to try again.
  backend.faults.next({ path: /move_billing_season_visit/ }, 'cut');
  await expect(reschedule(first, AT_TWO).saved).rejects.toThrow(t('quickAdd.moveUnconfirmed'));
  // There is no `reanchor` in the result, as the server has changed the later visit in the same
  // call.
  expect(await reschedule(first, AT_TWO).saved).toEqual({ jobId: first.id, sourceDate: day(1) });
  expect(asked).toHaveBeenLastCalledWith(
    expect.objectContaining({ title: t('quickAdd.seasonalRescheduleTitle') }),
  );
  expect(await calendar(first)).toBe('1 14:00, 8 14:00');
  // `first` is still the row from before the move, so its old `updated_at` is sent as
  // `expectedUpdatedAt` and the server refuses.
  await expect(reschedule(first, AT_TWO).saved).rejects.toThrow(t('quickAdd.futureVisitsUnchanged'));
});

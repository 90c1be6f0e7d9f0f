/*
 * Tests deleting a job from a list against a backend, from the question to the row's fate. `book`
 * creates a client with a visit, and `remove` deletes it with a prepared answer and returns the
 * events the list saw, in order. That order matters: the row leaves the list before the backend
 * has answered, and comes back if the deletion fails. The backend, the signed-in owner and the
 * phone's storage are shared by the tests, so a test that changes the member or the queue affects
 * those after it.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { __registerDialogHost, __registerToastHost, type DialogRequest } from '@/core/dialogs';
import { setCachedBusinessId, setCachedCountry, setCachedUserId } from '@/core/identity';
import { getQueue } from '@/core/offline/queue';
import { storage } from '@/platform/storage';
import { day, offsetOf, visitsOf } from '../../../supabase/tests/visits';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records';
import { deleteJobRow, type JobListRow } from './deleteJob';

const backend = freshBackend();
/**
 * Matches the call that archives a visit, both to make it fail and to count how often it was sent.
 */
const archive = { path: '/rest/v1/rpc/archive_job_with_recurrence_scope' };

let asked: DialogRequest[];
/**
 * Given to each question: null for a closed dialog, true for a confirmation, or the index of the
 * chosen item.
 */
let answer: unknown;
beforeAll(async () => {
  await signInApp(backend, 'owner');
  setCachedUserId(people.owner.id);
  setCachedBusinessId(people.owner.id);
  setCachedCountry('AU');
  __registerToastHost(() => {});
  __registerDialogHost(async (request) => {
    asked.push(request);
    return answer;
  });
});
// The dialog host reads `asked` when it is called, so a new array is enough to forget the earlier
// questions. Tests that count archive calls need the reset, as the backend is shared.
beforeEach(() => {
  asked = [];
  backend.faults.reset();
});

type Fields = Partial<ReturnType<typeof aJob>>;

async function book(fields: Fields = {}) {
  const client = aClient();
  await backend.insert('clients', [client]);
  // `fields` come last, so a given `client_id` wins over that of the new client. `clients` in the
  // result is still the new client, which provides the name in the questions.
  const visit = aJob({ client_id: client.id, scheduled_date: day(0), ...fields });
  await backend.insert('jobs', [visit]);
  return { ...visit, clients: client };
}

/**
 * Deletes the job from a list, and answers each question with `choice`. Returns what the list and its user were told.
 */
async function remove(job: JobListRow, choice: unknown) {
  answer = choice;
  const events: string[] = [];
  const isGone = await deleteJobRow({
    job,
    feedback: {
      notify: (title, message) => void events.push(`${title}: ${message}`),
      toastMsg: (text) => void events.push(text),
    },
    removeRow: () => events.push('removed'),
    restoreRow: () => events.push('restored'),
    removeInvoice: (id) => events.push(`invoice ${id}`),
    refresh: () => void events.push('refreshed'),
    onSeasonalChanged: (outcome) => events.push(outcome),
  });
  return { isGone, events };
}

/**
 * The client's visits as days from today. As `book` makes a new client each time, visits of other
 * tests don't show up here.
 */
async function days(clientId: string | null) {
  const visits = await visitsOf(backend.regions.AU.db, clientId);
  return visits.map((visit) => offsetOf(visit.scheduled_date!));
}

test('a visit of a series goes alone or with all that follow', async () => {
  const job = await book({ frequency: 'Quarterly' });
  // A closed dialog leaves no event at all, since the row is only removed after the answer.
  expect(await remove(job, null)).toEqual({ isGone: false, events: [] });
  expect(asked).toMatchObject([
    {
      kind: 'choose',
      title:
        'Archive "Ada Fern" — $60?\n\nDelete just this visit, or this one and every future visit in this series?',
      items: [{ label: 'Just This One' }, { label: 'Delete All Future', destructive: true }],
    },
  ]);
  // Only this visit goes, and the next one of the series, 90 days on, stays.
  expect(await remove(job, 0)).toEqual({ isGone: true, events: ['removed'] });
  expect(await days(job.client_id)).toEqual([90]);

  const other = await book({ frequency: 'Quarterly' });
  // Deleting all that follow also refreshes the list, which a single deletion doesn't need: other
  // rows may have gone too.
  expect(await remove(other, 1)).toEqual({ isGone: true, events: ['removed', 'refreshed'] });
  expect(await days(other.client_id)).toEqual([]);
});

test('completed work is deleted after a warning, and its invoice is void', async () => {
  // The visit repeats weekly, but completed work gets a plain warning instead of the choice
  // between one visit and all.
  const job = await book({ status: 'completed', price: 62.5, frequency: 'Weekly' });
  const invoice = anInvoice({ client_id: job.client_id });
  await backend.insert('invoices', [invoice]);
  await backend.regions.AU.db.query('update jobs set invoice_id = $1 where id = $2', [invoice.id, job.id]);
  // The link was made in the database after booking, so the list's row needs the invoice id as
  // well.
  const billed = { ...job, invoice_id: invoice.id };
  const status = async () =>
    (await backend.regions.AU.db.query('select status from invoices where id = $1', [invoice.id])).rows[0];

  expect(await remove(billed, true)).toEqual({ isGone: true, events: ['removed', `invoice ${invoice.id}`] });
  expect(asked).toMatchObject([
    {
      kind: 'confirm',
      confirmText: 'Delete Anyway',
      message: expect.stringMatching(/\$62\.50 .*"Ada Fern"/),
    },
  ]);
  expect(await status()).toEqual({ status: 'void' });
});

test('a row that stands for an invoice has that voided, and no visit deleted', async () => {
  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  const row = { id: invoice.id, _invoiceId: invoice.id, clientName: 'Ada Fern', price: 60 };
  // Only the first attempt to void the invoice fails, so the same row can be deleted right after.
  backend.faults.next({ method: 'PATCH' }, { status: 500 });
  expect(await remove(row, true)).toEqual({
    isGone: false,
    events: ['removed', 'restored', 'Error: Could not void invoice.', 'refreshed'],
  });
  expect(await remove(row, true)).toEqual({ isGone: true, events: ['removed', `invoice ${invoice.id}`] });
  // The row's id is that of the invoice. An archive call with it would ask for a visit that
  // doesn't exist.
  expect(backend.faults.requests(archive)).toEqual([]);
});

test('paid work stays, also when only the server knows of the payment', async () => {
  const job = await book({ payment_status: 'paid', paid_at: '2025-01-06T08:00:00Z' });
  // If the list knows of the payment, the deletion is refused before any question and the row
  // never leaves.
  expect(await remove(job, true)).toEqual({
    isGone: false,
    events: [expect.stringMatching('^Cannot Delete: ')],
  });
  expect(asked).toEqual([]);
  // With a stale "unpaid" the question is asked and the row removed. The server then refuses, so
  // the row is restored and the list refreshed to show the payment.
  expect(await remove({ ...job, payment_status: 'unpaid' }, true)).toEqual({
    isGone: false,
    events: ['removed', 'restored', expect.stringMatching('^Already Paid: '), 'refreshed'],
  });
  expect(await days(job.client_id)).toEqual([0]);
});

test('a visit that somebody has done or moved since the list was loaded stays', async () => {
  // Each change is made only in the database, so `job` still has the old status or day, as in a
  // list loaded earlier.
  for (const change of ['status = $$completed$$', 'scheduled_date = scheduled_date + 3']) {
    const job = await book({ frequency: 'Quarterly' });
    await backend.regions.AU.db.query(`update jobs set ${change} where id = $1`, [job.id]);
    expect(await remove(job, 0)).toEqual({
      isGone: false,
      events: ['removed', 'restored', expect.stringContaining('changed on another device'), 'refreshed'],
    });
    // Both the changed visit and the next one of the series must still be there.
    expect(await days(job.client_id)).toHaveLength(2);
  }
});

test('an unanswered deletion waits for its own member, though another has signed in meanwhile', async () => {
  // The member is set once for all tests, so the owner has to be put back. The waiting deletion is
  // dropped too, as the next test expects only its own in the queue.
  onTestFinished(async () => {
    setCachedUserId(people.owner.id);
    await storage.remove('tavrel_pending_actions');
  });
  backend.faults.next(archive, 'stall');
  // Not awaited yet, because the member has to change while the request is under way.
  const removed = remove(await book(), true);
  // Switching before the request is out would test something else: the deletion would start with
  // the other member.
  await vi.waitFor(() => expect(backend.faults.requests(archive)).toHaveLength(1), 30_000);
  setCachedUserId(people.office.id);
  backend.faults.reset();
  await removed;
  // The entry must carry the member who asked for the deletion, not the one signed in when it was
  // queued.
  expect(await getQueue()).toMatchObject([{ op: 'DELETE', userId: people.owner.id }]);
});

test('without a network a deletion waits, and the row comes back if the phone has no room for it', async () => {
  const job = await book();
  // One cut for each of the two deletions below.
  backend.faults.next(archive, 'cut', { times: 2 });
  // A queued deletion counts as gone: the row stays away, and the user is told that it will
  // follow.
  expect(await remove(job, true)).toEqual({
    isGone: true,
    events: ['removed', 'Job will be deleted when signal returns.'],
  });
  expect(await getQueue()).toMatchObject([{ entityId: job.id, op: 'DELETE' }]);

  // These 500 entries fill the queue and replace the deletion stored above. The second one can't
  // be kept for later, so the row has to come back.
  const full = Array.from({ length: 500 }, (_, i) => ({ entityId: String(i), status: 'queued' }));
  await storage.set('tavrel_pending_actions', JSON.stringify(full));
  expect(await remove(job, true)).toEqual({
    isGone: false,
    events: [
      'removed',
      'restored',
      "Error: Couldn't save this change for later. Please try again.",
      'refreshed',
    ],
  });
});

test('a visit of a season that bills can be skipped, not deleted', async () => {
  const client = aClient();
  await backend.insert('clients', [client]);
  const plan = aSeasonalPlan({ client_id: client.id });
  await backend.insert('seasonal_plans', [plan]);
  // The visit gets the client of the plan, not the new one that `book` creates.
  const job = await book({ client_id: client.id, seasonal_plan_id: plan.id });
  // The list shows the visit on another day.
  expect(await remove({ ...job, scheduled_date: day(1) }, 0)).toEqual({
    isGone: false,
    events: [expect.stringMatching('^Error: This visit can')],
  });
  // With the right day the skip succeeds. The visit still exists, so the result is false and the
  // row isn't removed; the list is told "skipped" and refreshed.
  expect(await remove(job, 0)).toEqual({
    isGone: false,
    events: [expect.stringMatching('Visit skipped. It still counts'), 'skipped', 'refreshed'],
  });
  // The list still shows the visit as open.
  expect(await remove(job, 0)).toEqual({
    isGone: false,
    events: [expect.stringMatching('^Error: This visit can')],
  });
  // The failed attempts before and after changed nothing: one visit is left, skipped with the
  // default reason.
  expect(await visitsOf(backend.regions.AU.db, client.id)).toMatchObject([
    { status: 'skipped', skip_reason: 'Not Needed' },
  ]);
});

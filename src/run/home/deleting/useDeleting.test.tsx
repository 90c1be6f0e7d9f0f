/*
 * Runs the delete hook against a test backend with a database, and checks both what the user is
 * told and which rows change. A test inserts its jobs, renders the hook in a played home scope and
 * calls the hook's functions. `home` answers the dialogs and records them with the run's toasts,
 * notices and reloads, while `phone` collects the other toasts. The jobs are emptied before each
 * test, as the hook lists the skipped visits it finds in the backend and a leftover would change
 * the counts.
 */
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { t } from '@/i18n/messages';
import type { Row } from '../../../../local/rows';
import { day, visitsOf } from '../../../../supabase/tests/visits';
import { freshBackend } from '../../../../tests/support/backend';
import { aHomeJob } from '../../../../tests/support/homeJobs';
import { playHomeScreen } from '../../../../tests/support/homeScope';
import { freshPhone } from '../../../../tests/support/freshPhone';
import { anInvoice, aSeasonalPlan } from '../../../../tests/support/records';
import type { HomeData } from '../day/useHomeData';
import { useDeleting } from './useDeleting';

const backend = freshBackend();
const phone = freshPhone(backend);
const home = playHomeScreen();
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);

beforeEach(async () => {
  await sql('truncate jobs cascade');
});
afterEach(cleanup);

/**
 * With no `rawJobs` given, the hook knows a job of the run by its id alone.
 */
const open = ({ rawJobs = [], ...data }: Partial<HomeData> = {}) =>
  renderHook(() => useDeleting(home.useScope({ rawJobs, ...data }))).result;

const skipped = (fields: Partial<Row<'jobs'>> = {}) =>
  phone.job({ status: 'skipped', scheduled_date: day(-3), ...fields });

/**
 * Waits for the full list before ticking, since the delete works on visits that are both listed
 * and ticked.
 */
async function openWithAllTicked(jobs: Row<'jobs'>[], data?: Partial<HomeData>) {
  const deleting = open(data);
  await waitFor(() => expect(deleting.current.visibleSkipped).toHaveLength(jobs.length));
  act(() => jobs.forEach(({ id }) => deleting.current.toggleSkipped(id)));
  return deleting;
}

async function seasonFrom(root: Row<'jobs'>): Promise<string> {
  const plan = aSeasonalPlan({ client_id: root.client_id!, root_job_id: root.id });
  await backend.insert('seasonal_plans', [plan]);
  return plan.id;
}

test('a visit of a series goes with all that follow', async () => {
  const job = await phone.job({ frequency: 'Weekly', scheduled_date: day(0) });
  // The answer 1 picks the choice that takes the later visits along, as the toast below shows.
  home.answer = () => 1;
  const deleting = open();
  await act(() => deleting.current.deleteJobFromRun(job.id));
  expect(await visitsOf(backend.regions.AU.db, job.client_id)).toEqual([]);
  expect(home.showToast.mock.calls).toEqual([['Job and future visits deleted']]);
  expect(home.reload).toHaveBeenCalledOnce();
});

// The three jobs stop at different points: the paid one at the archiving, with a notice and no
// reload, the anchor before any question, and the unknown id when nothing gets archived.
test('"Job deleted" is not said of a paid job, of the first visit of a season, or of one that the backend lacks', async () => {
  const [paid, anchor] = [await phone.job({ payment_status: 'paid' }), await phone.job()];
  await seasonFrom(anchor);
  const deleting = open();
  await act(() => deleting.current.deleteJobFromRun(paid.id));
  expect(home.setNotice).toHaveBeenLastCalledWith(
    expect.stringMatching(/^Already Paid — This job has been paid/),
  );
  expect(home.reload).not.toHaveBeenCalled();

  // One after another, so that the toasts come in a known order.
  for (const id of [anchor.id, crypto.randomUUID()]) await act(() => deleting.current.deleteJobFromRun(id));
  expect(phone.toasts).toEqual([t('home.jobAnchorsPlan'), t('phase3.bookingChanged')]);
  expect(home.showToast).not.toHaveBeenCalled();
});

test('a visit of a season that bills is skipped instead', async () => {
  const { id } = await phone.job();
  const seasonal_plan_id = await seasonFrom(await phone.read(id));
  home.answer = () => 0;
  // The hook looks the job up in `rawJobs`, and the plan's id reaches the season check only
  // through this entry.
  const deleting = open({ rawJobs: [aHomeJob({ id, seasonal_plan_id })] });
  await act(() => deleting.current.deleteJobFromRun(id));
  expect(await phone.read(id)).toMatchObject({ status: 'skipped', archived: false });
  expect(home.reload).toHaveBeenCalledOnce();
});

test('of the ticked visits those stay, and stay ticked, that were restored meanwhile, are paid or carry a season', async () => {
  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  // Both of these can go. The second brings the one invoice that the question mentions.
  const gone = [await skipped(), await skipped({ invoice_id: invoice.id })];
  const [restored, paid, anchor] = [
    await skipped(),
    await skipped({ payment_status: 'paid' }),
    await skipped(),
  ];
  await seasonFrom(anchor);
  const deleting = await openWithAllTicked([...gone, restored, paid, anchor]);
  // Restores a visit while the question is open, after it was ticked and before it is deleted. The
  // closing alert is answered here too, hence the check of `kind`.
  home.answer = async ({ kind }) => {
    if (kind === 'confirm') await phone.elsewhere(restored.id, { status: 'pending' });
    return true;
  };

  // Two calls at once, like a double tap. The dialogs below hold a single question, so the second
  // call did nothing.
  await act(() =>
    Promise.all([deleting.current.deleteSelectedSkipped(), deleting.current.deleteSelectedSkipped()]),
  );

  expect(home.dialogs.map(({ message }) => message?.split('\n'))).toEqual([
    ['Delete 5 skipped visits? This cannot be undone.', '', '1 invoice(s) will be voided.'],
    [
      '3 visits could not be deleted. Check them one by one.',
      '1 visit(s) changed or were already removed.',
      '1 visit(s) are protected by a billing season or plan.',
      '1 visit(s) have a payment that blocks deletion.',
    ],
  ]);
  const { rows } = await sql('select id from jobs where archived');
  expect(new Set(rows.map(({ id }) => id))).toEqual(new Set(gone.map(({ id }) => id)));
  expect(deleting.current.selectedSkippedIds).toEqual(new Set([restored.id, paid.id, anchor.id]));
  // Three visits were kept, but the restored one is no longer skipped, which leaves 2 in the list.
  await waitFor(() => expect(deleting.current.visibleSkipped).toHaveLength(2));
  expect(deleting.current.skippedDeleteBusy).toBe(false);
});

test('one visit that fails does not stop the next, and an invoice that stays live is told', async () => {
  const invoice = anInvoice();
  await backend.insert('invoices', [invoice]);
  // The fault below strikes one archiving only. The visit of three days ago is handled before that
  // of five days ago, so it is the one that fails.
  const [first, billed] = [
    await skipped(),
    await skipped({ scheduled_date: day(-5), invoice_id: invoice.id }),
  ];
  // A second job on the same invoice, which therefore stays live when the billed visit goes.
  await phone.job({ invoice_id: invoice.id });
  const deleting = await openWithAllTicked([first, billed]);
  backend.faults.next({ path: /archive_job/ }, { status: 400 });
  await act(() => deleting.current.deleteSelectedSkipped());
  // The first dialog is the question itself.
  expect(home.dialogs.slice(1).map(({ title }) => title)).toEqual([
    'Invoice Still Live',
    'Some visits stayed',
  ]);
  expect(deleting.current.visibleSkipped.map(({ id }) => id)).toEqual([first.id]);
});

// Being offline is checked before the question, so the user doesn't confirm something that can't
// be done.
test('offline nothing is asked', async () => {
  const deleting = await openWithAllTicked([await skipped()], { isOffline: true });
  await act(() => deleting.current.deleteSelectedSkipped());
  expect(phone.toasts).toEqual(['Reconnect before deleting skipped visits.']);
  expect(home.dialogs).toEqual([]);
});

import { expect, test } from 'vitest';
import { t } from '@/i18n/messages';
import { drainPendingReanchors } from '@/jobs/series/reanchor';
import { storage } from '@/platform/storage';
import { day, type Job, offsetOf, visitsOf } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aWizard } from '../../../tests/support/wizard';
import { getNotes, saveNote } from '../notes/journal';
import { findExistingSeries } from '@/jobs/series/clientSeries';
import type { WizardState } from '../types';
import type { Placement } from './placement';
import { moveExistingSeries } from './seriesMove';

const backend = freshBackend();
const phone = freshPhone(backend);

const aSeries = (fields: Partial<Job> = {}) =>
  phone.job({ frequency: 'Weekly', scheduled_date: day(1), end_after_visits: 3, sort_order: 1, ...fields });

/** The owner chooses to move this series to the third day from now. */
function move(visit: Job, state: Partial<WizardState> = {}, place: Partial<Placement> = {}) {
  const seriesCandidate = findExistingSeries([visit], { service: '', propertyId: null }, day(0));
  const chosen = { date: day(3), seriesCandidate, seriesChoice: 'move', ...state } as const;
  const w = aWizard(chosen, { timezone: 'Australia/Brisbane' });
  const moved = moveExistingSeries(w, {
    dayIds: [],
    position: 0,
    sortOrder: 1,
    isUnchecked: false,
    ...place,
  });
  return { w, moved };
}

const daysOf = async ({ client_id }: Job) =>
  (await visitsOf(backend.regions.AU.db, client_id)).map((visit) => offsetOf(visit.scheduled_date!));

test('the series goes to its place in the new day and those after it, and the old day closes up', async () => {
  const weekly = { frequency: 'Weekly', scheduled_date: day(3) };
  const before = await phone.job({ ...weekly, sort_order: 1 });
  const after = await phone.job({ ...weekly, sort_order: 2 });
  const visit = await aSeries({ scheduled_date: day(2) });
  const stays = await phone.job({ scheduled_date: day(2), sort_order: 2 });
  const { w, moved } = move(visit, {}, { dayIds: [before.id, after.id], position: 1, sortOrder: 2 });
  await moved;

  expect(await daysOf(visit)).toEqual([3, 10, 17]);
  const rows = await Promise.all([stays, before, visit, after].map(({ id }) => phone.read(id)));
  expect(rows.map((row) => row.sort_order)).toEqual([1, 1, 2, 3]);
  const run = [before, visit, after].map((job) => visitsOf(backend.regions.AU.db, job.client_id));
  expect((await Promise.all(run)).map((visits) => visits[1]!.sort_order)).toEqual([1, 2, 3]);
  expect(phone.toasts).toEqual([t('quickAdd.seriesMoved')]);
  expect(w.told.onJobBooked).toHaveBeenCalledExactlyOnceWith(day(3));
  expect(w.told.onSuccess).toHaveBeenCalledOnce();
});

test.each([
  ['quickAdd.seriesMovedOrderPending', false],
  ['quickAdd.seriesMoved', true],
] as const)("an order that can't be saved leaves the move standing: %s", async (text, isUnchecked) => {
  const visit = await aSeries();
  backend.faults.next({ path: /set_day_order/ }, { status: 500 }, { times: Infinity });
  await move(visit, {}, { isUnchecked }).moved;
  expect([await daysOf(visit), phone.toasts]).toEqual([[3, 10, 17], [t(text)]]);
});

test.each([
  ['it is billed', { payment_status: 'invoiced' }, { seriesChoice: null }],
  [
    'it has another time',
    { fixed_start_time: '09:00' },
    { stepMessage: expect.stringContaining('locked time') },
  ],
  ['it is there already', { scheduled_date: day(3) }, { stepMessage: 'That series is already on this day' }],
] as const)('a series stays when %s', async (_case, fields, shown) => {
  const visit = await aSeries(fields);
  const { w, moved } = move(visit);
  await moved;
  expect(w.store.get()).toMatchObject(shown);
  expect(await phone.read(visit.id)).toEqual(visit);
  expect(w.told.onSuccess).not.toHaveBeenCalled();
});

test('a visit that has changed elsewhere is not moved, and nothing is left to follow it', async () => {
  const visit = await aSeries();
  await phone.elsewhere(visit.id, { notes: 'Ring first' });
  await expect(move(visit).moved).rejects.toThrow(t('quickAdd.futureVisitsUnchanged'));
  expect(await daysOf(visit)).toEqual([1, 8, 15]);
  expect(await storage.get('@pending_reanchors')).toBe('[]');
});

test.each([
  ['lost-answer', [3, 10, 17]],
  ['cut', [1, 8, 15]],
] as const)('a move that meets %s leaves no half of a series', async (fault, days) => {
  const visit = await aSeries();
  backend.faults.next({ method: 'PATCH' }, fault);
  await expect(move(visit).moved).rejects.toThrow(t('quickAdd.moveUnconfirmed'));
  await drainPendingReanchors(people.owner.id);
  expect(await daysOf(visit)).toEqual(days);
});

test.each([
  ['goes back', false, [1, 8, 15], 'quickAdd.seriesMoveRestored'],
  ["that can't go back ends all booking", true, [3, 8, 15], 'quickAdd.seriesMoveNeedsReview'],
] as const)("when the series doesn't follow, a visit %s", async (_case, isStuck, days, text) => {
  const visit = await aSeries();
  backend.faults.next({ path: /sweep_recurrence_future/ }, { status: 200, body: { refused: true } });
  if (isStuck) backend.faults.next({ method: 'PATCH' }, 'cut', { nth: 2 });
  const { w, moved } = move(visit);
  await moved;
  expect(await daysOf(visit)).toEqual(days);
  expect(w.store.get()).toMatchObject({ stepMessage: t(text), seriesMoveNeedsReview: isStuck });
  expect(w.told.onSuccess).not.toHaveBeenCalled();
});

test('the offline note that led to the move is done with', async () => {
  const note = await saveNote('Ada', '12 Hill Rd', 'Thursdays now');
  const { w, moved } = move(await aSeries(), { bushNoteId: note.id });
  await moved;
  expect(await getNotes()).toEqual([]);
  expect(w.told.onBushJobSaved).toHaveBeenCalledWith(note.id);
});

import 'fake-indexeddb/auto';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { people } from '../../tests/support/people';
import { saveNote } from '@/booking/notes/journal';
import { initRegionalClient } from '@/core/backend/client';
import { __registerDialogHost } from '@/core/dialogs';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { clockInOffline } from '@/core/offline/writers';
import { queueExpenseReviewAction } from '@/expenses/reviewQueue';
import { saveOutbox } from '@/help/support/outbox';
import { noteClockWrite } from '@/hours/clockQueue';
import { saveHoursDraft } from '@/hours/requests/store';
import type { HoursLine } from '@/hours/requests/types';
import { imagesOnTheirWay } from '@/jobs/photos/sending';
import { queueReanchor } from '@/jobs/series/reanchor';
import { getTapsUnderWay, noteTap } from '@/jobs/writes/tapJournal';
import { storage } from '@/platform/storage';
import { writeSetAsideLocal } from '@/tax/setAsideStore';
import { appendGeofenceEvent, drainAndReconcile, readEventQueue } from '@/timer/eventQueue';
import { changeList, CORRECTIONS, currentScope, REMOVALS } from '@/timer/store/lists';
import { askToSignOut } from './askToSignOut';

const businessId = people.owner.id;
const userId = people.crew.id;
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();

beforeEach(async () => {
  await initRegionalClient();
  await storage.remove(...(await storage.keys()));
  setCachedBusinessId(businessId);
  setCachedUserId(userId);
});

const atJob = (type: 'enter' | 'exit', hours: number, jobId = 'job') =>
  appendGeofenceEvent({ jobId, type, at: hoursAgo(hours), workerId: userId, businessId });
const shift = { id: 'shift', scheduled_date: '2025-04-10' };
const series = { businessId, jobId: 'job', clientId: 'client', serviceType: 'Mow', price: 60 };
const dates = { newDate: '2025-04-11', originalDate: '2025-04-10' };
const line = {
  key: 'shift:1',
  targetKind: 'shift',
  targetId: null,
  workerId: userId,
  day: '2025-04-10',
  baselineToken: {},
};
const recorded = { start: hoursAgo(9), end: hoursAgo(1), breakMinutes: 0 };

test.each<[what: string, keep: () => unknown]>([
  ['hours', () => clockInOffline({ id: 'shift' })],
  [
    'a clock-out on a weak signal',
    () => noteClockWrite(userId, { kind: 'out', shift, at: hoursAgo(0), isGuess: false }),
  ],
  [
    'a "Done" on a weak signal',
    () => {
      noteTap([{ id: 'job', patch: { status: 'completed' } }]);
      return expect.poll(getTapsUnderWay).toHaveLength(1);
    },
  ],
  ['a visit that the job timer recorded', () => Promise.all([atJob('enter', 3), atJob('exit', 2)])],
  ['a corrected visit', () => changeList(CORRECTIONS, currentScope()!, () => [{ visit: {} } as never])],
  ['a removed visit', () => changeList(REMOVALS, currentScope()!, () => [{ visit: {} } as never])],
  ['a correction of hours', () => saveHoursDraft({ ...line, recorded } as HoursLine, recorded, 'Forgot')],
  [
    'a series that follows its visit',
    () =>
      queueReanchor({ ...series, ...dates, durationMinutes: 30, frequency: 'Weekly', inheritTemplate: true }),
  ],
  [
    'a photo on a weak signal',
    () => {
      imagesOnTheirWay.add('path');
      return storage.set('PHOTO_RETRY_QUEUE', JSON.stringify([{ storagePath: 'path', userId }]));
    },
  ],
  ['a note of a possible job', () => saveNote('Greg', '12 Pashen St', 'Hedge, 150')],
  [
    'a reviewed expense',
    () => queueExpenseReviewAction({ expenseId: 'expense', businessId, kind: 'accept' }),
  ],
  [
    'a message to support',
    () =>
      saveOutbox([
        {
          client_msg_id: 'm-1',
          business_id: businessId,
          body: 'Help!',
          ai_context: null,
          created_at: hoursAgo(1),
          state: 'failed',
        },
      ]),
  ],
  [
    'the share of tax to put aside',
    () => writeSetAsideLocal(businessId, userId, { pct: 20, pctDirty: true }),
  ],
])('who signs out is told that %s waits on the phone, and nobody else is', async (_what, keep) => {
  const ask = vi.fn().mockResolvedValue(false);
  onTestFinished(__registerDialogHost(ask));
  await askToSignOut('test');
  await keep();
  await askToSignOut('test');
  for (const other of [people.office.id, businessId]) {
    setCachedUserId(other);
    await askToSignOut('test');
  }
  expect(ask.mock.calls.map(([question]) => question.message)).toEqual([
    'Are you sure?',
    expect.stringContaining('your hours'),
    'Are you sure?',
    'Are you sure?',
  ]);
});

test('nobody is told of what was saved or refused for good', async () => {
  const ask = vi.fn().mockResolvedValue(false);
  onTestFinished(__registerDialogHost(ask));
  await changeList(CORRECTIONS, currentScope()!, () => [{ visit: {}, issue: 'conflict' } as never]);
  const refused = { userId, businessId, expenseId: 'expense', kind: 'accept', status: 'failed' };
  await storage.set('tavrel_expense_review_actions_v1', JSON.stringify([refused]));
  // The member works at a job, and has walked through the fence of another.
  await atJob('enter', 3);
  await atJob('enter', 2, 'neighbour');
  await atJob('exit', 1, 'neighbour');
  await drainAndReconcile(userId, async () => {}, businessId);
  expect(await readEventQueue()).toHaveLength(3);
  await askToSignOut('test');
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ message: 'Are you sure?' }));
});

import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aClient, aJob, aSeasonalPlan } from '../../tests/support/records.ts';
import { t } from '@/i18n/messages';
import {
  changeJobDateAndFrequency,
  completeSeasonalVisit,
  dateAndFrequencyRefusal,
  jobCrewUpdate,
  seasonalCompletionFailureCopy,
} from './visitWrites';

const backend = freshBackend();
const { owner } = people;

beforeAll(() => signInApp(backend, 'owner'));
beforeEach(() => backend.faults.reset());

test('a visit moves and gets its new rhythm at once, unless it changed meanwhile', async () => {
  const client = aClient();
  const visit = aJob({ client_id: client.id, frequency: 'Weekly' });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [visit]);
  const change = {
    jobId: visit.id,
    expectedUpdatedAt: visit.updated_at,
    newDate: '2025-01-08',
    frequency: 'Fortnightly' as const,
    updates: { notes: 'Side gate', scheduled_date: '2025-01-08' },
  };
  const moved = await changeJobDateAndFrequency(change);
  const { rows } = await backend.regions.AU.db.query(
    'select row_to_json(j) as visit from jobs j where id = $1',
    [visit.id],
  );
  expect(rows[0].visit).toMatchObject({
    scheduled_date: '2025-01-08',
    frequency: 'Fortnightly',
    notes: 'Side gate',
    updated_at: (moved as { updatedAt: string }).updatedAt,
  });
  expect(await changeJobDateAndFrequency(change)).toEqual({ ok: false, reason: 'booking_changed' });
});

test('an answer that says nothing is a refusal', async () => {
  backend.faults.next({ path: '/rest/v1/rpc/change_job_date_and_frequency' }, { status: 200, body: {} });
  const answer = await changeJobDateAndFrequency({ jobId: 'j', newDate: '2025-01-08', frequency: null });
  expect(answer).toEqual({ ok: false, reason: 'unknown' });
  expect(dateAndFrequencyRefusal('unknown')).toBe(
    'Couldn’t save the new date and repeat. Nothing was changed.',
  );
  expect(dateAndFrequencyRefusal('not_found')).toMatch('changed on another device');
});

test.each([
  [
    'the lead is no helper too',
    { assignedTo: 'a', helperId: 'a', helperKnown: true },
    { assigned_to: 'a', helper_id: null },
  ],
  [
    'no helper without a lead',
    { assignedTo: '', helperId: 'b', helperKnown: true },
    { assigned_to: null, helper_id: null },
  ],
  ['nor one that is not known', { helperKnown: false }, { assigned_to: null, helper_id: null }],
  ['a helper that is not known stays', { assignedTo: 'a', helperKnown: false }, { assigned_to: 'a' }],
  ['both', { assignedTo: 'a', helperId: 'b', helperKnown: true }, { assigned_to: 'a', helper_id: 'b' }],
])('crew: %s', (_case, crew, columns) => {
  expect(jobCrewUpdate(crew)).toStrictEqual(columns);
});

test.each([
  ['a refusal', { success: false, error: 'plan_not_active' }, 'plan_not_active'],
  ['an answer without its counts', { success: true, visits_completed: 1 }, 'seasonal_completion_invalid'],
  ['a list', [], 'seasonal_completion_invalid'],
])('a season’s visit is completed only when the server says so: %s', async (_case, body, message) => {
  backend.faults.next({ path: '/rest/v1/rpc/complete_seasonal_visit' }, { status: 200, body });
  await expect(completeSeasonalVisit(aJob().id, owner.id, '2025-04-10T09:00:00Z')).rejects.toThrow(message);
});

test('a season’s visit counts, at the time when it was done', async () => {
  const client = aClient();
  const plan = aSeasonalPlan({ client_id: client.id });
  const visit = aJob({ seasonal_plan_id: plan.id, client_id: client.id, frequency: 'Weekly' });
  await backend.insert('clients', [client]);
  await backend.insert('seasonal_plans', [plan]);
  await backend.insert('jobs', [visit]);
  const done = '2025-01-06T09:00:00+00:00';
  await expect(completeSeasonalVisit(visit.id, null, done)).rejects.toThrow('seasonal_business_unavailable');
  expect(await completeSeasonalVisit(visit.id, owner.id, done)).toMatchObject({
    success: true,
    visits_completed: 1,
    total_visits: 4,
  });
});

test.each([
  [new Error('access denied'), 'common.dbErrNoPermission'],
  [new Error('plan_not_active'), 'seasonals.completeNotAllowed'],
  [undefined, 'seasonals.completeOnlineRequired'],
] as const)('a season’s visit that failed with %s', (failure, key) => {
  expect(seasonalCompletionFailureCopy(failure)).toBe(t(key));
});

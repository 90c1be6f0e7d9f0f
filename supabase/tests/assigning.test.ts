import { expect, onTestFinished, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { allowHoursOfAnyDay } from '../../tests/support/hoursOfAnyDay.ts';
import { people } from '../../tests/support/people.ts';
import { aClient, aJob } from '../../tests/support/records.ts';
import { whoCan } from '../../tests/support/rights.ts';
import { day, lastBooked, update, visitsOf } from './visits.ts';

const backend = freshBackend();
allowHoursOfAnyDay(backend);
const { owner, office, crew, switchedOff, stranger } = people;
const able = (sql: string) => whoCan(backend.regions.AU.db, sql);

test('who reads and writes stays at a job', async () => {
  const stay = { user_id: owner.id, job_id: aJob().id, worker_id: crew.id, arrived_at: '2025-01-06T07:00Z' };
  await backend.insert('job_time_logs', [stay]);
  const add = (business: string) => `insert into job_time_logs (user_id, job_id, worker_id, arrived_at)
    values ('${business}', '${stay.job_id}', '${crew.id}', now())`;
  expect({
    read: await able('select from job_time_logs'),
    add: await able(add(owner.id)),
    addNextDoor: await able(add(stranger.id)),
    change: await able(`update job_time_logs set departed_at = arrived_at + interval '1 hour'`),
    handOver: await able(`update job_time_logs set worker_id = '${office.id}'`),
    correct: await able(
      'with own as (update job_time_logs set ignored = true returning ignored) select from own where ignored',
    ),
    remove: await able('delete from job_time_logs'),
  }).toEqual({
    read: 'owner office crew',
    add: 'crew',
    addNextDoor: '',
    change: 'crew',
    handOver: '',
    correct: '',
    remove: '',
  });
});

test('only staff of the business change the helper of a run', async () => {
  const call = `select bulk_assign_helper('${owner.id}', '2025-01-06', '${owner.id}', '${crew.id}')`;
  expect(await able(call)).toBe('owner office');
});

async function assign(day: string, runOf: string, p_helper_id?: string, p_overwrite = false) {
  const client = await backend.clientFor('office');
  const run = { p_business_id: owner.id, p_scheduled_date: day, p_owner_id: runOf };
  const { data, error } = await client.rpc('bulk_assign_helper', { ...run, p_helper_id, p_overwrite });
  return error?.message ?? data;
}

test.each([
  [owner.id, 'helper_id cannot be the owner'],
  [switchedOff.id, 'helper_id is not an active member'],
  [stranger.id, 'helper_id is not an active member'],
])('%s is refused as helper: %s', async (helper, refusal) => {
  expect(await assign('2025-01-06', owner.id, helper)).toBe(refusal);
});

test('a helper joins the open, unpaid visits of one run and leaves them again', async () => {
  const day = '2025-02-03';
  const visits = {
    own: {},
    unassigned: { assigned_to: null },
    helped: { helper_id: office.id },
    paid: { payment_status: 'paid' },
    done: { status: 'completed' },
    archived: { archived: true },
    otherDay: { scheduled_date: '2025-02-04' },
    nextDoor: { user_id: stranger.id, assigned_to: null },
    offices: { assigned_to: office.id },
  } as const;
  await backend.insert(
    'jobs',
    Object.entries(visits).map(([notes, more]) =>
      aJob({ notes, scheduled_date: day, assigned_to: owner.id, ...more }),
    ),
  );
  async function helpedBy(helper: string, lead: string) {
    const sql = 'select notes from jobs where helper_id = $1 and assigned_to = $2 order by 1';
    const { rows } = await backend.regions.AU.db.query(sql, [helper, lead]);
    return rows.map(({ notes }) => notes).join(' ');
  }

  // Unassigned work is the owner's, so the office's run leaves it alone. The owner may help in the office's
  // run.
  expect(await assign(day, office.id, owner.id)).toBe(1);
  expect(await helpedBy(owner.id, office.id)).toBe('offices');

  expect(await assign(day, owner.id, crew.id)).toBe(2);
  expect(await helpedBy(crew.id, owner.id)).toBe('own unassigned');
  expect(await assign(day, owner.id, crew.id, true)).toBe(1);
  expect(await helpedBy(crew.id, owner.id)).toBe('helped own unassigned');
  expect(await assign(day, owner.id)).toBe(3);
  expect(await helpedBy(crew.id, owner.id)).toBe('');
});

test('a helper for one day stays off the visits that are not booked yet', async () => {
  const visit = await lastBooked(backend, { assigned_to: owner.id });
  expect(await assign(day(0), owner.id, crew.id)).toBe(1);
  await update(await backend.clientFor('owner'), visit, { status: 'completed' });
  const visits = await visitsOf(backend.regions.AU.db, visit.client_id);
  expect(visits).toMatchObject([{ helper_id: crew.id }, { helper_id: null }]);
});

test('who is given all that is nobody’s has the visits that are booked later too', async () => {
  const app = await backend.clientFor('office');
  const visit = await lastBooked(backend, { assigned_to: null });
  const lent = await lastBooked(backend, { assigned_to: null });
  await update(app, lent, { assigned_to: owner.id });
  expect(await able(`select assign_unassigned_jobs('${owner.id}', '${crew.id}')`)).toBe('owner office');
  const call = { p_business_id: owner.id, p_member_id: crew.id };
  const { data } = await app.rpc('assign_unassigned_jobs', call).throwOnError();
  expect(data).toMatchObject([{ id: visit.id, assigned_to: crew.id }]);
  for (const [last, worker] of [
    [visit, crew.id],
    [lent, owner.id],
  ] as const) {
    await update(app, last, { status: 'completed' });
    const visits = await visitsOf(backend.regions.AU.db, last.client_id);
    expect(visits.map(({ assigned_to }) => assigned_to)).toEqual([worker, crew.id]);
  }
});

test('who was switched off meanwhile is given nothing', async () => {
  const app = await backend.clientFor('office');
  const visit = await lastBooked(backend, { assigned_to: null });
  const call = { p_business_id: owner.id, p_member_id: switchedOff.id };
  const { error } = await app.rpc('assign_unassigned_jobs', call);
  expect(error?.message).toBe('assigned_to is not an active member');
  expect(await visitsOf(backend.regions.AU.db, visit.client_id)).toMatchObject([{ assigned_to: null }]);
});

test('what a member left undone is nobody’s once it is taken up again, but stays theirs when it was done', async () => {
  const client = aClient();
  const left = { client_id: client.id, scheduled_date: day(-1), assigned_to: crew.id };
  const [moved, done, skipped] = [aJob(left), aJob(left), aJob({ ...left, status: 'skipped' })];
  const { db } = backend.regions.AU;
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [moved, done, skipped]);
  const switchCrew = (isActive: boolean) =>
    db.query('update business_members set is_active = $2 where user_id = $1', [crew.id, isActive]);
  await switchCrew(false);
  onTestFinished(async () => {
    await switchCrew(true);
  });

  const app = await backend.clientFor('office');
  const p_moves = [{ id: moved.id, scheduled_date: day(1) }];
  await app.rpc('bulk_move_jobs', { p_business_id: owner.id, p_moves }).throwOnError();
  await update(app, done, { status: 'completed' });
  await update(app, skipped, { status: 'pending' });
  const leads = (await visitsOf(db, client.id)).map((visit) => [visit.id, visit.assigned_to]);
  expect(Object.fromEntries(leads)).toEqual({ [moved.id]: null, [done.id]: crew.id, [skipped.id]: null });
});

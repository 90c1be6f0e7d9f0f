import { afterEach, expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../tests/support/records.ts';
import { whoCan } from '../../tests/support/rights.ts';
import { day, grow, type Job, offsetOf, rebuild, remove, update, visitsOf } from './visits.ts';

const backend = freshBackend();
const { owner, stranger } = people;

async function book(fields: Partial<Job> = {}): Promise<Job> {
  const client = aClient({ user_id: fields.user_id ?? owner.id });
  const job = aJob({ client_id: client.id, scheduled_date: day(2), ...fields });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [job]);
  return job;
}

const visits = (job: Job) => visitsOf(backend.regions.AU.db, job.client_id);
const days = async (job: Job) => (await visits(job)).map(({ scheduled_date }) => offsetOf(scheduled_date!));

/** Sets whether the business works on the weekday of that day. */
const work = (offset: number, is_active: boolean) =>
  backend.regions.AU.db.query(
    `insert into user_schedules (user_id, day_of_week, is_active) values ($1, $2, $3)
    on conflict (user_id, day_of_week) do update set is_active = excluded.is_active`,
    [owner.id, new Date(day(offset)).getUTCDay(), is_active],
  );
afterEach(() => backend.regions.AU.db.query('delete from user_schedules'));

const dayOffRow = ({ id }: Job) => ({
  id,
  scheduled_date: day(3),
  sort_order: 7,
  source_date: day(2),
  day_off_move: true,
});

async function move(...p_moves: object[]) {
  const office = await backend.clientFor('office');
  const args = { p_business_id: owner.id, p_moves: p_moves as never };
  return (await office.rpc('bulk_move_jobs', args).throwOnError()).data;
}

test('a visit moves alone and once, keeps its rhythm date, and loses its "Sent" marks', async () => {
  const told = {
    confirmation_sent_at: '2025-01-05T00:00:00Z',
    email_status: 'sent',
    resend_message_id: 'm1',
  } as const;
  const job = await book({ frequency: 'Weekly', ...told });
  expect([await move(dayOffRow(job), dayOffRow(job)), await move(dayOffRow(job))]).toEqual([1, 0]);

  const [moved, next] = await visits(job);
  expect(moved).toMatchObject({
    scheduled_date: day(3),
    sort_order: 7,
    recurrence_anchor_date: day(2),
    confirmation_sent_at: null,
    email_status: null,
    resend_message_id: null,
  });
  expect(offsetOf(next!.scheduled_date!)).toBe(9);
  const log = await backend.regions.AU.db.query(
    'select ideal_date::text from orvane_placement_log where job_id = $1',
    [job.id],
  );
  expect(log.rows).toEqual([{ ideal_date: day(2) }]);
});

test('later visits follow those that left a day off, until it is worked again', async () => {
  const client = await backend.clientFor('owner');
  const finish = ({ id }: Job) =>
    client.from('jobs').update({ status: 'completed' }).eq('id', id).throwOnError();
  const lastDay = async (job: Job) => offsetOf((await visits(job)).at(-1)!.scheduled_date!);

  await work(2, false);
  const frequency = '6 Weekly';
  const [moved, left, once] = [
    await book({ frequency }),
    await book({ frequency }),
    await book({ frequency }),
  ];
  const [[, next], [, rained]] = [await visits(moved), await visits(once)];
  const dayBefore = { scheduled_date: day(43), source_date: day(44) };
  await move({ ...dayOffRow(next!), ...dayBefore }, { id: rained!.id, ...dayBefore });
  // The visit moves one day further, because of rain.
  await move({ id: next!.id, scheduled_date: day(45) });
  for (const job of [moved, left, once]) {
    for (const visit of await visits(job)) await finish(visit);
  }
  expect([await lastDay(moved), await lastDay(left), await lastDay(once)]).toEqual([85, 86, 86]);

  await work(2, true);
  await finish((await visits(moved)).at(-1)!);
  expect(await lastDay(moved)).toBe(128);
});

test('a series goes on where its visits are after three weekdays were dropped', async () => {
  const client = await backend.clientFor('owner');
  const job = await book({ frequency: 'Weekly' });
  for (const dropped of [2, 3, 4]) {
    await work(dropped, false);
    const rows = (await visits(job)).map(({ id, scheduled_date: source_date }) => ({
      id,
      source_date,
      scheduled_date: day(offsetOf(source_date!) + 1),
      day_off_move: true,
    }));
    await move(...rows);
    // A deleted visit can't move any more.
    if (dropped === 2) await remove(client, (await visits(job)).at(-1)!);
  }
  await grow(client, job, undefined, 70);
  expect(await days(job)).toEqual([5, 12, 19, 26, 33, 40, 47, 61, 68]);
});

test.each<[string, (ahead: string) => Partial<Job>]>([
  ['invoiced', (invoice_id) => ({ invoice_id, payment_status: 'invoiced' })],
  ['moved alone', () => ({ scheduled_date: day(3) })],
])('later visits leave a day off also when the only one to come was %s before', async (_case, change) => {
  const client = await backend.clientFor('owner');
  const past = await book({ frequency: 'Bi-Monthly (8w)', scheduled_date: day(-54), status: 'completed' });
  const [, coming] = await visits(past);
  const ahead = anInvoice({ client_id: past.client_id });
  await backend.insert('invoices', [ahead]);
  await update(client, coming!, change(ahead.id));
  await work(2, false);
  await update(client, coming!, { status: 'completed' });
  expect((await days(past)).slice(2)).toEqual([59]);
});

test.each([
  [[1], 93, 93],
  [[1, 2], 91, 94],
])('with days %j off, quarterly visits go to the nearest working day', async (off, next, afterMove) => {
  for (const offset of off) await work(offset, false);
  const job = await book({ frequency: 'Quarterly' });
  expect(await days(job)).toEqual([2, next]);

  const client = await backend.clientFor('owner');
  await update(client, job, { scheduled_date: day(3) });
  await rebuild(client, job, day(3));
  expect(await days(job)).toEqual([3, afterMove]);
});

test('only staff move visits and read the log, which no member writes', async () => {
  const [logged, job] = [await book({ frequency: 'Weekly' }), await book()];
  await move(dayOffRow(logged));
  const able = (sql: string) => whoCan(backend.regions.AU.db, sql);
  expect({
    move: await able(`select bulk_move_jobs('${owner.id}', '${JSON.stringify([dayOffRow(job)])}')`),
    moveForNoBusiness: await able(`select bulk_move_jobs(null, '[]')`),
    read: await able('select from orvane_placement_log'),
    add: await able(`insert into orvane_placement_log (user_id, job_id) values ('${owner.id}', '${job.id}')`),
    change: await able('update orvane_placement_log set ideal_date = null'),
    remove: await able('delete from orvane_placement_log'),
  }).toEqual({
    move: 'owner office',
    moveForNoBusiness: '',
    read: 'owner office',
    add: '',
    change: '',
    remove: '',
  });
});

test('only staff move visits as they saw them, and crew not even their own', async () => {
  const { db } = backend.regions.AU;
  const movesOf = async ({ id }: Job) => {
    const seen = `select json_agg(to_jsonb(j) || '{"to_date": "${day(3)}", "to_sort": 7}')::text as moves`;
    return (await db.query(`${seen} from jobs j where id = $1`, [id])).rows[0].moves as string;
  };
  const [job, own] = [await book(), await book({ assigned_to: people.crew.id })];
  expect(await whoCan(db, `select from move_visits('${await movesOf(job)}')`)).toBe('owner office');
  const crew = await backend.clientFor('crew');
  const { error } = await crew.rpc('move_visits', { p_moves: JSON.parse(await movesOf(own)) });
  expect(error?.message).toBe('crew_job_change_not_allowed');
});

const picked = { source_date: undefined, day_off_move: undefined };

test.each<[string, Partial<Job>, object]>([
  ["another business's visit", { user_id: stranger.id }, picked],
  ['a done visit', { status: 'completed' }, picked],
  ['a visit that is being paid', { payment_status: 'processing' }, picked],
  ['a move to yesterday', {}, { scheduled_date: day(-1) }],
  ['a move to no day', {}, { scheduled_date: null }],
  ['a visit that has left its day since', {}, { source_date: day(1) }],
  ['a day-off move that names no old day', {}, { source_date: undefined }],
  ['a daily visit on a day off', { frequency: 'Daily' }, {}],
  ['an invoiced visit on a day off', { payment_status: 'invoiced' }, {}],
])('%s is passed over, and the other rows move', async (_case, fields, row) => {
  const [job, other] = [await book(fields), await book()];
  const before = await visits(job);
  expect(await move({ ...dayOffRow(job), ...row }, dayOffRow(other))).toBe(1);
  expect(await visits(job)).toEqual(before);
});

test('a visit of a season or an invoice stays on a day off, but can be moved by choice', async () => {
  const client = aClient();
  const [invoice, season] = [anInvoice({ client_id: client.id }), aSeasonalPlan({ client_id: client.id })];
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [invoice]);
  await backend.insert('seasonal_plans', [season]);
  const jobs = [];
  for (const link of [
    { invoice_id: invoice.id },
    { bill_to_invoice_id: invoice.id },
    { seasonal_plan_id: season.id },
  ]) {
    jobs.push(await book({ client_id: client.id, ...link }));
  }
  expect(await move(...jobs.map(dayOffRow))).toBe(0);
  expect(await move(...jobs.map((job) => ({ ...dayOffRow(job), ...picked })))).toBe(3);
});

test('too many rows, or one that is malformed, move nothing', async () => {
  const job = await book();
  await expect(move(...Array(5001).fill(dayOffRow(job)))).rejects.toThrow('Too many');
  await expect(move(dayOffRow(job), { id: 'x' })).rejects.toThrow('uuid');
  expect(await visits(job)).toMatchObject([{ scheduled_date: day(2) }]);
});

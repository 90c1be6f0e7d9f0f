import { beforeAll, expect, test } from 'vitest';
import { asCaller, inTransaction } from '../../local/db.ts';
import type { Row } from '../../local/rows.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { untilOneWaits } from '../../tests/support/locks.ts';
import { allowHoursOfAnyDay } from '../../tests/support/hoursOfAnyDay.ts';
import { people } from '../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../tests/support/records.ts';
import { whoCan } from '../../tests/support/rights.ts';

type Job = Row<'jobs'>;

const backend = freshBackend();
allowHoursOfAnyDay(backend);
const { owner, office, crew, stranger } = people;

const client = aClient();
const pastClient = aClient();
const secretClient = aClient({ name: 'Of nobody in the crew' });
const strangersClient = aClient({ user_id: stranger.id });
const property = {
  id: '00000000-0000-4000-9100-000000000001',
  client_id: client.id,
  address_text: '2 Back Lane',
};
const led = aJob({ client_id: client.id, assigned_to: crew.id });
const open = aJob({ client_id: secretClient.id });
const done = aJob({ client_id: secretClient.id, status: 'completed' });
const helped = aJob({ client_id: pastClient.id, status: 'completed', helper_id: crew.id });
const paid = aJob({ payment_status: 'paid', paid_at: '2025-01-07T08:00:00+00:00', assigned_to: crew.id });

const invoice = anInvoice();
const strangersInvoice = anInvoice({ user_id: stranger.id });
const accepted = { type: 'quote', accepted_at: '2025-01-06T08:00:00Z' } as const;
const quote = anInvoice({ type: 'quote' });
const acceptedQuote = anInvoice(accepted);
const bookedQuote = anInvoice(accepted);

beforeAll(async () => {
  await backend.insert('clients', [client, pastClient, secretClient, strangersClient]);
  await backend.insert('client_properties', [{ ...property, user_id: owner.id }]);
  await backend.insert('invoices', [invoice, strangersInvoice, quote, acceptedQuote, bookedQuote]);
  await backend.insert('jobs', [led, open, done, helped, paid, aJob({ origin_quote_id: bookedQuote.id })]);
});

const columns = `(user_id, service_type) values ('${owner.id}', 'Mowing')`;

test.each([
  ['read a visit that crew lead', `select from jobs where id = '${led.id}'`, 'owner office crew'],
  ['read another open visit', `select from jobs where id = '${open.id}'`, 'owner office'],
  ['read what is done', `select from jobs where id = '${done.id}'`, 'owner office crew'],
  ['add a visit', `insert into jobs ${columns}`, 'owner office'],
  ['change one that crew lead', `update jobs set notes = 'New' where id = '${led.id}'`, 'owner office crew'],
  ['change another open one', `update jobs set notes = 'New' where id = '${open.id}'`, 'owner office'],
  ['delete a visit', `delete from jobs`, ''],
  [
    'read the client of a visit to come',
    `select from clients where id = '${client.id}'`,
    'owner office crew',
  ],
  ['read one whom crew helped', `select from clients where id = '${pastClient.id}'`, 'owner office crew'],
  ["read a colleague's client", `select from clients where id = '${secretClient.id}'`, 'owner office'],
  ['read further addresses', `select from client_properties`, 'owner office'],
  ['read invoices', `select from invoices where user_id = '${owner.id}'`, 'owner office'],
  ['order a day', `select set_day_order('2025-01-06', '{}')`, 'owner office stranger'],
  ['archive a visit', `select archive_job_with_recurrence_scope('${led.id}', false)`, 'owner office'],
  [
    'sweep a series',
    `select sweep_recurrence_future('${led.id}', '2025-01-06', false, true, true)`,
    'owner office',
  ],
  [
    'give a series another rhythm',
    `select change_job_date_and_frequency('${led.id}', null, '2025-01-07', null, '{}')`,
    'owner office',
  ],
  [
    'move a season',
    `select move_billing_season_visit('${led.id}', '2025-01-06', '2025-01-07', '{}', null)`,
    'owner office',
  ],
  ['grow a series', `select ensure_job_recurrence_horizon('${led.id}', 56)`, 'owner office'],
  ['list the invoices', `select get_invoice_history_page()`, 'owner office stranger'],
  ['count what to invoice', `select to_invoice_count()`, 'owner office stranger'],
])('who can %s', async (_what, sql, expected) => {
  expect(await whoCan(backend.regions.AU.db, sql)).toBe(expected);
});

const crewOnly = 'crew_job_change_not_allowed';
const moneyOnly = 'job_payment_status_server_only';
const siteVisit = { price: 0, quote_visit_id: quote.id };

test.each([
  ['crew', 'ok', led, { status: 'completed', completed_at: '2025-01-06T09:00:00Z', notes: 'Gate was open' }],
  ['crew', crewOnly, done, { notes: 'Not theirs' }],
  ['owner', moneyOnly, open, { payment_status: 'paid' }],
  ['owner', moneyOnly, open, { paid_at: '2025-01-06T09:00:00Z' }],
  ['owner', 'job_stripe_columns_server_only', open, { stripe_fee: 1 }],
  ['owner', 'ok', paid, { ...paid, notes: 'The whole row, sent back' }],
  ['owner', 'ok', paid, { payment_status: 'invoiced', paid_at: null }],
  ['owner', 'client does not belong to this business', open, { client_id: strangersClient.id }],
  ['owner', 'Property mismatch', open, { property_id: property.id }],
  ['owner', 'ok', led, { property_id: property.id }],
  ['owner', 'job_invoice_business_mismatch', open, { invoice_id: strangersInvoice.id }],
  ['owner', 'job_invoice_business_mismatch', open, { bill_to_invoice_id: strangersInvoice.id }],
  ['owner', 'quote_booking_invalid', open, { origin_quote_id: quote.id }],
  ['owner', 'quote_already_booked', open, { origin_quote_id: bookedQuote.id }],
  ['owner', 'site_visit_quote_invalid', open, { ...siteVisit, quote_visit_id: acceptedQuote.id }],
  ['owner', 'site_visit_not_billable', open, { ...siteVisit, price: 10 }],
  ['owner', 'site_visit_one_off', open, { ...siteVisit, frequency: 'Weekly' }],
  ['owner', 'site_visit_not_a_booking', open, { ...siteVisit, origin_quote_id: acceptedQuote.id }],
  ['owner', 'ok', open, siteVisit],
] as const)('%s changes a visit: %s', async (who, answer, job, change: Partial<Job>) => {
  const app = await backend.clientFor(who);
  const { error } = await app.from('jobs').update(change).eq('id', job.id).select('id').single();
  expect(error?.message ?? 'ok').toBe(answer);
});

/** For each type of column, a value that no job in this test has. */
const OTHER_VALUES: Record<string, unknown> = {
  bool: true,
  date: '2031-02-03',
  float8: 1.5,
  int4: 77,
  json: ['other'],
  numeric: 77,
  text: 'skipped',
  timestamptz: '2031-02-03T04:05:06+00:00',
  uuid: '00000000-0000-4000-9100-000000000002',
};

test('of all columns of a job, crew change only those that tell of their work', async () => {
  const app = await backend.clientFor('crew');
  const catalog = await backend.regions.AU.db.query<{ name: keyof Job; type: string }>(
    `select column_name as name, udt_name as type from information_schema.columns
    where table_schema = 'public' and table_name = 'jobs' order by column_name::text collate "C"`,
  );
  const changed = [];
  for (const { name, type } of catalog.rows) {
    const job = aJob({ assigned_to: crew.id });
    await backend.insert('jobs', [job]);
    const value = name === 'edited_by' ? crew.id : OTHER_VALUES[type];
    expect(value, `OTHER_VALUES needs a value of the type ${type}`).toBeDefined();
    const change = { [name]: value } as Partial<Job>;
    const { data, error } = await app.from('jobs').update(change).eq('id', job.id).select().single();
    // If the change is refused for another reason, crew may still be able to write another value.
    if (error) expect(`${name}: ${error.message}`).toBe(`${name}: ${crewOnly}`);
    else if (data[name] === value) changed.push(name);
    else expect(data[name], name).toEqual(job[name]);
  }
  expect(changed).toEqual([
    'completed_at',
    'duration_minutes',
    'edit_reason',
    'edited_at',
    'edited_by',
    'notes',
    'service_type',
    'skip_reason',
    'sort_order',
    'started_at',
    'status',
  ]);
});

test('a quote is booked once, also by two phones at once, and its visit outlives it', async () => {
  const apps = await Promise.all([backend.clientFor('owner'), backend.clientFor('office')]);
  const bookings = [aJob(), aJob()].map((job) => ({ ...job, origin_quote_id: acceptedQuote.id }));
  const answers = await Promise.all(apps.map((app, i) => app.from('jobs').insert(bookings[i]!)));
  expect(answers.map(({ error }) => error?.message ?? 'ok').toSorted()).toEqual([
    'ok',
    'quote_already_booked',
  ]);

  const [app] = apps;
  await app!.from('invoices').update({ status: 'void' }).eq('id', acceptedQuote.id).throwOnError();
  const { data } = await app!
    .from('jobs')
    .update({ status: 'completed' })
    .eq('origin_quote_id', acceptedQuote.id)
    .select('status')
    .throwOnError();
  expect(data).toEqual([{ status: 'completed' }]);
});

test.each([
  ['skipped for good', {}, ['ok', 'quote_already_booked']],
  ['skipped once in its series', { frequency: 'Weekly' }, ['quote_already_booked', 'quote_already_booked']],
  ['skipped, but paid', { payment_status: 'paid' }, ['quote_already_booked', 'quote_already_booked']],
] as const)('a quote whose work was %s is booked again once, if at all', async (_case, fields, expected) => {
  const again = anInvoice(accepted);
  const skipped = aJob({ origin_quote_id: again.id, status: 'skipped', ...fields });
  await backend.insert('invoices', [again]);
  await backend.insert('jobs', [skipped]);
  const app = await backend.clientFor('office');
  const book = () => app.from('jobs').insert(aJob({ origin_quote_id: again.id }));
  const answers = [await book(), await book()];
  expect(answers.map(({ error }) => error?.message ?? 'ok')).toEqual(expected);
  // If the skipped visit is opened again, the quote isn't booked twice.
  await app.from('jobs').update({ status: 'pending' }).eq('id', skipped.id).throwOnError();
  const { data } = await app.from('jobs').select().eq('origin_quote_id', again.id).throwOnError();
  expect(data).toHaveLength(1);
});

test.each([
  ["the owner's visit", {}, crew.id],
  ["the owner's by name", { assigned_to: owner.id }, crew.id],
  ['with a helper of its own', { helper_id: office.id }, office.id],
  ['for somebody else', { assigned_to: office.id }, null],
  ['for the helper', { assigned_to: crew.id, helper_id: crew.id }, null],
  ['that is done', { status: 'completed' }, null],
] as const)('the default helper comes along: %s', async (_case, fields, expected) => {
  const { db } = backend.regions.UK;
  await db.query('update profiles set default_helper_id = $1 where id = $2', [crew.id, owner.id]);
  const app = await backend.clientFor('owner', 'UK');
  const { data } = await app.from('jobs').insert(aJob(fields)).select('helper_id').single();
  expect(data).toEqual({ helper_id: expected });
});

const running = { started_at: '2025-01-06T08:00:00+00:00', completed_at: null };
const stopped = { ...running, completed_at: '2025-01-06T09:00:00+00:00' };
const untimed = { started_at: null, completed_at: null };

test.each<[string, Partial<Job>, times: Partial<Job>, after: Partial<Job>]>([
  ['nobody, and so to the owner, while its timer runs', { assigned_to: null }, running, untimed],
  ['somebody else once its timer was stopped', { assigned_to: owner.id }, stopped, untimed],
  ['its helper', { assigned_to: office.id, helper_id: crew.id }, running, running],
  ['a later day once its timer was stopped', { scheduled_date: '2025-01-07' }, stopped, untimed],
])(
  'an open visit that is given to %s has the times of who was there',
  async (_whom, change, times, after) => {
    const job = aJob({ assigned_to: crew.id, helper_id: office.id, ...times });
    await backend.insert('jobs', [job]);
    const app = await backend.clientFor('office');
    const { data } = await app.from('jobs').update(change).eq('id', job.id).select().single().throwOnError();
    expect(data).toMatchObject(after);
  },
);

test.each<[string, Partial<Job>, { id: string }[], hasStopped?: true]>([
  ['somebody else', { assigned_to: owner.id, helper_id: null }, [crew, office]],
  ['somebody else, and its helper stays', { assigned_to: owner.id }, [crew, office]],
  ['its helper', { assigned_to: office.id, helper_id: null }, [crew]],
  ['its lead alone', { helper_id: null }, [office]],
  ['another day', { scheduled_date: '2100-01-01' }, [crew, office]],
  ['another day after a stop', { scheduled_date: '2100-01-01' }, [crew, office], true],
])(
  'who has begun a visit keeps the hours when it is given to %s',
  async (_whom, change, workers, hasStopped) => {
    const started_at = new Date(Date.now() - 7_200_000).toISOString();
    const completed_at = hasStopped ? new Date().toISOString() : null;
    const job = aJob({ assigned_to: crew.id, helper_id: office.id, started_at, completed_at });
    await backend.insert('jobs', [job]);
    const app = await backend.clientFor('owner');
    await app.from('jobs').update(change).eq('id', job.id).throwOnError();
    const { data } = await app.from('job_time_logs').select().eq('job_id', job.id).throwOnError();
    expect(data.map(({ worker_id }) => worker_id).sort()).toEqual(workers.map(({ id }) => id).sort());
    for (const { arrived_at, departed_at } of data) {
      expect(Date.parse(arrived_at)).toBe(Date.parse(started_at));
      expect(Math.abs(Date.parse(departed_at!) - Date.now())).toBeLessThan(60_000);
    }
  },
);

test.each<[string, Partial<Job>, number]>([
  ['that come with a Done leave the stay before them', { status: 'completed' }, 1],
  ['that staff type replace the others', {}, 0],
])('later times %s', async (_case, change, formerStays) => {
  const job = aJob({ assigned_to: crew.id, ...stopped });
  await backend.insert('jobs', [job]);
  const app = await backend.clientFor('owner');
  const times = { started_at: '2025-01-06T10:00:00Z', completed_at: '2025-01-06T11:00:00Z' };
  await app
    .from('jobs')
    .update({ ...times, ...change })
    .eq('id', job.id)
    .throwOnError();
  const { data } = await app.from('job_time_logs').select().eq('job_id', job.id).throwOnError();
  expect(data).toHaveLength(formerStays);
});

test('hours that staff have corrected stay so when the visit is moved, whatever the phone has recorded', async () => {
  const job = aJob({ assigned_to: crew.id, ...stopped });
  const stay = { user_id: owner.id, job_id: job.id, worker_id: crew.id };
  await backend.insert('jobs', [job]);
  await backend.insert('job_time_logs', [
    { ...stay, arrived_at: stopped.started_at, departed_at: stopped.completed_at },
  ]);
  const app = await backend.clientFor('owner');
  const completed_at = '2025-01-06T10:00:00+00:00';
  for (const change of [{ completed_at }, { scheduled_date: '2025-01-07' }]) {
    await app.from('jobs').update(change).eq('id', job.id).throwOnError();
  }
  const { data } = await app.from('job_time_logs').select('is_former, departed_at').eq('job_id', job.id);
  expect(data).toEqual([{ is_former: true, departed_at: completed_at }]);
});

test('a place in the run is no change of the visit', async () => {
  const app = await backend.clientFor('owner', 'US');
  const run = [aJob({ sort_order: 3 }), aJob({ sort_order: 5 }), aJob({ sort_order: 4 })];
  const [first, second, third] = run.map((job) => job.id) as [string, string, string];
  const elsewhere = aJob({ scheduled_date: '2025-01-07', sort_order: 9 });
  await backend.insert('jobs', [...run, elsewhere], 'US');
  const order = async () => {
    const { data } = await app
      .from('jobs')
      .select('id, sort_order, updated_at')
      .order('sort_order')
      .throwOnError();
    expect(data.map((job) => job.updated_at)).toEqual(Array(4).fill(elsewhere.updated_at));
    return data.map((job) => [job.id, job.sort_order]);
  };

  const p_target_date = '2025-01-06';
  await app
    .rpc('set_day_order', { p_target_date, p_ordered_ids: [third, elsewhere.id, first] })
    .throwOnError();
  expect(await order()).toEqual([
    [third, 1],
    [first, 2],
    [second, 5],
    [elsewhere.id, 9],
  ]);

  await app
    .rpc('reorder_jobs_for_day', { p_target_date, p_job_id: second, p_insert_index: 1 })
    .throwOnError();
  expect(await order()).toEqual([
    [third, 1],
    [second, 2],
    [first, 3],
    [elsewhere.id, 9],
  ]);
});

test('two members who sort the same day at once keep what each has moved', async () => {
  const { db } = backend.regions.US;
  const p_target_date = '2025-01-08';
  const run = [1, 2, 3, 4].map((sort_order) => aJob({ scheduled_date: p_target_date, sort_order }));
  const ids = run.map(({ id }) => id);
  await backend.insert('jobs', run, 'US');
  const app = await backend.clientFor('office', 'US');
  let second: PromiseLike<unknown> | undefined;
  await asCaller(db, { role: 'authenticated', sub: owner.id }, async (tx) => {
    await tx.query('select set_day_order($1, $2)', [p_target_date, ids.toReversed()]);
    const move = { p_target_date, p_job_id: ids[0]!, p_insert_index: 0 };
    second = app.rpc('reorder_jobs_for_day', move).throwOnError().then();
    await untilOneWaits(db);
  });
  await second;
  const { rows } = await db.query('select id from jobs where scheduled_date = $1 order by sort_order', [
    p_target_date,
  ]);
  expect(rows.map(({ id }) => ids.indexOf(id) + 1)).toEqual([1, 4, 3, 2]);
});

type App = Awaited<ReturnType<typeof backend.clientFor>>;
const setting = (change: Partial<Job>) => (app: App, id: string) =>
  app.from('jobs').update(change).eq('id', id).throwOnError();

test.each<[string, (app: App, id: string) => PromiseLike<unknown>]>([
  ['archiving a client', setting({ archived: true })],
  ['another choice of who pays the card fee', setting({ pass_fees_to_client: true })],
  ['a client’s new address', setting({ location_address: '3 Back Lane' })],
  [
    'a service’s new price',
    (app) =>
      app
        .rpc('change_service_price', { p_service_name: 'Mowing', p_old_price: 60, p_new_price: 65 })
        .throwOnError(),
  ],
])('%s waits for whoever changes many visits, before it locks any', async (_case, change) => {
  const { db } = backend.regions.UK;
  const visit = aJob();
  await backend.insert('jobs', [visit], 'UK');
  const app = await backend.clientFor('owner', 'UK');
  let changing: PromiseLike<unknown> | undefined;
  await inTransaction(db, async (tx) => {
    await tx.query('select private.lock_series($1)', [owner.id]);
    changing = change(app, visit.id).then();
    await untilOneWaits(db);
    await tx.query('select from jobs where id = $1 for update nowait', [visit.id]);
  });
  await changing;
});

test('who owns one business and is crew in another moves no visit between them', async () => {
  const { db } = backend.regions.UK;
  await db.query(`insert into business_members (business_id, user_id, role) values ($1, $1, 'admin')`, [
    crew.id,
  ]);
  const own = aJob({ user_id: crew.id, status: 'completed', price: 900 });
  const theirs = aJob({ assigned_to: crew.id });
  await backend.insert('jobs', [own, theirs], 'UK');
  const app = await backend.clientFor('crew', 'UK');
  const move = async (id: string, user_id: string) =>
    (await app.from('jobs').update({ user_id }).eq('id', id).select('id')).error?.message;
  expect(await move(own.id, owner.id)).toBe(crewOnly);
  expect(await move(theirs.id, crew.id)).toBe(crewOnly);
});

import { randomUUID } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../tests/support/records.ts';
import { whoCan } from '../../tests/support/rights.ts';
import { day, lastBooked, offsetOf, rebuild, update, visitsOf, type Job } from './visits.ts';

const backend = freshBackend();
const at = (hour: number) => `2025-01-06T0${hour}:00:00+00:00`;

async function stored(...fields: Partial<Job>[]): Promise<string[]> {
  const jobs = fields.map((one) => aJob(one));
  await backend.insert('jobs', jobs);
  return jobs.map(({ id }) => id);
}

async function rowsOf(ids: string[]) {
  const app = await backend.clientFor('owner');
  const { data } = await app.from('jobs').select().in('id', ids).order('id').throwOnError();
  return data;
}

test('each pending job is completed at its own time, and the others stay as they are', async () => {
  const ids = await stored(
    {},
    { status: 'completed', completed_at: at(0) },
    { status: 'skipped' },
    { status: 'washed_out' },
    { archived: true },
    {},
  );
  const app = await backend.clientFor('office');
  const p_job_ids = [randomUUID(), ...ids];
  const p_completed_ats = p_job_ids.map((_id, place) => at(place));
  await app.rpc('set_jobs_completed', { p_job_ids, p_completed_ats }).throwOnError();
  expect((await rowsOf(ids)).map((job) => [job.status, job.completed_at])).toEqual([
    ['completed', at(1)],
    ['completed', at(0)],
    ['skipped', null],
    ['washed_out', null],
    ['pending', null],
    ['completed', at(6)],
  ]);
});

test('each job needs a time', async () => {
  const p_job_ids = await stored({}, {});
  const app = await backend.clientFor('owner');
  const { error } = await app.rpc('set_jobs_completed', { p_job_ids, p_completed_ats: [at(1)] });
  expect(error?.message).toBe('one_time_per_job_required');
});

test('two phones complete the same series at once, in any order: each goes on by one visit', async () => {
  const clients = [aClient(), aClient(), aClient()];
  await backend.insert('clients', clients);
  const first = { frequency: 'Quarterly', scheduled_date: day(0) };
  await stored(...clients.map(({ id }) => ({ client_id: id, ...first })));
  const visits = () => Promise.all(clients.map(({ id }) => visitsOf(backend.regions.AU.db, id)));
  const ids = (await visits()).flat().map(({ id }) => id);
  const p_completed_ats = ids.map(() => at(1));
  const [owner, office] = [await backend.clientFor('owner'), await backend.clientFor('office')];
  await Promise.all([
    owner.rpc('set_jobs_completed', { p_job_ids: ids, p_completed_ats }).throwOnError(),
    office.rpc('set_jobs_completed', { p_job_ids: ids.toReversed(), p_completed_ats }).throwOnError(),
  ]);
  for (const series of await visits()) {
    expect(series.map(({ status }) => status)).toEqual(['completed', 'completed', 'pending']);
  }
});

describe('a crew member completes a job as they last saw it', () => {
  const [cora, omar] = [people.crew.id, people.office.id];

  /** Lets the office change the job in these steps. Then crew complete it as they saw it before. */
  async function finish(job: Job, ...steps: Partial<Job>[]) {
    const [office, crew] = [await backend.clientFor('office'), await backend.clientFor('crew')];
    for (const step of steps) await update(office, job, step);
    const args = { p_job_id: job.id, p_version: job.updated_at, p_completed_at: at(9) };
    return (await crew.rpc('complete_job', args).throwOnError()).data;
  }
  const booked = async (fields: Partial<Job> = {}) =>
    (await rowsOf(await stored({ assigned_to: cora, ...fields })))[0]!;

  test.each<[string, Partial<Job>[], Partial<Job>[]]>([
    ['a helper who came along since stays on it', [{ helper_id: omar }], [{ helper_id: omar }]],
    [
      'a job that they now help with stays its lead’s',
      [{ assigned_to: omar, helper_id: cora }],
      [{ assigned_to: omar }],
    ],
    ['a start by another phone counts', [{ started_at: at(8) }], [{ started_at: at(8) }]],
    [
      'a skip that was taken back is none',
      [{ status: 'skipped' }, { status: 'pending' }],
      [{ assigned_to: cora }],
    ],
    ['one that was invoiced ahead since is done too', [{ payment_status: 'invoiced' }], [{}]],
    ['not one that was done and reopened since', [{ status: 'completed' }, { status: 'pending' }], []],
  ])('%s', async (_case, steps, expected) => {
    const done = { status: 'completed', completed_at: at(9) } as const;
    const job = await booked();
    expect(await finish(job, ...steps)).toMatchObject(expected.map((row) => ({ ...done, ...row })));
  });

  test('one that was never theirs is not completed', async () => {
    expect(await finish(await booked({ assigned_to: omar }), { scheduled_date: day(3) })).toEqual([]);
  });

  test.each<[string, number, Partial<Job>[], number[]]>([
    ['not one of a later day', 2, [{ assigned_to: omar }], []],
    ['one of the next day', 1, [{ assigned_to: omar }], [1]],
    ['one that had been put off first', 0, [{ scheduled_date: day(30) }, { assigned_to: omar }], [0]],
  ])('of those that were taken from them: %s', async (_case, offset, steps, expected) => {
    const job = await booked({ scheduled_date: day(offset) });
    const done = await finish(job, ...steps);
    expect(done.map(({ scheduled_date }) => offsetOf(scheduled_date!))).toEqual(expected);
  });

  test('one of a later day counts that they had begun', async () => {
    const job = await booked({ scheduled_date: day(5), started_at: at(8) });
    expect(await finish(job, { assigned_to: omar })).toMatchObject([
      { assigned_to: cora, status: 'completed' },
    ]);
  });

  test('one that they began on the day to which it was moved stays there', async () => {
    const job = await booked({ scheduled_date: '2025-01-05', started_at: at(1) });
    const moved = { scheduled_date: '2025-01-06' };
    expect(await finish(job, moved)).toMatchObject([moved]);
  });

  test('its series stays where the office has moved it meanwhile, and has no visit twice', async () => {
    const client = aClient();
    await backend.insert('clients', [client]);
    const visit = await booked({ client_id: client.id, frequency: 'Weekly', scheduled_date: day(0) });
    const office = await backend.clientFor('office');
    await update(office, visit, { scheduled_date: day(2) });
    await rebuild(office, visit, day(2));
    const days = async () => {
      const visits = await visitsOf(backend.regions.AU.db, client.id);
      return visits.map(({ scheduled_date, status }) => `${offsetOf(scheduled_date!)} ${status}`);
    };
    const [, ...later] = await days();
    expect(later[0]).toBe('9 pending');
    expect(await finish(visit)).toMatchObject([{ id: visit.id }]);
    expect(await days()).toEqual(['0 completed', ...later]);
  });

  test('who did a visit keeps it though its series goes to somebody else before their phone hears of it', async () => {
    const client = aClient();
    await backend.insert('clients', [client]);
    const first = await booked({
      client_id: client.id,
      frequency: 'Weekly',
      scheduled_date: day(0),
      assigned_to: omar,
    });
    const [, next] = await visitsOf(backend.regions.AU.db, client.id);
    const [owner, office] = [await backend.clientFor('owner'), await backend.clientFor('office')];
    await update(owner, first, { assigned_to: cora });
    await rebuild(owner, first, day(0), ['assigned_to']);

    const { id, updated_at } = next!;
    const tap = office.from('jobs').update({ status: 'completed' }).match({ id, updated_at }).select();
    expect((await tap.throwOnError()).data).toEqual([]);
    const call = office.rpc('complete_job', { p_job_id: id, p_version: updated_at, p_completed_at: at(9) });
    expect((await call.throwOnError()).data).toMatchObject([{ status: 'completed', assigned_to: omar }]);
  });

  test('the next visit goes to whom the office has given the series meanwhile', async () => {
    const { db } = backend.regions.AU;
    const visit = await lastBooked(backend, { assigned_to: cora });
    await db.query('update jobs set assigned_to = $2 where id = $1', [visit.id, omar]);
    await finish(visit);
    const visits = await visitsOf(db, visit.client_id);
    expect(visits.map(({ assigned_to }) => assigned_to)).toEqual([cora, omar]);
  });
});

async function markPaid(p_job_id: string | undefined) {
  const app = await backend.clientFor('office');
  return (await app.rpc('mark_job_paid_no_invoice', { p_job_id: p_job_id! }).throwOnError()).data;
}

test('cash at the gate pays a job once', async () => {
  const ids = await stored({ status: 'completed' });
  const answers = await Promise.all([markPaid(ids[0]), markPaid(ids[0])]);
  expect(answers).toEqual(
    expect.arrayContaining([{ marked: true }, { marked: false, reason: 'already_settled' }]),
  );
  expect(await rowsOf(ids)).toMatchObject([{ payment_status: 'paid', paid_at: expect.any(String) }]);
});

test('a job whose money goes another way is not marked paid', async () => {
  const [invoice, quote] = [anInvoice(), anInvoice({ type: 'quote' })];
  await backend.insert('invoices', [invoice, quote]);
  const cases: [string, Partial<Job>][] = [
    ['already_settled', { payment_status: 'prepaid' }],
    ['already_settled', { payment_status: 'processing' }],
    ['has_invoice', { invoice_id: invoice.id, payment_status: 'invoiced' }],
    ['has_card_payment', { stripe_payment_intent_id: 'pi_1', payment_status: 'failed' }],
    ['site_visit', { quote_visit_id: quote.id, price: 0 }],
    ['not_found', { archived: true }],
  ];
  for (const [reason, fields] of cases) {
    const ids = await stored(fields);
    expect(await markPaid(ids[0])).toEqual({ marked: false, reason });
    expect(await rowsOf(ids)).toMatchObject([{ paid_at: null }]);
  }
  expect(await markPaid(randomUUID())).toEqual({ marked: false, reason: 'not_found' });
});

test('a job is completed by the staff of its business, and by the crew that does it', async () => {
  const [id] = await stored({ assigned_to: people.crew.id });
  expect(await whoCan(backend.regions.AU.db, `select complete_job('${id}', null, now())`)).toBe(
    'owner office crew',
  );
});

test("both are for the staff of the job's business, not even for the crew that does it", async () => {
  const [id] = await stored({ assigned_to: people.crew.id });
  for (const call of [`set_jobs_completed('{${id}}', '{${at(1)}}')`, `mark_job_paid_no_invoice('${id}')`]) {
    expect(await whoCan(backend.regions.AU.db, `select ${call}`)).toBe('owner office');
  }
});

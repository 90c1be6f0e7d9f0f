import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import type { NewRow } from '../../local/rows.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { allowHoursOfAnyDay } from '../../tests/support/hoursOfAnyDay.ts';
import { people, type PersonName } from '../../tests/support/people.ts';
import { aJob } from '../../tests/support/records.ts';

const backend = freshBackend();
allowHoursOfAnyDay(backend);
const { owner, office, crew, stranger } = people;
const job = aJob({ assigned_to: crew.id });
const nextDoorsJob = aJob({ user_id: stranger.id });

type Visit = NewRow<'job_time_logs'>;

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

beforeEach(async () => {
  await backend.regions.AU.db.query(
    'delete from job_time_logs; delete from jobs; delete from request_answers',
  );
  await backend.insert('jobs', [job, nextDoorsJob]);
});

/** A stay of an hour, as the phone of its worker sends it. */
const aStay = (fields: Partial<Visit> = {}) => ({
  user_id: owner.id,
  job_id: job.id,
  worker_id: crew.id,
  arrived_at: minutesAgo(90),
  departed_at: minutesAgo(30) as string | null,
  source: 'auto' as const,
  inferred_arrival: false,
  inferred_exit: false,
  ...fields,
});

async function sync(...visits: Visit[]): Promise<string> {
  const app = await backend.clientFor('crew');
  const options = { onConflict: 'job_id,worker_id,arrived_at' };
  const { error } = await app.from('job_time_logs').upsert(visits, options);
  return error?.message ?? 'saved';
}

async function visitsOf(who: PersonName = 'owner', jobIds = [job.id]) {
  const app = await backend.clientFor(who);
  return (await app.rpc('get_job_time_visits', { p_job_ids: jobIds, p_limit: 50 }).throwOnError()).data;
}

test('a phone sends a visit while it is open, and again with its end', async () => {
  const stay = aStay();
  expect(await sync({ ...stay, departed_at: null })).toBe('saved');
  expect(await sync(stay)).toBe('saved');
  const [visit, ...others] = await visitsOf();
  expect(others).toEqual([]);
  expect(visit).toMatchObject({ worker_name: crew.full_name, estimated: false, correction_revision: 0 });
  expect(Date.parse(visit!.departed_at)).toBe(Date.parse(stay.departed_at!));
});

// Any other refusal would stop the phone's timer for good.
test.each<[string, Partial<Visit>, string]>([
  ['at a job that only the phone knows yet', { job_id: randomUUID() }, 'saved'],
  ['by a clock that is hours fast', { arrived_at: minutesAgo(-60), departed_at: minutesAgo(-90) }, 'saved'],
  ['at a job of another business', { job_id: nextDoorsJob.id }, 'time_visit_identity_locked'],
  ['with times that were typed', { source: 'manual' }, 'hours_approval_required'],
  ['that ends before it begins', { departed_at: minutesAgo(91) }, 'hours_invalid_range'],
  ['of 13 hours', { arrived_at: minutesAgo(800), departed_at: minutesAgo(20) }, 'hours_invalid_range'],
  [
    'of a microsecond',
    { arrived_at: '2025-01-06T08:00:00Z', departed_at: '2025-01-06T08:00:00.000001Z' },
    'hours_invalid_range',
  ],
  ['that never ends', { departed_at: 'infinity' }, 'hours_invalid_range'],
  ['that never began', { arrived_at: '-infinity' }, 'hours_invalid_range'],
  ['before our era', { arrived_at: '0044-03-15T08:00Z BC', departed_at: null }, 'hours_invalid_range'],
  ['at the end of time', { arrived_at: '294276-12-31T23:59Z', departed_at: null }, 'hours_invalid_range'],
])('a visit %s', async (_which, fields, answer) => {
  expect(await sync(aStay(fields))).toBe(answer);
});

test('two arrivals within a millisecond are one, as phones tell visits apart by it', async () => {
  const stay = aStay({ arrived_at: '2025-01-06T08:00:00.0001Z', departed_at: null });
  await sync(stay);
  await sync({ ...stay, arrived_at: '2025-01-06T08:00:00.0009Z' });
  expect(await visitsOf()).toHaveLength(1);
});

test('staff read all visits, crew their own, and nobody those of another business', async () => {
  await backend.insert('job_time_logs', [
    aStay(),
    aStay({ worker_id: office.id }),
    aStay({ job_id: nextDoorsJob.id, user_id: stranger.id, worker_id: stranger.id }),
  ]);
  const read = async (who: PersonName) =>
    (await visitsOf(who, [job.id, nextDoorsJob.id])).map(({ worker_id }) => worker_id).sort();
  expect(await read('owner')).toEqual([office.id, crew.id]);
  expect(await read('office')).toEqual([office.id, crew.id]);
  expect(await read('crew')).toEqual([crew.id]);
  expect(await read('stranger')).toEqual([stranger.id]);
});

test('pages go on after the last row, also among visits of one moment', async () => {
  const together = { arrived_at: minutesAgo(200), departed_at: null };
  await backend.insert('job_time_logs', [
    ...Array.from({ length: 60 }, () => aStay({ ...together, worker_id: randomUUID() })),
    ...Array.from({ length: 60 }, (_, i) => aStay({ arrived_at: minutesAgo(300 + i), departed_at: null })),
  ]);
  const app = await backend.clientFor('owner');
  const pages: { id: string; raw_arrived_at: string }[][] = [];
  do {
    const last = pages.at(-1)?.at(-1);
    const cursor = { p_before_arrival: last?.raw_arrived_at, p_before_id: last?.id };
    const args = { p_job_ids: [job.id], p_limit: 50, ...cursor };
    pages.push((await app.rpc('get_job_time_visits', args).throwOnError()).data);
  } while (pages.at(-1)!.length === 50);
  expect(pages.map(({ length }) => length)).toEqual([50, 50, 20]);
  expect(new Set(pages.flat().map(({ id }) => id)).size).toBe(120);
});

const CHANGES = {
  save: 'save_job_time_visit',
  correct: 'correct_job_time_visit',
  remove: 'remove_job_time_visit',
} as const;

/** Returns why the change is refused, or null. */
async function change(who: PersonName, how: keyof typeof CHANGES, visitId: string, more: object = {}) {
  const times = { p_request_id: randomUUID(), p_arrived_at: minutesAgo(80), p_departed_at: minutesAgo(40) };
  const args = {
    save: times,
    correct: { ...times, p_expected_revision: 0, p_ignored: false },
    remove: {},
  }[how];
  const app = await backend.clientFor(who);
  const { error } = await app.rpc(CHANGES[how], { p_visit_id: visitId, ...args, ...more } as never);
  return error && error.message;
}

async function storedStay(fields: Partial<Visit> = {}): Promise<string> {
  const id = randomUUID();
  await backend.insert('job_time_logs', [aStay({ id, ...fields })]);
  return id;
}

test('a correction counts once, however often it is sent, and leaves the recorded times', async () => {
  const id = await storedStay({ departed_at: null });
  const times = {
    p_request_id: randomUUID(),
    p_arrived_at: '2025-01-06T08:00:00+00:00',
    p_departed_at: '2025-01-06T09:00:00+00:00',
  };
  const sent = await Promise.all([1, 2, 3].map(() => change('office', 'save', id, times)));
  expect(sent).toEqual([null, null, null]);
  expect(await change('office', 'save', id, { ...times, p_departed_at: minutesAgo(0) })).toBe(
    'time_request_reused',
  );
  const [visit] = await visitsOf();
  expect(visit).toMatchObject({
    arrived_at: times.p_arrived_at,
    departed_at: times.p_departed_at,
    raw_departed_at: null,
    correction_revision: 1,
    corrected_by_name: office.full_name,
    owner_adjusted: false,
    can_edit: true,
  });

  // The phone goes on recording.
  await sync(aStay({ arrived_at: visit!.raw_arrived_at, departed_at: minutesAgo(1) }));
  expect(await visitsOf()).toMatchObject([{ departed_at: times.p_departed_at, correction_revision: 1 }]);
});

test("office can't change what the owner corrected", async () => {
  const id = await storedStay();
  expect(await change('owner', 'correct', id)).toBeNull();
  for (const how of ['save', 'remove'] as const)
    expect(await change('office', how, id)).toBe('time_owner_adjusted');
  expect(await visitsOf('office')).toMatchObject([{ owner_adjusted: true, can_edit: false }]);
  expect(await visitsOf()).toMatchObject([{ can_edit: true }]);
  expect(await change('owner', 'correct', id)).toBe('time_revision_conflict');
  expect(await change('owner', 'correct', id, { p_expected_revision: 1 })).toBeNull();
});

test.each<[PersonName, keyof typeof CHANGES, object, string | null]>([
  ['crew', 'save', {}, 'time_not_allowed'],
  ['crew', 'remove', {}, 'time_not_allowed'],
  ['stranger', 'correct', {}, 'time_visit_missing'],
  ['stranger', 'remove', {}, 'time_visit_missing'],
  ['switchedOff', 'remove', {}, 'Access denied'],
  ['owner', 'save', { p_visit_id: randomUUID() }, 'time_visit_missing'],
  ['owner', 'save', { p_departed_at: minutesAgo(-10) }, 'time_invalid_range'],
  ['owner', 'save', { p_departed_at: null }, 'time_invalid_range'],
  ['owner', 'save', { p_arrived_at: 'infinity', p_departed_at: 'infinity' }, 'time_invalid_range'],
  ['owner', 'correct', { p_departed_at: null }, 'time_invalid_range'],
  ['owner', 'correct', { p_departed_at: null, p_ignored: true }, null],
])('%s: %s with %o', async (who, how, args, answer) => {
  expect(await change(who, how, await storedStay(), args)).toBe(answer);
});

test('a running visit that was removed stays away, and the next one arrives', async () => {
  const running = aStay({ departed_at: null });
  await sync(running);
  const { id } = (await visitsOf())[0]!;
  expect(await change('office', 'remove', id)).toBeNull();
  expect(await change('office', 'remove', id)).toBeNull();
  expect(await change('owner', 'save', id)).toBe('time_visit_missing');

  const ended = { ...running, departed_at: minutesAgo(20) };
  const next = aStay({ arrived_at: minutesAgo(10), departed_at: null });
  expect(await sync(ended, next)).toBe('time_visit_identity_locked');
  expect(await sync(next)).toBe('saved');
  expect((await visitsOf()).map(({ raw_arrived_at }) => Date.parse(raw_arrived_at))).toEqual([
    Date.parse(next.arrived_at),
  ]);
  // An open row would count as somebody on site.
  const open = await backend.regions.AU.db.query('select from job_time_logs where departed_at is null');
  expect(open.rowCount).toBe(1);
});

test('the owner reads all accepted breaks, others their own', async () => {
  const request = {
    id: randomUUID(),
    business_id: owner.id,
    worker_id: crew.id,
    target_kind: 'job_timer',
    reason: 'Lunch',
    scheduled_date: '2025-01-06',
    base: {},
    start_at: minutesAgo(90),
    end_at: minutesAgo(30),
  } as const;
  await backend.insert('hours_requests', [request]);
  const { start_at, end_at, business_id, target_kind } = request;
  const accepted = { start_at, end_at, business_id, target_kind, request_id: request.id, break_minutes: 20 };
  await backend.insert(
    'hours_work_breaks',
    [crew.id, office.id].map((worker_id) => ({ ...accepted, worker_id, job_id: job.id, target_id: job.id })),
  );
  const read = async (who: PersonName, p_job_ids = [job.id]) => {
    const app = await backend.clientFor(who);
    const { data, error } = await app.rpc('hours_accepted_breaks', { p_business_id: owner.id, p_job_ids });
    return error?.message ?? data!.map(({ worker_id }) => worker_id).sort();
  };
  expect(await read('owner')).toEqual([office.id, crew.id]);
  expect(await read('owner', [nextDoorsJob.id])).toEqual([]);
  expect(await read('office')).toEqual([office.id]);
  expect(await read('crew')).toEqual([crew.id]);
  expect(await read('stranger')).toBe('Access denied');
});

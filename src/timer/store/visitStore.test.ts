import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedDisplayName, setCachedRole, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import type { NewRow } from '../../../local/rows';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people, type PersonName } from '../../../tests/support/people';
import { aJob } from '../../../tests/support/records';
import { appendGeofenceEvent, readEventQueue } from '../eventQueue';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import { dismissVisitConflict, removeVisit, saveVisitCorrection } from './corrections';
import { getJobTimeVisits, refreshJobTimeVisits } from './jobVisits';
import { syncVisitCorrections } from './syncCorrections';

const backend = freshBackend();
const { owner, crew } = people;
const job = aJob();
const rpc = (name: string) => ({ path: `/rest/v1/rpc/${name}` });
const asked = (name: string) => backend.faults.requests(rpc(name)).length;

const start = Date.now();
const minutesAgo = (minutes: number) => new Date(start - minutes * 60_000).toISOString();

/** A stay of 20 minutes, an hour ago. */
const aStay = (fields: Partial<NewRow<'job_time_logs'>> = {}) => ({
  user_id: owner.id,
  job_id: job.id,
  worker_id: crew.id,
  arrived_at: minutesAgo(60),
  departed_at: minutesAgo(40),
  ...fields,
});

async function signIn(who: PersonName) {
  await signInApp(backend, who);
  setCachedUserId(people[who].id);
  setCachedBusinessId(owner.id);
  setCachedRole(people[who].role);
  setCachedDisplayName(people[who].full_name);
}

beforeEach(async () => {
  await syncVisitCorrections();
  backend.faults.reset();
  await storage.remove(...(await storage.keys()));
  await backend.regions.AU.db.query(
    'delete from job_time_logs; delete from jobs; delete from request_answers',
  );
  await backend.insert('jobs', [job]);
  await signIn('owner');
});

async function recorded(...stays: NewRow<'job_time_logs'>[]): Promise<JobTimeVisit[]> {
  await backend.insert('job_time_logs', stays);
  return refreshJobTimeVisits([job.id]);
}

const shown = () => getJobTimeVisits([job.id]);
const minutesOf = ({ arrived_at, departed_at }: JobTimeVisit) =>
  [arrived_at, departed_at].map((stamp) => stamp && (start - Date.parse(stamp)) / 60_000);

async function stayHere(from: number, to?: number) {
  const event = { jobId: job.id, workerId: owner.id, businessId: owner.id };
  await appendGeofenceEvent({ ...event, type: 'enter', at: minutesAgo(from) });
  if (to !== undefined) await appendGeofenceEvent({ ...event, type: 'exit', at: minutesAgo(to) });
}

test('all visits of many jobs are read, and are there without a connection', async () => {
  const others = Array.from({ length: 59 }, () => aJob());
  await backend.insert('jobs', others);
  await backend.insert('job_time_logs', [
    ...Array.from({ length: 120 }, (_, i) =>
      aStay({ arrived_at: minutesAgo(60 + (i >> 1)), worker_id: [owner.id, crew.id][i % 2] }),
    ),
    aStay({ job_id: others.at(-1)!.id }),
  ]);
  const ids = [job, ...others].map(({ id }) => id);
  expect(await refreshJobTimeVisits(ids)).toHaveLength(121);
  expect(asked('get_job_time_visits')).toBe(4);

  const visits = await getJobTimeVisits(ids);
  expect(visits).toHaveLength(121);
  expect(minutesOf(visits[0]!)).toEqual([60, 40]);
  expect(asked('get_job_time_visits')).toBe(4);
});

test.each(['{}', '[', '[null]'])('broken lists (%s) are mended by the next refresh', async (text) => {
  await recorded(aStay());
  const keys = ['VISITS', 'CORRECTIONS', 'REMOVALS'].map(
    (name) => `AUTOTIMER_${name}:${owner.id}:${owner.id}`,
  );
  for (const key of keys) await storage.set(key, text);
  await syncVisitCorrections();
  await refreshJobTimeVisits([job.id]);
  expect(await shown()).toHaveLength(1);
});

test('a stay is shown from the phone’s own notes until the backend’s row was corrected', async () => {
  await stayHere(50);
  expect(await shown()).toMatchObject([{ id: '', local_only: true, departed_at: null, can_edit: true }]);

  const [row] = await recorded(aStay({ worker_id: owner.id, arrived_at: minutesAgo(50), departed_at: null }));
  await stayHere(45, 30);
  const [visit] = await shown();
  expect(visit).toMatchObject({ id: row!.id, local_only: false });
  expect(minutesOf(visit!)).toEqual([50, 30]);

  await backend.regions.AU.db.query('update job_time_logs set correction_revision = 1');
  await refreshJobTimeVisits([job.id]);
  expect(await shown()).toMatchObject([{ departed_at: null }]);
});

test('a corrected visit shows at once, and a lost answer corrects it once', async () => {
  const [visit] = await recorded(aStay({ worker_id: owner.id }));
  await stayHere(60, 40);
  backend.faults.next(rpc('save_job_time_visit'), 'lost-answer');
  await saveVisitCorrection(visit!, minutesAgo(60), minutesAgo(30));
  await expect(saveVisitCorrection(visit!, minutesAgo(60), minutesAgo(20))).rejects.toThrow(
    'time_already_pending',
  );
  expect(await shown()).toMatchObject([{ pending: true, owner_adjusted: true, departed_at: minutesAgo(30) }]);
  expect(await getJobTimeVisits([aJob().id])).toEqual([]);
  // These events would bring the old times back.
  expect(await readEventQueue()).toEqual([]);

  await syncVisitCorrections();
  expect(await shown()).toMatchObject([{ pending: true }]);
  await syncVisitCorrections();
  const [saved] = await shown();
  expect(saved).toMatchObject({ correction_revision: 1 });
  expect(saved).not.toHaveProperty('pending');
  expect(minutesOf(saved!)).toEqual([60, 30]);
});

test('a refused correction holds up no other, and can be given up', async () => {
  const [first, second] = await recorded(
    aStay(),
    aStay({ arrived_at: minutesAgo(90), departed_at: minutesAgo(70) }),
  );
  await backend.regions.AU.db.query(
    'update job_time_logs set corrected_by = user_id, corrected_departed_at = $1, correction_revision = 3 where id = $2',
    [minutesAgo(45), first!.id],
  );
  await signIn('office');
  await saveVisitCorrection(first!, minutesAgo(60), minutesAgo(30));
  await saveVisitCorrection(second!, minutesAgo(90), minutesAgo(75));
  await vi.waitFor(async () => {
    const visits = await shown();
    expect(visits.map(({ sync_issue }) => sync_issue)).toEqual(['conflict', undefined]);
    expect(visits.map(minutesOf)).toEqual([
      [60, 45],
      [90, 75],
    ]);
  });

  await dismissVisitConflict(first!);
  expect((await shown())[0]).not.toHaveProperty('sync_issue');
});

test('a removed visit stays away, and reaches the backend with the next connection', async () => {
  const [visit] = await recorded(aStay({ worker_id: owner.id }));
  await stayHere(60, 40);
  const outage = backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  await removeVisit(visit!);
  await syncVisitCorrections();
  expect(await shown()).toEqual([]);
  outage.release();
  // Another screen loads the visits before the removal is sent.
  await refreshJobTimeVisits([job.id]);
  expect(await shown()).toEqual([]);

  await syncVisitCorrections();
  expect(await refreshJobTimeVisits([job.id])).toEqual([]);
  expect(await shown()).toEqual([]);
});

test('an answer that comes late brings no removed visit back', async () => {
  const [visit] = await recorded(aStay());
  const asking = backend.faults.next(rpc('get_job_time_visits'), 'late-answer');
  const early = refreshJobTimeVisits([job.id]);
  await vi.waitFor(() => expect(asked('get_job_time_visits')).toBe(2));
  await removeVisit(visit!);
  await syncVisitCorrections();
  asking.release();
  await early;
  expect(await shown()).toEqual([]);
});

test('the correction of a visit that only the phone knows waits for the visit', async () => {
  await stayHere(60, 40);
  const [visit] = await shown();
  await saveVisitCorrection(visit!, minutesAgo(60), minutesAgo(45));
  await syncVisitCorrections();
  expect(await shown()).toMatchObject([{ pending: true, local_only: true, departed_at: minutesAgo(45) }]);

  await recorded(aStay({ worker_id: owner.id }));
  await syncVisitCorrections();
  const [row] = await refreshJobTimeVisits([job.id]);
  expect(minutesOf(row!)).toEqual([60, 45]);

  await stayHere(20, 10);
  const [next] = await shown();
  await removeVisit(next!);
  expect(await shown()).toHaveLength(1);
  expect(asked('remove_job_time_visit')).toBe(0);
});

test('an older backend gets the calls that it knows', async () => {
  const [later, earlier] = await recorded(
    aStay(),
    aStay({ arrived_at: minutesAgo(90), departed_at: minutesAgo(70) }),
  );
  const unknown = { status: 404, body: { code: 'PGRST202', message: 'No such function' } };
  backend.faults.next(rpc('save_job_time_visit'), unknown);
  backend.faults.next(rpc('remove_job_time_visit'), unknown);
  await saveVisitCorrection(later!, minutesAgo(60), minutesAgo(45));
  await removeVisit(earlier!);
  await vi.waitFor(async () => expect((await shown()).map(({ ignored }) => ignored)).toEqual([false, true]));
  expect(minutesOf((await shown())[0]!)).toEqual([60, 45]);
});

test('nothing is sent or shown for the member who signs in meanwhile', async () => {
  const [visit] = await recorded(aStay());
  const asking = backend.faults.next(rpc('get_job_time_visits'), 'stall', { times: Infinity });
  await saveVisitCorrection(visit!, minutesAgo(60), minutesAgo(45));
  const refreshing = refreshJobTimeVisits([job.id]);
  await signIn('crew');
  asking.release();
  await expect(refreshing).rejects.toThrow('time_account_changed');
  await syncVisitCorrections();
  expect(await shown()).toEqual([]);
  expect(asked('save_job_time_visit')).toBe(0);

  expect(await refreshJobTimeVisits([job.id])).toMatchObject([{ can_edit: false }]);
  await expect(removeVisit((await shown())[0]!)).rejects.toThrow('time_not_allowed');
});

test.each([
  ['without an end', minutesAgo(60), null],
  ['that ends before it begins', minutesAgo(60), minutesAgo(61)],
  ['of more than 12 hours', minutesAgo(800), minutesAgo(20)],
  ['in the future', minutesAgo(60), minutesAgo(-6)],
])('no visit gets times %s', async (_which, from, to) => {
  const [visit] = await recorded(aStay());
  await expect(saveVisitCorrection(visit!, from, to)).rejects.toThrow('time_invalid_range');
});

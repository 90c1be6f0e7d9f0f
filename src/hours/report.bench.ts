/*
 * Times the two steps behind a time sheet, `buildSections` and `withTimesheetReportStats`, at
 * 1,000 and at 10,000 rows. `crewWith` makes the records before the clock starts, so the benched
 * functions do nothing but the step itself.
 */
import { test } from 'vitest';
import { buildSections } from '../../supabase/functions/_shared/hours/sections';
import type { TimesheetJob } from '../../supabase/functions/_shared/hours/types';
import { aMember } from '../../tests/support/records.ts';
import { aVisit } from '../../tests/support/timeVisits.ts';
import { rangeDays } from './range';
import { withTimesheetReportStats } from './report';

const DAYS = rangeDays('2025-01-06', '2025-01-19');
const JOBS_A_DAY = 10;

/** A crew's fortnight: half of the `rows` are jobs, the other half their visits. */
function crewWith(rows: number) {
  const count = rows / 2;
  // `Array.from` drops the fraction of the length, and the 1 added covers the last, partly filled
  // worker: 1,000 jobs / 140 + 1 = 8.14 gives 8 workers, and job 999 belongs to index 7.
  const workers = Array.from(
    { length: count / (DAYS.length * JOBS_A_DAY) + 1 },
    (_, index) => `worker ${index}`,
  );
  const members = workers.map((user_id) => aMember({ user_id, display_name: user_id, hourly_rate: 30 }));
  // Each worker gets 140 jobs that never overlap: one on each of the 14 days at 07:00, then one on
  // each at 08:00, up to 16:00. Job 150 is thus worker 1's, on the 11th day at 07:00.
  const jobs = Array.from({ length: count }, (_, index): TimesheetJob => {
    const day = DAYS[index % DAYS.length]!;
    const hour = String(7 + (Math.floor(index / DAYS.length) % JOBS_A_DAY)).padStart(2, '0');
    return {
      id: `job ${index}`,
      scheduled_date: day,
      status: 'completed',
      duration_minutes: 45,
      helper_id: null,
      assigned_to: workers[Math.floor(index / (DAYS.length * JOBS_A_DAY))]!,
      started_at: `${day}T${hour}:00:00Z`,
      completed_at: `${day}T${hour}:45:00Z`,
    };
  });
  const visits = jobs.map(({ id, assigned_to, started_at, completed_at }) =>
    aVisit({
      id,
      job_id: id,
      worker_id: assigned_to!,
      arrived_at: started_at!,
      departed_at: completed_at,
    }),
  );
  return { members, jobs, visits };
}

// Ten times the rows may take at most 15 times as long.
test('the sections of a time sheet', async ({ bench }) => {
  const build = (rows: number) => {
    // `crewWith` halves its argument, hence the doubling here.
    const { members, jobs } = crewWith(2 * rows);
    return bench(`${rows} jobs`, () => void buildSections(members, jobs, [], DAYS));
  };
  await bench.compare(build(1000), build(10_000));
});

test('its times on site', async ({ bench }) => {
  const count = (rows: number) => {
    const { members, jobs, visits } = crewWith(rows);
    const sections = buildSections(members, jobs, [], DAYS);
    const add = () => void withTimesheetReportStats(sections, jobs, visits, 'sam', members);
    return bench(`${rows} jobs and visits`, add);
  };
  await bench.compare(count(1000), count(10_000));
});

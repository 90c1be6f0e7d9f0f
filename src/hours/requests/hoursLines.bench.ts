/*
 * Compares reading a member's week in a business with few jobs to the same read beside many
 * others. Each region has its own database, so growing one leaves the other small.
 */
import { expect, test } from 'vitest';
import { asCaller } from '../../../local/db.ts';
import { growBusiness } from '../../../tests/support/bigBusiness.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';

const backend = freshBackend();
const { owner, crew } = people;

// With 20,000 other jobs, each visited, a week may take at most twice as long.
test("a member's week of hours", { timeout: 600_000 }, async ({ bench }) => {
  // Prepares the data and returns only the read, so the set-up isn't timed.
  const weekIn = async (region: 'AU' | 'UK', otherJobs: number) => {
    const { db } = backend.regions[region];
    if (otherJobs) await growBusiness(db, owner.id, otherJobs);
    // In the week that is read, both regions have the same lines.
    await db.query('delete from job_time_logs where worker_id = $1', [crew.id]);
    // Seven days with three jobs each make 21 jobs, and the next statement logs a visit of one
    // hour for each.
    await db.query(`insert into jobs (user_id, assigned_to, scheduled_date, status, started_at, completed_at)
      select '${owner.id}', '${crew.id}', day, 'completed', day + time '08:00', day + time '09:00'
      from generate_series(current_date - 7, current_date - 1, '1 day') day, generate_series(1, 3)`);
    await db.query(`insert into job_time_logs (user_id, job_id, worker_id, arrived_at, departed_at)
      select user_id, id, assigned_to, completed_at - interval '1 hour', completed_at
      from jobs where assigned_to = '${crew.id}' and completed_at is not null`);
    // Gives the planner statistics that match the rows just inserted.
    await db.query('analyze');

    const read = () =>
      asCaller(db, { role: 'authenticated', sub: crew.id }, (tx) =>
        tx.query(
          `select * from hours_lines('${owner.id}', current_date - 7, current_date - 1, '${crew.id}', null, 50)`,
        ),
      );
    // That is 49 lines, one below the limit of 50, so one page holds the week.
    expect((await read()).rowCount).toBe(7 * (1 + 3 + 3));
    return read;
  };
  const alone = await weekIn('UK', 0);
  const besideOthers = await weekIn('AU', 22_040);
  await bench.compare(bench('alone', alone), bench('beside 20,000 other jobs', besideOthers));
});

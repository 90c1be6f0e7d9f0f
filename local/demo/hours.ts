import type { PoolClient } from 'pg';
import { Temporal } from 'temporal-polyfill';
import type { NewRow } from '../rows.ts';
import type { Person } from './createBusiness.ts';
import type { Days } from './days.ts';

/** The arrivals and departures that phones recorded at the jobs of the last week. */
export const demoTimeLogs = (jobs: NewRow<'jobs'>[], days: Days): NewRow<'job_time_logs'>[] =>
  jobs.flatMap(({ id, user_id, assigned_to, scheduled_date, started_at, completed_at }) =>
    id && started_at && scheduled_date! >= days.date(-7)
      ? {
          user_id,
          job_id: id,
          worker_id: assigned_to ?? user_id,
          arrived_at: started_at,
          departed_at: completed_at,
        }
      : [],
  );

/** The shifts of the crew's last week. Each lasts from just before a member's first job to just after the last one. */
export function demoHours(
  business_id: string,
  members: (Person & { id: string })[],
  jobs: NewRow<'jobs'>[],
  days: Days,
): NewRow<'time_entries'>[] {
  const crew = members.filter((member) => member.role === 'operator' && member.is_active !== false);
  return crew.flatMap((member) =>
    [-7, -6, -5, -4, -3, -2, -1].flatMap((day) => {
      const done = jobs.filter(
        ({ assigned_to, helper_id, status, scheduled_date }) =>
          [assigned_to, helper_id].includes(member.id) &&
          status === 'completed' &&
          scheduled_date === days.date(day),
      );
      if (!done.length) return [];
      const start = done.map((job) => job.started_at!).sort()[0]!;
      const end = done
        .map((job) => job.completed_at!)
        .sort()
        .at(-1)!;
      return {
        business_id,
        user_id: member.id,
        scheduled_date: days.date(day),
        clock_in: minutesAfter(start, -8),
        clock_out: minutesAfter(end, 11),
        source: 'crew',
      };
    }),
  );
}

const minutesAfter = (moment: string, minutes: number): string =>
  Temporal.Instant.from(moment).add({ minutes }).toString();

/** The first of the crew asks to have yesterday's start corrected. */
export async function askForHours(
  tx: PoolClient,
  shifts: NewRow<'time_entries'>[],
  days: Days,
): Promise<void> {
  const { business_id, user_id, scheduled_date, clock_out } = shifts.find(
    (shift) => shift.scheduled_date === days.date(-1),
  )!;
  await tx.query(
    `insert into hours_requests (business_id, worker_id, worker_name, target_kind, scheduled_date, reason, start_at,
      end_at, base)
     select business_id, user_id, display_name, 'shift', $3, 'Loaded the truck first', $4, $5,
       private.hours_snapshot(business_id, user_id, 'shift', null, $3)
     from business_members where business_id = $1 and user_id = $2`,
    [business_id, user_id, scheduled_date, days.moment(-1, -30), clock_out],
  );
}

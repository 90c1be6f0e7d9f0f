import type { NewRow } from '../rows.ts';
import type { Person } from './createBusiness.ts';
import type { Days } from './days.ts';

/** What phones recorded at the jobs of the last week, whose timers followed it. */
export const demoVisits = (jobs: NewRow<'jobs'>[], days: Days): NewRow<'job_time_logs'>[] =>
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

/** The shifts that the crew worked before today. */
export function demoHours(
  business_id: string,
  members: (Person & { id: string })[],
  days: Days,
): NewRow<'time_entries'>[] {
  const crew = members.filter((member) => member.role === 'operator' && member.is_active !== false);
  return crew.flatMap((member, i) =>
    [-3, -2, -1].map((day) => ({
      business_id,
      user_id: member.id,
      scheduled_date: days.date(day),
      clock_in: days.moment(day, i * 5 - 8),
      clock_out: days.moment(day, 480 + day * 11),
      source: 'crew',
    })),
  );
}

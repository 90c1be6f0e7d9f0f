import type { NewRow } from '../rows.ts';
import type { Person } from './createBusiness.ts';
import type { Days } from './days.ts';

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

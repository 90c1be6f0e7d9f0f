import { USUAL_MINUTES } from '../../../../supabase/functions/_shared/minutesOrUsual';
import type { JobToPlace } from '@/scheduling/bestDays';
import type { QuickAddWorkload } from '@/scheduling/quickAddWorkload';
import type { RouteDirection } from '@/scheduling/route';
import type { MaybePlaced } from '@/scheduling/travel';

/** Where the work is, and the weekday that its client prefers, 0 being Sunday. */
type ClientLocation = Pick<JobToPlace, 'lat' | 'lng' | 'preferred_day_of_week'>;

/** The job for which the crew and date steps look for a day. Its objects are compared by value. */
export interface DaySearch {
  clientId?: string | null;
  clientLocation?: ClientLocation | null;
  /** In minutes. */
  duration?: number;
  /** Where the runs start of members without a home address of their own. */
  homePos?: MaybePlaced | null;
  /** Missing while it is being read. Without it, no day is scored. */
  routeDirection?: RouteDirection | null;
  /** The job that is being moved. */
  jobId?: string | null;
  dayStartTime?: string;
}

export const daysWithoutDoneVisit = (
  days: readonly string[],
  jobsByDate: QuickAddWorkload['jobsByDate'],
  clientId?: string | null,
): string[] =>
  days.filter(
    (day) =>
      !clientId ||
      !jobsByDate[day]?.some(
        (job) => job.clientId === clientId && job.status === 'completed' && !job.quote_visit_id,
      ),
  );

export function jobToPlace({ clientLocation, duration = USUAL_MINUTES }: DaySearch): JobToPlace {
  const { lat, lng, preferred_day_of_week } = clientLocation ?? {};
  return { lat, lng, preferred_day_of_week, duration_minutes: duration };
}

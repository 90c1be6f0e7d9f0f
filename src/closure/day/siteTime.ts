import { totalMinutes } from '../../../supabase/functions/_shared/minutesOrUsual';
import { isFilingStamp, validVisitRange } from '@/jobs/times/recordedVisits';

interface TimedJob {
  scheduled_date: string | null;
  duration_minutes: number | null;
  started_at: string | null;
  completed_at: string | null;
}

export interface SiteTime {
  /** The booked length of the jobs whose times were measured */
  estimatedMin: number;
  /** The measured length of the same jobs */
  actualMin: number;
  tracked: number;
  total: number;
}

/** How long a day's finished jobs took against their booked length; null without any. */
export function siteTimeOf(jobs: readonly TimedJob[], zone: string): SiteTime | null {
  if (!jobs.length) return null;
  const timed = jobs.filter(
    (job) =>
      validVisitRange(job.started_at, job.completed_at) &&
      !isFilingStamp(job.completed_at, job.scheduled_date, zone, job),
  );
  const spans = timed.map((job) => Date.parse(job.completed_at ?? '') - Date.parse(job.started_at ?? ''));
  return {
    estimatedMin: totalMinutes(timed),
    actualMin: spans.reduce((sum, span) => sum + Math.round(span / 60_000), 0),
    tracked: timed.length,
    total: jobs.length,
  };
}

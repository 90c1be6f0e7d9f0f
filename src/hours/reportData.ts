/*
 * Loads what a time sheet needs and computes it. The team and the clock entries come first, then
 * the jobs and former stays, then the visits and breaks at the jobs on show, as those are read by
 * job id. `buildSections` makes the paid days from all this, and `withTimesheetReportStats` adds
 * the time on site. Any read that fails rejects the whole report, so no partial figures come back.
 */
import { getClient } from '@/core/backend/state';
import { piecesOf } from '@/core/piecesOf';
import { readAllPages } from '@/core/readAllPages';
import { loadTeamWithRates } from '@/core/teamDirectory';
import { readAcceptedWorkBreaks } from '@/timer/acceptedBreaks';
import { fetchVisitPages, IDS_A_CALL } from '@/timer/store/visitData';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import { buildSections, daysAround } from '../../supabase/functions/_shared/hours/sections';
import { fetchFormerStays } from './formerStays';
import { rangeDays } from './range';
import { withTimesheetReportStats } from './report';
import type { ReportSection } from './types';

const READ_MS = 15_000;
const JOBS_MS = 20_000;
const CALLS_AT_A_TIME = 5;

/** Every visit that a phone has recorded at these jobs, whoever made it. */
async function fetchReportVisits(jobIds: readonly string[], businessId: string): Promise<JobTimeVisit[]> {
  const visits: JobTimeVisit[] = [];
  // Splits the ids into calls, and the calls into groups of five that run one group after another.
  // Twelve calls go out as 5, 5 and 2.
  for (const calls of piecesOf(piecesOf(jobIds, IDS_A_CALL), CALLS_AT_A_TIME)) {
    const answers = await Promise.all(calls.map((ids) => fetchVisitPages(ids, READ_MS)));
    visits.push(...answers.flat());
  }
  // Visits entered by hand are dropped, as are those of other businesses.
  return visits.filter(({ user_id, source }) => user_id === businessId && source !== 'manual');
}

/**
 * Both ends of the range are included. The order by id keeps rows from moving between pages.
 */
const fetchEntries = (businessId: string, first: string, last: string) =>
  readAllPages(
    () =>
      getClient()
        .from('time_entries')
        .select('*') // an older region lacks `source` and `auto_clock_out`, and would refuse their names
        .eq('business_id', businessId)
        .gte('scheduled_date', first)
        .lte('scheduled_date', last)
        .order('id'),
    { ms: READ_MS },
  );

/**
 * `worked_on` is returned under the name `scheduled_date`, which the hours code reads. Jobs whose
 * `archived` is null are kept, as the filter drops nothing but true.
 */
const fetchJobs = (businessId: string, first: string, last: string) =>
  readAllPages(
    () =>
      getClient()
        .from('jobs')
        .select(
          'id, assigned_to, helper_id, status, scheduled_date:worked_on, started_at, completed_at, duration_minutes',
        )
        .eq('user_id', businessId)
        .gte('worked_on', first)
        .lte('worked_on', last)
        .not('archived', 'is', true)
        .order('id'),
    { ms: JOBS_MS },
  );

/** The complete time sheet of these days. Throws if a part can't load. Days after `today` don't count as missing. */
export async function loadTimesheetReport(
  businessId: string,
  first: string,
  last: string,
  withBreaks: boolean,
  today: string,
): Promise<ReportSection[]> {
  const around = daysAround(first, last);
  const [members, entries] = await Promise.all([
    loadTeamWithRates(businessId, READ_MS),
    fetchEntries(businessId, ...around),
  ]);
  const [ownJobs, formerStays] = await Promise.all([
    fetchJobs(businessId, ...around),
    fetchFormerStays(businessId, ...around),
  ]);
  // ISO days sort as text, so comparing strings is enough. Rows without a day are never shown.
  const isShown = (day: string | null) => !!day && day >= first && day <= last;
  const allJobs = [...ownJobs, ...formerStays];
  const jobs = allJobs.filter(({ scheduled_date }) => isShown(scheduled_date));
  // Former stays add no ids here, so no visits or breaks are read on their account.
  const jobIds = ownJobs.filter(({ scheduled_date }) => isShown(scheduled_date)).map(({ id }) => id);
  const [visits, breaks] = await Promise.all([
    fetchReportVisits(jobIds, businessId),
    withBreaks ? readAcceptedWorkBreaks(jobIds) : [],
  ]);
  // Gets the jobs and entries of the wider span too, with `isShown` to tell which days belong to
  // the report.
  const sections = buildSections(members, allJobs, entries, rangeDays(first, last), today, isShown);
  return withTimesheetReportStats(sections, jobs, visits, businessId, members, breaks);
}

/*
 * Reads what the home screen needs for a day from the backend. `fetchDay` waits for nine reads
 * under one time limit, then sorts the outcome: an authorisation failure becomes the value
 * 'unauthorised', an unreadable team throws, and other query errors stay inside their answers for
 * the caller to handle. `countArchivedDeclined` is a separate read with a shorter limit.
 */
import type { PostgrestSingleResponse } from '@supabase/supabase-js';
import type { BusinessDayRange } from '@/core/businessDay';
import { getClient } from '@/core/backend/state';
import { dataAndCountOf, withTimeout } from '@/core/net';
import { isAuthError } from '@/core/session';
import { loadTeamDirectory } from '@/core/teamDirectory';
import { SHOWN_JOB_WITH_CLIENT } from '@/jobs/job';
import { fetchActiveAuthorities } from '@/invoicing/charging/authorities';
import { homeJobsWindowFilter } from './dayRules';

const READS_MS = 20_000;
const COUNT_MS = 8000;
const NEWEST_QUOTES = 100;
/**
 * The columns of the invoice embedded in each job. `fetchJobs` names the foreign key, which tells
 * PostgREST which link between the two tables to follow.
 */
const INVOICE_SUM = 'status, total_amount, net_amount, fees_passed';

/**
 * Leaves out 'unauthorised', so a caller has to rule that out before it can use the answers.
 */
export type DayAnswers = Exclude<Awaited<ReturnType<typeof fetchDay>>, 'unauthorised'>;

/** Reads all in parallel. Answers may hold an error. Throws only after a time-out, or if the team can't be read. */
export async function fetchDay(businessId: string, day: string, today: BusinessDayRange) {
  // `allSettled` holds back a rejection by the team directory. Otherwise it would reject the whole
  // `Promise.all`, and the check for authorisation errors would never run.
  const [profile, schedules, jobs, authorities, owed, highVolume, [team], balances, quotes] =
    await withTimeout(
      Promise.all([
        getClient().from('profiles').select('*').eq('id', businessId).single(),
        getClient().from('user_schedules').select('day_of_week, max_minutes').eq('user_id', businessId),
        fetchJobs(businessId, day, today),
        fetchActiveAuthorities(businessId),
        fetchOwed(businessId),
        fetchHighVolumeServices(businessId),
        Promise.allSettled([loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: READS_MS })]),
        fetchBalances(businessId),
        fetchQuotes(businessId),
      ]),
      READS_MS,
    );
  // Balances and quotes aren't checked here; their errors stay in the answers.
  if ([profile, schedules, jobs, authorities, owed, highVolume].some(isUnauthorised)) return 'unauthorised';
  if (team.status === 'rejected') {
    if (isAuthError(team.reason)) return 'unauthorised';
    throw team.reason;
  }
  return { profile, schedules, jobs, authorities, owed, highVolume, team: team.value, balances, quotes };
}

/**
 * Supabase queries resolve with an `error` instead of rejecting. The status sits beside that
 * error, so the two are joined for `isAuthError`.
 */
const isUnauthorised = ({ error, status }: PostgrestSingleResponse<unknown>): boolean =>
  !!error && isAuthError({ message: error.message, code: error.code, status });

/**
 * `not is true` also keeps jobs whose `archived` is null, which `neq` would drop, as SQL
 * comparisons with null don't hold. The `or` filter applies on top of the conditions before it.
 */
const fetchJobs = (businessId: string, day: string, { todayDateStr, startUtc, endUtc }: BusinessDayRange) =>
  getClient()
    .from('jobs')
    .select(`${SHOWN_JOB_WITH_CLIENT}, drafted_work, invoice:invoices!jobs_invoice_id_fkey(${INVOICE_SUM})`)
    .eq('user_id', businessId)
    .not('archived', 'is', true)
    .neq('status', 'washed_out')
    .or(homeJobsWindowFilter(day, todayDateStr, startUtc, endUtc))
    .order('sort_order')
    .order('created_at');

const fetchOwed = (businessId: string) => getClient().from('owed').select('amount').eq('user_id', businessId);

const fetchHighVolumeServices = (businessId: string) =>
  getClient()
    .from('user_services')
    .select('service_name, is_high_volume')
    .eq('user_id', businessId)
    .eq('is_high_volume', true);

const fetchBalances = (businessId: string) =>
  getClient()
    .from('prepaid_balances')
    .select('client_id, service_type, price_per_visit_cents')
    .eq('user_id', businessId)
    .eq('status', 'active');

/**
 * Sorted newest first before the limit, so it is the oldest quotes that fall away.
 */
const fetchQuotes = (businessId: string) =>
  getClient()
    .from('invoices')
    .select('id, client_id, accepted_at, status, quote_meta')
    .eq('user_id', businessId)
    .eq('type', 'quote')
    .order('created_at', { ascending: false })
    .limit(NEWEST_QUOTES);

/** Archived jobs whose payment failed: the money is still owed. 0 when they can't be counted. */
export function countArchivedDeclined(businessId: string): Promise<number> {
  // `head` asks for the count without any rows.
  const read = getClient()
    .from('jobs')
    .select('id', { count: 'exact', head: true })
    .eq('user_id', businessId)
    .eq('archived', true)
    .eq('payment_status', 'failed');
  return dataAndCountOf(read, COUNT_MS).then(
    ({ count }) => count,
    () => 0,
  );
}

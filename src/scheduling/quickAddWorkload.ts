import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';
import { SKIPPED_STATUSES } from '@/core/states';
import { positionOf } from '@/jobs/place';
import type { MinutesByWeekday } from './capacity';
import { compareRunOrder } from './runOrder';

const COLUMNS = `id, client_id, scheduled_date, sort_order, created_at, fixed_start_time, duration_minutes, service_type,
  price, status, started_at, completed_at, frequency, assigned_to, helper_id, property_id, lat, lng, location_address,
  payment_status, quote_visit_id, clients(id, name, address_text, lat, lng)`;

/** What is planned on some days, and how long each weekday is worked. */
export interface QuickAddWorkload {
  /** In run order */
  jobsByDate: Record<string, WorkloadJob[]>;
  capacity: MinutesByWeekday;
  /** Weekdays that are not worked, 0 being Sunday */
  inactiveDows: Set<number>;
}

export type WorkloadJob = ReturnType<typeof toWorkloadJob>;

/** From the first to the last day, both included. */
export async function fetchQuickAddWorkload(
  businessId: string,
  fromDate: string,
  toDate: string,
): Promise<QuickAddWorkload> {
  const [jobsByDate, week] = await Promise.all([
    fetchJobsByDate(businessId, fromDate, toDate),
    fetchWorkWeek(businessId),
  ]);
  return { jobsByDate, ...week };
}

export async function fetchJobsByDate(
  ...days: [businessId: string, fromDate: string, toDate: string]
): Promise<QuickAddWorkload['jobsByDate']> {
  const rows = await fetchJobs(...days);
  const jobsByDate: QuickAddWorkload['jobsByDate'] = {};
  for (const job of rows.map(toWorkloadJob).sort(compareRunOrder))
    (jobsByDate[job.scheduled_date!] ??= []).push(job);
  return jobsByDate;
}

export async function fetchWorkWeek(businessId: string): Promise<Omit<QuickAddWorkload, 'jobsByDate'>> {
  const week = await dataOf(
    getClient()
      .from('user_schedules')
      .select('day_of_week, max_minutes, is_active')
      .eq('user_id', businessId),
  );
  return {
    capacity: Object.fromEntries(
      week.filter((day) => day.max_minutes !== null).map((day) => [day.day_of_week, day.max_minutes!]),
    ),
    inactiveDows: new Set(week.filter((day) => day.is_active === false).map((day) => day.day_of_week)),
  };
}

type JobRow = Awaited<ReturnType<typeof fetchJobs>>[number];

const fetchJobs = (businessId: string, fromDate: string, toDate: string) =>
  readAllPages(() =>
    getClient()
      .from('jobs')
      .select(COLUMNS)
      .eq('user_id', businessId)
      .gte('scheduled_date', fromDate)
      .lte('scheduled_date', toDate)
      .not('archived', 'is', true)
      .notIn('status', SKIPPED_STATUSES)
      .order('scheduled_date')
      .order('id'),
  );

function toWorkloadJob(job: JobRow) {
  const { client_id, property_id, location_address, clients: client, ...row } = job;
  return {
    ...row,
    ...positionOf(job),
    clientId: client?.id ?? client_id,
    clientName: client?.name ?? null,
    address: (property_id && location_address) || client?.address_text || null,
    sort_order: row.sort_order ?? 0,
    preferWhatsApp: false,
  };
}

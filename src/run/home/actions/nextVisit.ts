import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/core/businessDay';
import { getCachedBusinessId } from '@/core/identity';
import type { CachedJob } from '@/core/offline/caches';
import { createJobOffline } from '@/core/offline/writers';
import { parseTemplate, resolveTemplateAt } from '@/invoicing/lines/recurringTemplate';
import { getShownCachedJobs, type ShownJob } from '@/jobs/cachedJobs';
import { FREQUENCY_DAYS } from '@/jobs/frequencies';
import { isToDo } from '@/jobs/status';
import { serviceNameKey } from '../../../../supabase/functions/_shared/serviceNameKey';
import type { HomeJob } from '../types';

/** Books the next visit of a repeating job on the phone. Online, the backend does that when a visit is done. */
export async function queueNextVisit(job: HomeJob): Promise<void> {
  const businessId = getCachedBusinessId();
  const visit = businessId && nextVisitToBook(job, businessId);
  if (visit && !hasLaterVisit(job, await getShownCachedJobs())) await createJobOffline(visit);
}

export function nextOfflineRecurrenceDate(day: string, frequency: string): string | null {
  const days = FREQUENCY_DAYS[frequency];
  if (!days || !isIsoDay(day)) return null;
  return Temporal.PlainDate.from(day)
    .add(frequency === 'Monthly' ? { months: 1 } : { days })
    .toString();
}

/** The backend books a series weeks ahead, so mostly the next visit is there already. */
export const hasLaterVisit = (job: ShownJob, known: ShownJob[]): boolean =>
  known.some(
    (other) =>
      isToDo(other) &&
      !other.archived &&
      (other.scheduled_date ?? '') > (job.scheduled_date ?? '') &&
      other.clientId === job.clientId &&
      other.property_id === job.property_id &&
      serviceNameKey(other.service_type) === serviceNameKey(job.service_type) &&
      other.frequency === job.frequency,
  );

/** Null for a job that doesn't repeat, and for the last of its series. */
export function nextVisitToBook(job: HomeJob, businessId: string): Partial<CachedJob> | null {
  const { clientId, frequency, scheduled_date, end_after_visits, end_on_date, visit_number } = job;
  if (!clientId || !frequency || !scheduled_date) return null;
  if (end_after_visits && visit_number && visit_number >= end_after_visits) return null;
  const day = nextOfflineRecurrenceDate(scheduled_date, frequency);
  if (!day) throw new Error('Invalid recurring job date');
  if (end_on_date && day > end_on_date) return null;

  const number = (visit_number ?? 1) + 1;
  const template = parseTemplate(job.recurring_items);
  const work = template ? resolveTemplateAt(template, number, job.service_type) : job;
  return {
    user_id: businessId,
    client_id: clientId,
    scheduled_date: day,
    status: 'pending',
    service_type: job.service_type,
    price: work.price,
    duration_minutes: work.duration_minutes,
    frequency,
    recurrence_source_id: job.id,
    sort_order: job.sort_order || 1,
    end_after_visits,
    end_on_date,
    visit_number: number,
    lat: job.lat,
    lng: job.lng,
    location_address: job.address,
    ...thoseSet({
      seasonal_plan_id: job.seasonal_plan_id,
      unit_line_items: work.unit_line_items,
      extra_items: work.extra_items,
      recurring_items: template && job.recurring_items,
      property_id: job.property_id,
      pass_fees_to_client: job.pass_fees_to_client,
      assigned_to: job.assigned_to,
      fixed_start_time: job.fixed_start_time,
    }),
  };
}

const thoseSet = (columns: Record<string, unknown>): Partial<CachedJob> =>
  Object.fromEntries(Object.entries(columns).filter(([, value]) => value !== null && value !== undefined));

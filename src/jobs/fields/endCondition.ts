import type { Job } from '../job';

/** When a series stops by itself. */
export type EndCondition =
  | { type: 'after_visits'; value: number | string }
  | { type: 'until_date'; value: string };

export type EndFields = Pick<Job, 'end_after_visits' | 'end_on_date' | 'visit_number'>;

type Ending = Partial<EndFields>;

export function endConditionFromJob({ end_after_visits, end_on_date }: Ending): EndCondition | null {
  if (end_after_visits && end_after_visits >= 1) return { type: 'after_visits', value: end_after_visits };
  return end_on_date ? { type: 'until_date', value: end_on_date } : null;
}

export function endConditionToFields(end: EndCondition | null): EndFields {
  const visits = end?.type === 'after_visits' ? Math.trunc(Number(end.value)) || null : null;
  return {
    end_after_visits: visits,
    end_on_date: end?.type === 'until_date' ? end.value : null,
    visit_number: end?.type === 'after_visits' ? 1 : null,
  };
}

/** The visit's number in its series. It begins again at 1 if a changed limit is already reached. */
function visitNumberForUpdate(
  job: Ending,
  { end_after_visits: limit, visit_number }: EndFields,
): number | null {
  const current = job.visit_number;
  if (!current) return visit_number;
  return !limit || current < limit || limit === job.end_after_visits ? current : 1;
}

/** The columns to write for a changed frequency or end. A season keeps its end while its frequency stays. */
export function cadenceFieldsForVisitUpdate(
  job: Ending & Partial<Pick<Job, 'frequency' | 'seasonal_plan_id'>>,
  frequency: string | null,
  end: EndCondition | null,
): Partial<EndFields> & { frequency?: string | null } {
  if (job.seasonal_plan_id && (job.frequency || null) === frequency) return {};
  const fields = endConditionToFields(end);
  return { frequency, ...fields, visit_number: visitNumberForUpdate(job, fields) };
}

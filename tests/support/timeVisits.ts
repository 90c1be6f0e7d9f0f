import type { JobTimeVisit } from '@/jobs/times/recordedVisits';

/** Sam's stay at a job, as it was recorded. */
export function aVisit(fields: Partial<JobTimeVisit> = {}): JobTimeVisit {
  const { arrived_at = '2025-01-06T09:00:00Z', departed_at = null } = fields;
  return {
    id: 'visit',
    user_id: 'sam',
    job_id: 'job',
    worker_id: 'sam',
    worker_name: 'Sam',
    arrived_at,
    departed_at,
    raw_arrived_at: arrived_at,
    raw_departed_at: departed_at,
    inferred_exit: false,
    correction_revision: 0,
    corrected_by: null,
    corrected_by_name: null,
    corrected_at: null,
    owner_adjusted: false,
    ignored: false,
    can_edit: true,
    ...fields,
  };
}

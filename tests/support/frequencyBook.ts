import type { FrequencyChangeBook, FrequencyChangeCandidate } from '../../src/bulk/frequency/types.ts';

export function aCandidate(fields: Partial<FrequencyChangeCandidate> = {}): FrequencyChangeCandidate {
  const id = fields.head_job_id ?? 'ada';
  return {
    head_job_id: id,
    root_job_id: `root of ${id}`,
    fingerprint: `state of ${id}`,
    client_name: id,
    frequency: 'Weekly',
    next_date: '2026-03-04',
    duration_minutes: 60,
    last_done_date: null,
    last_off_date: null,
    anchor_date: null,
    end_on_date: null,
    end_after_visits: null,
    visit_number: null,
    assigned_to: null,
    helper_id: null,
    grown_assigned_to: null,
    grown_helper_id: null,
    recurring_items: null,
    fixed_start_time: null,
    address: null,
    service_type: null,
    blocked: null,
    nth_items: false,
    nth_labels: [],
    in_last_change: false,
    last_change_old_frequency: null,
    ...fields,
  };
}

/** Today is a Sunday. */
export const aBook = (fields: Partial<FrequencyChangeBook> = {}): FrequencyChangeBook => ({
  business_id: 'owner',
  today: '2026-03-01',
  candidates: [],
  visits: [],
  schedules: [],
  members: [],
  open_change_id: null,
  review_change_id: null,
  last_change: null,
  ...fields,
});

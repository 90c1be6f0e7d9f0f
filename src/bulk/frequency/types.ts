/**
 * "fit" counts new dates from the last visit of each series, and evens out the days' work. "keep" starts from the next
 * booking.
 */
export type DateRule = 'fit' | 'keep';

export type DateBasis = 'kept' | 'last_done' | 'next_booking' | 'overdue' | 'evened' | 'chosen';

export type BlockCode =
  | 'season_plan'
  | 'unknown_frequency'
  | 'has_work'
  | 'future_work'
  | 'later_done'
  | 'out_of_order'
  | 'future_differs'
  | 'series_ends'
  | 'in_change';

/** A repeating series with a coming visit, its "head". The head's id stands for the series. */
export interface FrequencyChangeCandidate {
  head_job_id: string;
  root_job_id: string;
  /** The server refuses to change the series if this no longer matches. */
  fingerprint: string;
  frequency: string;
  next_date: string;
  last_done_date: string | null;
  /** The latest date of a skipped or deleted visit that comes before the head. Null if that date is past. */
  last_off_date: string | null;
  anchor_date: string | null;
  end_on_date: string | null;
  end_after_visits: number | null;
  visit_number: number | null;
  assigned_to: string | null;
  helper_id: string | null;
  /** The crew of the visits after the head. */
  grown_assigned_to: string | null;
  grown_helper_id: string | null;
  duration_minutes: number | null;
  recurring_items: unknown;
  fixed_start_time: string | null;
  client_name: string | null;
  address: string | null;
  service_type: string | null;
  blocked: BlockCode | null;
  /** Some of its items come only on every n-th visit. */
  nth_items: boolean;
  nth_labels: string[];
  in_last_change: boolean;
  last_change_old_frequency: string | null;
}

export interface FrequencyChangeVisit {
  date: string;
  /** Null for a visit outside any series. */
  head_job_id: string | null;
  assigned_to: string | null;
  helper_id: string | null;
  minutes: number;
  fixed_start_time: string | null;
}

export interface FrequencyChangeBook {
  /** Also the owner's user id. Work that is assigned to nobody is the owner's. */
  business_id: string;
  today: string;
  candidates: FrequencyChangeCandidate[];
  visits: FrequencyChangeVisit[];
  schedules: { dow: number; active: boolean; max_minutes: number }[];
  members: { user_id: string; name: string | null }[];
  /** A change that is running or paused. */
  open_change_id: string | null;
  /** A finished change that nobody has acknowledged. */
  review_change_id: string | null;
  last_change: { id: string; changed: number; target_frequency: string; created_at: string } | null;
}

export interface FrequencyChangePlanItem {
  candidate: FrequencyChangeCandidate;
  plannedDate: string;
  /** The dates that its next visit may take. */
  options: string[];
  people: string[];
  basis: DateBasis;
  /** The days of its planned visits in the next 8 weeks. */
  dates: string[];
}

/** One person's work minutes on one day. */
export interface FrequencyChangeDayLoad {
  date: string;
  person: string;
  before: number;
  after: number;
  max: number;
}

export interface FrequencyChangePlan {
  items: FrequencyChangePlanItem[];
  earlier: number;
  same: number;
  later: number;
  days: FrequencyChangeDayLoad[];
  /** The days that the plan fills beyond their limit. */
  overDays: FrequencyChangeDayLoad[];
  /** Left as booked: their locked time would clash. */
  clashes: { candidate: FrequencyChangeCandidate; date: string }[];
  /** Left as booked: they end before their new date. */
  ends: FrequencyChangeCandidate[];
}

export type FrequencyChangeSubmitItem = {
  root_job_id: string;
  head_job_id: string;
  planned_date: string;
  fingerprint: string;
};

export interface FrequencyChangeItem {
  id: string;
  root_job_id: string;
  head_job_id: string;
  status: 'waiting' | 'changed' | 'not_changed' | 'put_back';
  reason: string | null;
  put_back_refused: string | null;
  old_frequency: string | null;
  client_name: string | null;
  service_type: string | null;
}

export interface FrequencyChangeStart {
  /** Null if the request was invalid. */
  change_id: string | null;
  /** Nothing was started: `change_id` is an earlier change. */
  refused?: boolean;
}

export interface FrequencyChange {
  change_id: string;
  status: 'running' | 'paused' | 'finished';
  /** The sum of the four counts below. */
  total: number;
  changed: number;
  not_changed: number;
  put_back: number;
  waiting: number;
  /** Set by `processChange` if another call is working on the change. */
  busy: boolean;
  pausing: boolean;
  paused_reason: string | null;
  /** How many changed series `putBack` hasn't tried yet. */
  left_to_try: number;
  /** By user id: "waiting", "sent" once the member was notified, or "not_sent". */
  crew_notice: Record<string, string>;
  target_frequency: string;
  date_rule: DateRule;
  /** Only in the answer of `getChange`. */
  items?: FrequencyChangeItem[];
}

export interface TimesheetMember {
  user_id: string;
  display_name: string | null;
  role: 'admin' | 'office' | 'operator';
  is_active: boolean;
  hourly_rate: number | null;
  /** `[{ until, rate }]`: each rate held before the day `until`. */
  past_rates: unknown;
}

export interface TimesheetJob {
  id: string;
  assigned_to: string | null;
  helper_id: string | null;
  status: 'pending' | 'completed' | 'skipped' | 'washed_out';
  scheduled_date: string | null;
  started_at: string | null;
  completed_at: string | null;
  duration_minutes: number | null;
}

export interface ClockEntry {
  id: string;
  user_id: string;
  scheduled_date: string;
  clock_in: string | null;
  clock_out: string | null;
  source: 'auto' | 'crew' | 'manual' | null;
  auto_clock_out: boolean;
}

/** Whether the paid hours of a day come from the clock, from when jobs began and ended, or from the time on jobs. */
export type PaySource = 'shift' | 'job_times' | 'on_site';

export interface TimesheetDay {
  date: string;
  /** Null when nobody clocked on. */
  entryId: string | null;
  /** The job timer clocked the member on. */
  entryAuto: boolean;
  entryAutoOut: boolean;
  shiftStart: string | null;
  shiftEnd: string | null;
  /** The end, or the whole shift, was taken from job times. */
  shiftDerived: boolean;
  shiftMinutes: number | null;
  /** On the member's own jobs. */
  onSiteMinutes: number;
  helperMinutes: number;
  helpedJobs: number;
  /** Planned for the member's completed jobs. */
  bookedMinutes: number;
  jobsCompleted: number;
  /** The rate on that day. Null when it isn't set, or the viewer may not see pay. */
  hourlyRate: number | null;
  payHours: number | null;
  paySource: PaySource | null;
  /** Null without paid hours or a rate. */
  pay: number | null;
}

/** One member's days, the earliest first. */
export interface TimesheetSection {
  userId: string;
  displayName: string;
  role: TimesheetMember['role'];
  /** The rate on the last day. */
  hourlyRate: number | null;
  days: TimesheetDay[];
  totalPayHours: number;
  /** Null if a rate is missing. */
  totalPay: number | null;
  /** Minutes, as are the next two. */
  totalOnSiteOwn: number;
  /** With the time on jobs that the member helped on. */
  totalOnSiteAll: number;
  totalBooked: number;
  /** Days up to today without a shift or a job. */
  missingDates: string[];
}

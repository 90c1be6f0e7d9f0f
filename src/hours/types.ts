import type { Row } from '@/core/database';
import type { MemberWithRate } from '@/crew/teamDirectory';

/** What a time sheet reads of a member, a job and a clock entry. */
export type TimesheetMember = Pick<
  MemberWithRate,
  'user_id' | 'display_name' | 'role' | 'is_active' | 'hourly_rate' | 'past_rates'
>;
export type TimesheetJob = Pick<
  Row<'jobs'>,
  | 'id'
  | 'assigned_to'
  | 'helper_id'
  | 'status'
  | 'scheduled_date'
  | 'started_at'
  | 'completed_at'
  | 'duration_minutes'
>;
export type ClockEntry = Pick<
  Row<'time_entries'>,
  'id' | 'user_id' | 'scheduled_date' | 'clock_in' | 'clock_out' | 'source' | 'auto_clock_out'
>;

/** Where the paid hours of a day come from: the clock, the first and last job times, or the sum of the jobs' times. */
export type PaySource = 'shift' | 'job_times' | 'on_site';

/** One member's day. */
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
  /** On jobs that the member helped on. */
  helperMinutes: number;
  helpedJobs: number;
  /** Planned for the member's completed jobs. */
  bookedMinutes: number;
  jobsCompleted: number;
  /** On that day. Null when it isn't set, or the viewer may not see pay. */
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
  role: MemberWithRate['role'];
  /** That of the last day. */
  hourlyRate: number | null;
  days: TimesheetDay[];
  totalPayHours: number;
  /** Null without a rate. */
  totalPay: number | null;
  /** Minutes, as are the next two. */
  totalOnSiteOwn: number;
  /** With the time on jobs that the member helped on. */
  totalOnSiteAll: number;
  totalBooked: number;
  /** Days on which something was expected, but nothing is recorded. */
  missingDates: string[];
}

/** A day of the time sheets screen, whose times come from recorded visits too. */
export interface ReportDay extends TimesheetDay {
  /** On site, less the breaks. */
  workingMinutes: number;
  workingHelperMinutes: number;
  /** There was work, but no paid hours. */
  reportNeedsPayReview: boolean;
}

export interface ReportSection extends TimesheetSection {
  days: ReportDay[];
  totalWorkingMinutes: number;
  totalWorkingHelperMinutes: number;
  reportNeedsPayReview: boolean;
}

/** Who looks at a time sheet, which decides what it shows. */
export interface Viewer {
  isOwner: boolean;
  seesPay: boolean;
  /** Whose clocks tell the times. */
  zone: string;
}

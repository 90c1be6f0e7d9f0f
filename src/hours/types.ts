import type { TimesheetDay, TimesheetSection } from '../../supabase/functions/_shared/hours/types';

/** A day on the time sheets screen, with the times of recorded visits. */
export interface ReportDay extends TimesheetDay {
  /** The shift starts with an arrival that the member's phone reported late. */
  mayBeginEarlier: boolean;
  /** The part of `bookedMinutes` for timed jobs. Compare only this part with the time on site. */
  bookedTimedMinutes: number;
  /** On site, less the breaks. */
  workingMinutes: number;
  workingHelperMinutes: number;
  /** There was work, but no paid hours, or only a guess when they ended. */
  reportNeedsPayReview: boolean;
}

export interface ReportSection extends TimesheetSection {
  days: ReportDay[];
  totalBookedTimed: number;
  totalWorkingMinutes: number;
  totalWorkingHelperMinutes: number;
  reportNeedsPayReview: boolean;
}

/** Who looks at a time sheet, which decides what it shows. */
export interface Viewer {
  isOwner: boolean;
  seesPay: boolean;
  /** The time zone in which the times are shown. */
  zone: string;
}

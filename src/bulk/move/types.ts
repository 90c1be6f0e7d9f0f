import type { Row } from '@/core/database';
import type { Job } from '@/jobs/job';
import type { RecurringDateScope } from '@/jobs/types';
import type { MapPoint } from '@/scheduling/mapPoint';

/** How the flow was opened: by the rainy-day action, for the whole day, or for its route stops. */
export type MoveEntry = 'rain' | 'moveDay' | 'selection';
export type MoveChoice = 'pickDay' | 'swap' | 'pushAlong' | 'bestSpots';
export type MoveScope = Exclude<RecurringDateScope, 'cancel'>;

export type JobWithDayTold = Job & Pick<Row<'jobs'>, 'day_told_at'>;

export interface PlannedMove {
  /** As it was loaded. The move is refused if it has changed since. */
  job: Job;
  toDate: string;
  sortOrder: number;
  scope: MoveScope;
}

/** A job that stays where it is, as far as we know. */
export interface LeftJob {
  id: string;
  /** The client's name. */
  name: string;
  /** A text for the user. */
  reason: string;
}

export interface MovePlan {
  moves: PlannedMove[];
  left: LeftJob[];
}

export interface MovedVisit {
  id: string;
  name: string;
  clientId: string | null;
  fromDate: string;
  fromSort: number;
  /** The notice that told the client of `fromDate`. */
  told: Pick<Row<'jobs'>, 'confirmation_sent_at' | 'email_status'>;
  toDate: string;
  toSort: number;
  /** The members to tell. */
  crew: string[];
  canTellClient: boolean;
  /** The following visits were probably rebuilt, or will be. */
  seriesChanged: boolean;
}

export interface MoveOutcome {
  moved: MovedVisit[];
  left: LeftJob[];
  seriesDone: number;
  seriesQueued: number;
  seriesRefused: number;
  /** Not rebuilt, or only in part. */
  seriesSkipped: number;
  /** Jobs whose day could not be confirmed after a failure. */
  unknown: number;
}

/** A visit whose client may be told of its new day. */
export interface MovedVisitNotice {
  id: string;
  previousDate: string;
}

export interface MoveRunOptions {
  businessId: string;
  /** The owner gets no crew notice. */
  ownerId: string;
  /** Called with how many of the repeating series have followed their moved visits. */
  onProgress?: (done: number, total: number) => void;
}

export interface MoveUndoResult {
  restored: MovedVisit[];
  left: LeftJob[];
}

export type WorkdaySchedule = Pick<Row<'user_schedules'>, 'day_of_week' | 'max_minutes' | 'is_active'>;

export interface WorkdayCapacity {
  /** The business's time zone, else the phone's. */
  zone: string;
  schedules: WorkdaySchedule[];
  /** As the profile stores it. */
  tzid: string | null;
  homePos?: MapPoint;
  /** In minutes. */
  getCapacity: (day: string) => number;
  isDayInactive: (day: string) => boolean;
}

export interface PushAlongPlan extends MovePlan {
  /** The day that the ticked jobs go to. */
  firstDate: string;
  /** How many of `moves` are ticked jobs. They come first. */
  tickedCount: number;
  /** The rest of `moves`: other jobs that make room. */
  pushed: PlannedMove[];
  /** Appointments that would be pushed if their time weren't fixed. */
  fixedStay: Job[];
  /** Days that remain over their capacity. */
  overfull: string[];
}

interface BestSpotsDay {
  date: string;
  dayName: string;
  jobs: Job[];
}

export interface BestSpotsPlan {
  days: BestSpotsDay[];
  noRoom: Job[];
}

/** One row for `bulk_move_jobs`. */
export type BulkMove = {
  id: string;
  scheduled_date: string;
  sort_order: number;
  /** The job moves only while it is still on this day. */
  source_date?: string;
  day_off_move?: true;
};

export interface BulkMoveSet {
  moves: BulkMove[];
  /** Where the same jobs are now, in the same order. */
  undo: BulkMove[];
}

export interface BulkMoveResult {
  requested: number;
  moved: number;
}

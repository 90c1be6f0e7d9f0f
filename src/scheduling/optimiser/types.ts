import type { ShownStatus } from '@/core/states';
import type { RouteDirection } from '../route';

/** What planning a day's order needs to know of a job. */
export interface PlanRow {
  id: string;
  lat: number | null;
  lng: number | null;
  /** Locks the job to that time. */
  fixed_start_time: string | null;
  status: ShownStatus | null;
  scheduled_date: string | null;
  started_at: string | null;
  completed_at: string | null;
  duration_minutes: number | null;
  /** Always 0: only the job's place in the list counts. */
  sort_order: number;
  created_at: string | null;
}

export type LockPlan =
  | {
      ok: true;
      /** All jobs in their new order */
      ids: string[];
      /** `count` jobs were before this locked job and now come after it. No other locked job has a higher `count`. */
      spill: { lockId: string; count: number } | null;
      /** Locks whose time had passed: they come next. */
      overdue: string[];
    }
  | { ok: false; reason: 'lock_too_tight'; lockId: string };

/** A job that may lie on two people's routes. */
export interface SharedRouteRow extends PlanRow {
  assigned_to: string | null;
  helper_id: string | null;
}

export interface SharedRouteResult {
  ids: string[];
  /** How many orders were tried */
  evaluations: number;
  /** The search ended before it had tried everything. */
  exhausted: boolean;
  /** The cost of each person's round trip, at first and now */
  before: number[];
  after: number[];
}

/** A lock to tell the user of. */
export interface LockNote {
  lockId: string;
  /** As stored */
  lockTime: string | null;
}

export interface LockSpill extends LockNote {
  /** How many jobs no longer fit before the locked job */
  count: number;
}

export type OptimizeFailure =
  | 'no_user'
  | 'no_home'
  | 'fetch_error'
  | 'no_jobs'
  | 'road_times_capped'
  | 'road_times_unavailable'
  | 'lock_too_tight'
  | 'helper_lock'
  | 'shared_lock'
  | 'locks_changed'
  | 'rpc_error';

export interface OptimizeRouteResult {
  ok: boolean;
  /** A new order was saved. */
  changed: boolean;
  reason?: OptimizeFailure;
  /** The lock that is the reason */
  lockId?: string;
  lockTime?: string | null;
  /** The order follows the times of real roads. */
  roadTimes?: true;
  spill?: LockSpill;
  /** A lock whose time has passed: its job comes next. */
  overdue?: LockNote;
  /** A locked job whose helper would be late, so the helper's run stays as it was. */
  helperBlocked?: LockNote;
  /** The run with this lock can't be planned. */
  tooTight?: LockNote;
}

export interface OptimizeOptions {
  direction?: RouteDirection;
  /** Orders only this member's run; null orders only the unassigned jobs. */
  operatorFilter?: string | null;
  /** When the day begins, "07:30" */
  startTime?: string | null;
  /** The business's zone */
  tzid?: string | null;
}

import type { Job } from '@/jobs/job';

/** A job's main worker and helper, by user id. */
export interface JobCrew {
  assigned_to: string | null;
  helper_id: string | null;
}

export interface CrewChange {
  from: JobCrew;
  to: JobCrew;
}

export type AssignAction = 'give' | 'addHelper' | 'removeHelper' | 'takeOff';

/** A member, or "Unassigned" if `id` is null. */
export interface Worker {
  id: string | null;
  name: string;
}

export interface AssignPerson extends Worker {
  color: string | null;
  /** True for the owner, if the owner is signed in. */
  me: boolean;
}

/** A job with the times that it has in the day's run. */
export type ListedJob = Job & { calculated_window?: string | null };

/** A job that wasn't changed, as far as we know. `name` is its client's. */
interface AssignSkip {
  id: string;
  name: string;
  reason: string;
}

export interface AssignChange extends CrewChange {
  job: Job;
}

export interface AssignPlan {
  changes: AssignChange[];
  skipped: AssignSkip[];
  /** Jobs that need no change. */
  already: number;
  helperDropped: number;
  helperPromoted: number;
  helperKept: number;
  /** Changed visits that repeat. Their later visits keep their crew. */
  repeatKeep: number;
}

export type CrewWriteResult = { ok: true } | { ok: false; reason: string };

export interface AssignRecord extends CrewChange {
  id: string;
  name: string;
  date: string | null;
}

export interface AssignOutcome {
  changed: AssignRecord[];
  left: AssignSkip[];
  stopped: boolean;
  /** Jobs of which we can't tell whether they changed. */
  unknown: number;
}

export interface AssignUndoResult {
  restored: AssignRecord[];
  left: AssignSkip[];
}

export interface AssignPush {
  personId: string;
  titleKey: 'admin.jobsAssignedToYouTitle' | 'admin.jobsReassignedTitle' | 'push.jobRemovedTitle';
  bodyKey: 'admin.jobsForDate' | 'admin.jobsMovedTo';
  params: Record<string, string | number>;
}

export interface AssignPushContext {
  ownerId: string | null;
  actorId: string | null;
  date: string;
  /** The new main worker. */
  movedToName: string | null;
  inactiveIds: readonly string[];
}

import type { Json, Row } from '@/core/database';

type RequestRow = Row<'hours_requests'>;

/** A member's clock-on span of a day, the timer of a job, or a single stay at a job. */
export type HoursTargetKind = RequestRow['target_kind'];
export type HoursRequestStatus = RequestRow['status'];

export interface HoursValues {
  /** Both times are instants; null if they aren't recorded. */
  start: string | null;
  /** If only this is null, the work still runs, or nobody ended it. */
  end: string | null;
  breakMinutes: number;
}

export interface HoursLine {
  /** The kind and the record's id or, without a record, the kind and the day. */
  key: string;
  targetKind: HoursTargetKind;
  /** Null for a line without a record, such as a day with work but no clock entry. */
  targetId: string | null;
  jobId: string | null;
  workerId: string;
  /** The day in the business's time zone. */
  day: string;
  title: string;
  address: string | null;
  /** "auto", "manual", "crew", "missing" or "recorded" */
  source: string;
  recorded: HoursValues;
  /** The backend's snapshot of the record. A correction sends it back, which shows whether the record has changed. */
  baselineToken: Json;
  /** The work may still go on. */
  running: boolean;
  /** The automatic clock-out has ended today's shift, and may still move the end. */
  provisional: boolean;
}

/** What a member asks the owner to correct. */
export interface HoursRequest {
  id: string;
  businessId: string;
  workerId: string;
  workerName: string;
  /** The line as it was when the member asked. */
  line: HoursLine;
  proposed: HoursValues;
  reason: string;
  status: HoursRequestStatus;
  createdAt: string;
  reviewedAt: string | null;
  reviewerName: string | null;
  reviewReason: string | null;
  /** The record has changed since, so the request no longer fits it. */
  conflict: boolean;
  /** The record as it is now; null if the backend didn't send it. */
  latest: HoursValues | null;
}

/** The member for whom requests are read. For the owner, both ids are the same. */
export interface HoursMember {
  userId: string;
  businessId: string;
}

import type { Json, Row } from '@/core/database';

type RequestRow = Row<'hours_requests'>;

/** A member's clock-on span of a day, the timer of a job, or a visit that the job timer found. */
export type HoursTargetKind = RequestRow['target_kind'];
export type HoursRequestStatus = RequestRow['status'];

export interface HoursValues {
  /** Both times are instants; null if they aren't recorded. */
  start: string | null;
  /** Null with a start: still running, or forgotten. */
  end: string | null;
  breakMinutes: number;
}

/** One recorded line of a member's hours. */
export interface HoursLine {
  /** The kind with the record's id or, without a record, with the day. */
  key: string;
  targetKind: HoursTargetKind;
  /** Null for a line without a record, such as a day with work but no clock entry. */
  targetId: string | null;
  jobId: string | null;
  workerId: string;
  /** The business's day. */
  day: string;
  title: string;
  address: string | null;
  /** "auto", "manual", "crew", "missing" or "recorded" */
  source: string;
  recorded: HoursValues;
  /** The backend's snapshot of the record. A correction sends it back, which shows whether the record has changed. */
  baselineToken: Json;
  /** The member can still end it themselves. */
  running: boolean;
  /** The automatic clock-out may still move the end. */
  provisional: boolean;
}

/** What a member asks the owner to correct. */
export interface HoursRequest {
  id: string;
  businessId: string;
  workerId: string;
  workerName: string;
  /** As it was when they asked. */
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
  /** The record as it is now, if the backend told. */
  latest: HoursValues | null;
}

/** The member who reads the answers. The owner's user id is the business's id. */
export interface HoursReader {
  userId: string;
  businessId: string;
}

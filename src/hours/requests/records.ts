import { Temporal } from 'temporal-polyfill';
import { z } from 'zod';
import { compareTexts } from '@/core/compareTexts';
import type { Json } from '@/core/database';
import { fieldsOf, isRecord } from '@/core/json';
import { acceptedWorkingMinutes } from '@/timer/breaks';
import { AUTOTIMER_RULES, CLOCK_LEAD_MS, MINUTE_MS } from '@/jobs/times/timerRules';
import { resolveShiftInstant } from './shiftTime';
import type { HoursLine, HoursMember, HoursRequest, HoursTargetKind, HoursValues } from './types';

const LONGEST_SHIFT_MS = 24 * 60 * MINUTE_MS;
/** The backend refuses a longer reason, of a member or of the owner. */
export const LONGEST_REASON = 1000;

const TargetKind = z.enum(['shift', 'job_timer', 'visit']);
const Status = z.enum(['pending', 'approved', 'rejected', 'withdrawn', 'conflict']);
const Stamp = z.string().nullable();
export const Values = z.object({ start: Stamp, end: Stamp, breakMinutes: z.int() });
const Line = z.object({
  key: z.string(),
  targetKind: TargetKind,
  targetId: z.guid().nullable(),
  workerId: z.string(),
  day: z.string(),
  recorded: Values,
});
const Request = z.object({
  id: z.guid(),
  businessId: z.guid(),
  workerId: z.guid(),
  line: z.custom<HoursLine>((value) => isLine(value)),
  proposed: Values,
  reason: z.string(),
  status: Status,
  createdAt: z.string(),
});

/** Whether a value is a line. Tests only its main fields. */
export const isLine = (value: unknown): value is HoursLine =>
  Line.safeParse(value).success && isRecord(value) && 'baselineToken' in value;

export const isRequest = (value: unknown): value is HoursRequest => Request.safeParse(value).success;

/** A request in the backend's answer. Fields that aren't named here may be missing. */
const RequestRow = z.looseObject({
  id: z.guid(),
  business_id: z.string(),
  worker_id: z.guid(),
  target_kind: TargetKind,
  target_id: z.guid().nullable(),
  scheduled_date: z.string(),
  base: z.custom<Record<string, unknown>>(isRecord),
  start_at: z.string(),
  end_at: z.string(),
  break_minutes: z.int(),
  reason: z.string(),
  status: Status,
  submitted_at: z.string(),
});

const refuse = (): never => {
  throw new Error('hours_response_invalid');
};

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);
const minutesOf = (value: unknown): number => (Number.isFinite(value) ? Number(value) : 0);

/** A plain copy of a JSON value, with null for undefined. Throws for a function. */
export function json(value: unknown): Json {
  if (value === null || value === undefined) return null;
  if (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean') return value;
  if (Array.isArray(value)) return value.map(json);
  if (!isRecord(value)) return refuse();
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, json(each)]));
}

const inOrder = (_name: string, value: unknown): unknown =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => compareTexts(a, b))) : value;

/** A text to compare snapshots of a record. The job's name and address are left out, as they may change meanwhile. */
function canonical(snapshot: Json): string {
  if (!isRecord(snapshot)) return JSON.stringify(snapshot, inOrder);
  const { label: _label, address: _address, ...state } = snapshot;
  return JSON.stringify(state, inOrder);
}

/** Whether a request no longer fits its record. `present` is the record's snapshot of now, if it is known. */
export function isInConflict(status: HoursRequest['status'], base: Json, present: Json | undefined): boolean {
  if (status !== 'pending') return status === 'conflict';
  return isRecord(present) && canonical(present) !== canonical(base);
}

/** Drafts and requests belong to the line with the same key. */
export const hoursLineKey = (kind: HoursTargetKind, targetId: string | null, day: string): string =>
  `${kind}:${targetId ?? day}`;

/** The times and the break of a line, a request or a newer snapshot. */
export const hoursValuesOf = (row: {
  start_at?: unknown;
  end_at?: unknown;
  break_minutes?: unknown;
}): HoursValues => ({
  start: textOrNull(row.start_at),
  end: textOrNull(row.end_at),
  breakMinutes: minutesOf(row.break_minutes),
});

/** Also reads times that are named like the columns of their table, such as `clock_in`. */
const snapshotValues = (base: Record<string, unknown>): HoursValues =>
  hoursValuesOf({
    start_at: base.start_at ?? base.clock_in ?? base.started_at ?? base.arrived_at,
    end_at: base.end_at ?? base.clock_out ?? base.completed_at ?? base.departed_at,
    break_minutes: base.break_minutes,
  });

/** Reads a request from the backend's answer. Throws if the reader may not see it. */
export function parseRequest(answer: unknown, { userId, businessId }: HoursMember): HoursRequest {
  const row = RequestRow.safeParse(answer).data ?? refuse();
  if (row.business_id !== businessId || ![businessId, row.worker_id].includes(userId)) refuse();

  const base = json(row.base);
  const latest = isRecord(row.latest_base) ? json(row.latest_base) : undefined;
  return {
    id: row.id,
    businessId,
    workerId: row.worker_id,
    workerName: textOrNull(row.worker_name) ?? '',
    line: {
      key: hoursLineKey(row.target_kind, row.target_id, row.scheduled_date),
      targetKind: row.target_kind,
      targetId: row.target_id,
      jobId: textOrNull(row.job_id),
      workerId: row.worker_id,
      day: row.scheduled_date,
      title: textOrNull(row.label ?? row.base.label) ?? '',
      address: textOrNull(row.address ?? row.base.address),
      source: textOrNull(row.base.source) ?? 'recorded',
      recorded: snapshotValues(row.base),
      baselineToken: base,
      running: false,
      provisional: false,
    },
    proposed: hoursValuesOf(row),
    reason: row.reason,
    status: row.status,
    createdAt: row.submitted_at,
    reviewedAt: textOrNull(row.decided_at),
    reviewerName: textOrNull(row.decided_by_name),
    reviewReason: textOrNull(row.decision_reason),
    conflict: isInConflict(row.status, base, latest),
    latest: latest === undefined ? null : hoursValuesOf(fieldsOf(latest)),
  };
}

/** NaN unless the stamp says which zone it is in. */
function zonedInstantOf(stamp: string | null): number {
  if (!stamp || !/(?:Z|[+-]\d{2}:\d{2})$/i.test(stamp)) return NaN;
  try {
    return Temporal.Instant.from(stamp).epochMilliseconds;
  } catch {
    return NaN;
  }
}

/** Whether the values may be proposed for a line of this kind. The backend tests the same. */
export function validateHoursValues(
  kind: HoursTargetKind,
  { start, end, breakMinutes }: HoursValues,
): boolean {
  const endsAt = zonedInstantOf(end);
  const length = endsAt - zonedInstantOf(start);
  const longest = kind === 'shift' ? LONGEST_SHIFT_MS : AUTOTIMER_RULES.maxRealVisitMs;
  const longestBreak = kind === 'shift' ? 0 : length / MINUTE_MS;
  return (
    length > 0 &&
    length <= longest &&
    Number.isInteger(breakMinutes) &&
    breakMinutes >= 0 &&
    breakMinutes <= longestBreak &&
    endsAt <= Date.now() + CLOCK_LEAD_MS
  );
}

export const hoursWorkingMinutes = ({ start, end, breakMinutes }: HoursValues): number | null =>
  acceptedWorkingMinutes(start, end, breakMinutes);

/** Turns typed times of day into values. Returns null if these can't be proposed. */
export function resolveHoursValues(
  day: string,
  start: string,
  end: string,
  endsNextDay: boolean,
  breakMinutes: number,
  kind: HoursTargetKind,
  zone: string,
): HoursValues | null {
  const startsAt = resolveShiftInstant(day, start, zone);
  const endsAt = resolveShiftInstant(day, end, zone, endsNextDay ? 1 : 0);
  if (!startsAt.ok || !endsAt.ok) return null;
  const values = { start: startsAt.iso, end: endsAt.iso, breakMinutes };
  return validateHoursValues(kind, values) ? values : null;
}

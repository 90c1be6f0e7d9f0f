import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { fieldsOf } from '@/core/json';
import { dataOf } from '@/core/net';
import { HORIZON_DAYS } from '@/core/offline/sendNewJob';
import { withAuthRetry } from '@/core/session';
import type { ReanchorIntent } from '../types';

/** The time limit for a request, including a refresh of the session if one is needed first. */
export const REQUEST_MS = 20_000;

/** The server didn't change the later visits, as this one is done, skipped or deleted. */
export class SweepRefusedError extends Error {
  override name = 'SweepRefusedError';
  readonly reason: string | null;

  constructor(reason: string | null) {
    super('The recurrence sweep was refused because the source visit is no longer active.');
    this.reason = reason;
  }
}

export interface SweepAnswer {
  refused: boolean;
  reason: string | null;
  /** The ids of the visits taken off the calendar because of `end_on_date` or `end_after_visits`. */
  swept: string[];
  /** Always empty. */
  detached: string[];
  /** How many later visits of this client and service belong to another series. */
  otherLineageRemaining: number;
}

/**
 * Copies this visit's changes to the visits after `fromDate`: the columns in `changed`, the frequency and the end; with
 * `detach` also the day. Throws `SweepRefusedError`.
 */
export async function sweepFutureJobs(
  jobId: string,
  fromDate: string,
  detach = false,
  inherit = true,
  changed?: string[],
  lines?: ReanchorIntent['lines'],
): Promise<SweepAnswer> {
  const sweep = () =>
    getClient().rpc('sweep_recurrence_future', {
      p_job_id: jobId,
      p_from_date: fromDate,
      p_inclusive: false,
      p_detach_survivors: detach,
      p_inherit_template: inherit,
      ...(changed && { p_changed: changed }),
      ...(lines && { p_lines: lines as Json }),
    });
  const answer = fieldsOf(await withAuthRetry(() => dataOf(sweep(), REQUEST_MS)));
  const reason = typeof answer.reason === 'string' ? answer.reason : null;
  if (answer.refused === true) throw new SweepRefusedError(reason);
  return {
    refused: false,
    reason,
    swept: textsIn(answer.swept),
    detached: textsIn(answer.detached),
    otherLineageRemaining: Number(answer.other_lineage_remaining) || 0,
  };
}

const textsIn = (list: Json | undefined): string[] =>
  Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];

/**
 * Asks the server to book the next visits of the series. `anchorDate` has no effect. Does nothing for a job that
 * doesn't repeat.
 */
export async function generateNextJob(
  _businessId: string,
  job: { id: string; clientId?: string | null; frequency?: string | null },
  anchorDate?: string,
): Promise<unknown> {
  if (!job.id || !job.clientId || !job.frequency) return null;
  const grow = () =>
    getClient().rpc('ensure_job_recurrence_horizon', {
      p_job_id: job.id,
      p_horizon_days: HORIZON_DAYS,
      ...(anchorDate && { p_anchor_date: anchorDate }),
    });
  return withAuthRetry(() => dataOf(grow(), REQUEST_MS));
}

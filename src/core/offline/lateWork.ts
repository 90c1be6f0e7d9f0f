import type { Row } from '@/core/database';
import { hasPatchValues } from './compare';
import { marksDone, type QueuedAction } from './queue';
import type { Sender, Sent } from './sender';
import { toServerJobUpdate } from './shapes';

/**
 * Completes a job that others have changed since the member saw this version. The work was done, even if the job was
 * moved, invoiced, marked done or given to somebody else meanwhile. Returns undefined if the Done no longer counts, for
 * example after a skip.
 */
export async function completeChangedJob(
  { client, ask }: Sender,
  id: string,
  version: string | null,
  { started_at, completed_at }: Partial<Pick<Row<'jobs'>, 'started_at' | 'completed_at'>>,
): Promise<Row<'jobs'> | undefined> {
  const [job] = await ask(
    client.rpc('complete_job', {
      p_job_id: id,
      p_version: version,
      p_completed_at: completed_at ?? null,
      p_started_at: started_at,
    }),
  );
  return job;
}

/** Drops the change, but records its times, so that the member is paid for the work. */
export async function saveHours(action: QueuedAction, sent: Sent, sender: Sender): Promise<Sent> {
  const { entityId, payload, baseUpdatedAt = null, startedAt } = action;
  const patch = toServerJobUpdate(payload);
  const isTimed = !!(patch.started_at || patch.completed_at);
  // Only new work counts. Typed times have `edited_by`, and a change that undoes a "Done" only restores the job's
  // earlier times.
  if (!isTimed || patch.edited_by || (patch.status && !marksDone(action))) return sent;
  const { started_at = startedAt, completed_at } = patch;
  const [row] = await sender.ask(
    sender.client.rpc('time_changed_job', {
      p_job_id: entityId,
      p_version: baseUpdatedAt,
      p_started_at: started_at ?? null,
      p_completed_at: completed_at ?? null,
    }),
  );
  if (!row) return sent;
  return hasPatchValues(row, patch) ? { result: 'saved', row } : { ...sent, row };
}

import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import type { JobChange } from './types';

const WRITE_MS = 15_000;
const TIMER_STEP_MS = 10_000;
const READ_MS = 8000;

// Read with each new version: a phone that took the version alone would write over what others did before it.
const STATE = `id, status, archived, started_at, completed_at, skip_reason, payment_status, invoice_id,
  updated_at`;

/** Answers how the job stands now; nothing when it is gone, or no longer one that the change fits. */
export async function updateJob(businessId: string, change: JobChange) {
  const limit = change.timerGuard ? TIMER_STEP_MS : WRITE_MS;
  const [row] = await withAuthRetry(() => dataOf(guardedUpdate(businessId, change).select(STATE), limit));
  return row;
}

function guardedUpdate(businessId: string, { id, patch, timerGuard }: JobChange) {
  const update = getClient().from('jobs').update(patch).eq('id', id).eq('user_id', businessId);
  if (patch.status === 'completed') {
    return update.not('status', 'in', '(completed,skipped,washed_out)').eq('archived', false);
  }
  if (patch.status === 'skipped') {
    return update.eq('status', 'pending').not('payment_status', 'in', '(paid,prepaid)');
  }
  if (!timerGuard) return update;

  const required = {
    status: 'pending',
    started_at: timerGuard.startedAt,
    completed_at: timerGuard.running ? null : undefined,
    scheduled_date: timerGuard.scheduledDate,
    assigned_to: timerGuard.lead,
  };
  return Object.entries(required)
    .filter(([, value]) => value !== undefined)
    .reduce(
      (guarded, [column, value]) => guarded.filter(column, value === null ? 'is' : 'eq', value),
      update,
    );
}

/** The backend leaves out those that aren't pending any more. */
export async function completeJobs(changes: JobChange[]): Promise<void> {
  const args = {
    p_job_ids: changes.map(({ id }) => id),
    p_completed_ats: changes.flatMap(({ patch }) => patch.completed_at ?? []),
  };
  await withAuthRetry(() => dataOf(getClient().rpc('set_jobs_completed', args), WRITE_MS));
}

/** How these jobs stand now, deleted ones aside. None when they can't be read. */
export function readJobStates(ids: string[]) {
  const read = getClient().from('jobs').select(STATE).in('id', ids).eq('archived', false);
  return dataOf(read, READ_MS).catch(() => []);
}

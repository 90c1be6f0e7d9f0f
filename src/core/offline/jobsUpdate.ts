import type { SupabaseClient } from '@supabase/supabase-js';
import type { BackendClient } from '@/core/backend/state';
import type { Database, Update } from '@/core/database';
import type { TimerGuard } from './queue';

/** The only update of jobs that compiles. It is for the replay and for `jobs/writes/` alone. */
export const updateJobsWith = (client: BackendClient, patch: Update<'jobs'>) =>
  (client as unknown as SupabaseClient<Database>).from('jobs').update(patch);

/** What a job must have for a step of its timer. */
export const columnsOfTimer = ({ startedAt, running, scheduledDate, lead }: TimerGuard) => ({
  status: 'pending',
  started_at: startedAt,
  completed_at: running ? null : undefined,
  scheduled_date: scheduledDate,
  assigned_to: lead,
});

import type { SupabaseClient } from '@supabase/supabase-js';
import type { BackendClient } from '@/core/backend/state';
import type { Database, Update } from '@/core/database';

/**
 * Updates jobs, which the types of `BackendClient` forbid. Only the replay and `jobs/writes/` may call this, as they
 * send a job's changes in the right order.
 */
export const updateJobsWith = (client: BackendClient, patch: Update<'jobs'>) =>
  (client as unknown as SupabaseClient<Database>).from('jobs').update(patch);

/** Adds conditions to an update: `(update) => update.is('invoice_id', null)`. */
export type AddConditions = (update: ReturnType<typeof updateJobsWith>) => ReturnType<typeof updateJobsWith>;

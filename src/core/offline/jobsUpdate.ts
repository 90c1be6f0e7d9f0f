import type { SupabaseClient } from '@supabase/supabase-js';
import type { RegionalClient } from '@/core/backend/state';
import type { Database, Update } from '@/core/database';

/** The one update of jobs that the client's type lets through: for the replay, and for `jobs/writes/`. */
export const updateJobsWith = (client: RegionalClient, patch: Update<'jobs'>) =>
  (client as unknown as SupabaseClient<Database>).from('jobs').update(patch);

import type { Database } from '@/core/database';
import type { Sender } from './sender';

type Job = Database['public']['Tables']['jobs']['Row'];

/**
 * Completes a job that others have changed since the member saw this version. The work was done, even if the job was
 * moved, invoiced, marked done or given to somebody else meanwhile. Returns undefined if the Done no longer counts: the
 * job was skipped or deleted, or its new member has begun it.
 */
export async function completeChangedJob(
  { client, ask }: Sender,
  id: string,
  version: string | null,
  { started_at, completed_at }: Partial<Pick<Job, 'started_at' | 'completed_at'>>,
): Promise<Job | undefined> {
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

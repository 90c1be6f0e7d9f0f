import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { type CachedJob, changeCachedJobs } from '@/core/offline/caches';
import { jobsUpdate } from '@/jobs/writes/writeData';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';

const WRITE_MS = 15_000;

const isToBill = (job: CachedJob): boolean => job.status === 'pending' && !job.invoice_id;

/** Sets whether clients pay the card fee: for all clients and their booked visits. */
export async function savePassFeesForAll(businessId: string, passes: boolean): Promise<void> {
  const clients = getClient().from('clients').update({ pass_fees: passes }).eq('user_id', businessId);
  await dataOf(clients.not('pass_fees', 'is', passes), WRITE_MS);

  // Booked visits can have their own setting, which outranks the client's. Those booked offline must be sent first.
  await sendWaitingTaps(isToBill);
  // This update doesn't change `updated_at`, by which other writes notice a conflict.
  const visits = jobsUpdate({ pass_fees_to_client: passes })
    .match({ user_id: businessId, status: 'pending' })
    .is('invoice_id', null)
    .not('pass_fees_to_client', 'is', passes);
  await dataOf(visits, WRITE_MS);
  await changeCachedJobs((jobs) =>
    jobs.map((job) => (isToBill(job) ? { ...job, pass_fees_to_client: passes } : job)),
  );
}

import {
  type CachedClient,
  type CachedJob,
  type FetchedWindow,
  getCachedClients,
  getCachedJobs,
  mergeServerJobs,
} from '@/core/offline/caches';
import type { ShownStatus } from '@/core/states';
import { formatJobFromDB, type Job, type JobRow } from './job';
import { realClientName } from './placeholders';

/** A job as screens show it. */
export type ShownJob = Omit<Job, 'status'> & { status: ShownStatus };

/**
 * For all that comes from the job cache, also through `mergeServerJobs`. Beside the jobs that screens stored, it
 * holds bare rows, such as those of visits booked offline: these get their client here. Further fields stay.
 */
export async function toShownJobs(cached: readonly { id: string }[]): Promise<ShownJob[]> {
  const clients = cached.every(isShown) ? [] : await getCachedClients();
  return cached.map((job) => (isShown(job) ? job : fromBareRow(job, clients)));
}

/** The phone's copy of the jobs, with the member's own changes. */
export const getShownCachedJobs = async (): Promise<ShownJob[]> => toShownJobs(await getCachedJobs());

/** The names of the clients of these cached jobs, each once. */
export async function clientsOfCached(jobs: CachedJob[]): Promise<string[]> {
  const names = (await toShownJobs(jobs)).flatMap(({ clientName }) => realClientName(clientName) ?? []);
  return [...new Set(names)];
}

/** `mergeServerJobs` for jobs as screens show them. */
export async function mergeShownJobs(
  fetched: ShownJob[],
  window: FetchedWindow,
  epoch: number,
): Promise<ShownJob[]> {
  const rows = fetched.map((job) => ({
    ...job,
    created_at: job.created_at ?? undefined,
    updated_at: job.updated_at ?? undefined,
  }));
  return toShownJobs(await mergeServerJobs(rows, window, epoch));
}

/** The row from which `formatJobFromDB` makes this job again. */
export function toRow({ clientId, clientName, address, phone, email, preferWhatsApp, ...job }: Job): JobRow {
  const { lat, lng, property_id, created_at, updated_at } = job;
  const client = { id: clientId ?? undefined, name: clientName, phone, email, lat, lng };
  return {
    ...job,
    created_at: created_at ?? undefined,
    updated_at: updated_at ?? undefined,
    client_id: clientId,
    location_address: property_id && address,
    clients: { ...client, address_text: address, use_whatsapp: preferWhatsApp },
  };
}

/** A cached job's row with its client, whether a screen stored it as row or as it shows it. */
export const rowOfCached = (cached: CachedJob): JobRow => (isShown(cached) ? toRow(cached as Job) : cached);

/** A cached job with the backend's newer row. One that a screen has stored keeps its client and its shape. */
export function withRow(cached: CachedJob, row: CachedJob): CachedJob {
  const merged = { ...cached, ...row };
  if (!isShown(cached)) return merged;
  const { clients } = toRow(cached as Job);
  const { created_at: _made, updated_at: _version, ...shown } = formatJobFromDB({ ...merged, clients });
  return { ...merged, ...shown, client_instructions: row.client_instructions || cached.client_instructions };
}

const isShown = (job: { id: string }): job is ShownJob => 'clientId' in job && 'clientName' in job;

function fromBareRow(row: JobRow & { clientId?: string | null }, clients: CachedClient[]): ShownJob {
  const client_id = row.clientId || row.client_id;
  const client = clients.find(({ id }) => id === client_id) ?? row.clients;
  const job = formatJobFromDB({ ...row, client_id, clients: client });
  // Else a lock or a skip would be offered for a row that the backend doesn't have.
  return { ...row, ...job, status: row.status === 'pending_sync' ? row.status : job.status };
}

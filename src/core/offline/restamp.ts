import type { ClientAddress } from '@/clients/types';
import type { BackendClient } from '@/core/backend/state';
import { updateJobsWith } from './jobsUpdate';

export interface NewAddress {
  address_text: string;
  lat: number | null;
  lng: number | null;
}

/** All statuses except "completed": finished visits keep the address where the work was done. */
const RESTAMP_JOB_STATUSES = ['pending', 'washed_out', 'skipped'] as const;

/** False if the address was cleared: visits keep theirs. */
export const shouldRestampClientJobs = (previous: Partial<ClientAddress>, next: ClientAddress): boolean =>
  !!next.address_text &&
  (['address_text', 'lat', 'lng'] as const).some((column) => (previous[column] ?? null) !== next[column]);

/** Copies an address onto the business's unfinished visits. The caller filters them further. */
export const restampAllOpenJobsQuery = (
  client: BackendClient,
  businessId: string,
  { address_text, lat, lng }: NewAddress,
) =>
  updateJobsWith(client, { location_address: address_text, lat, lng })
    .eq('user_id', businessId)
    .in('status', RESTAMP_JOB_STATUSES)
    .eq('archived', false);

/** Copies a client's new address onto the unfinished visits. Those at a property keep its address. */
export const restampClientJobsQuery = (
  client: BackendClient,
  businessId: string,
  clientId: string,
  address: NewAddress,
) => restampAllOpenJobsQuery(client, businessId, address).eq('client_id', clientId).is('property_id', null);

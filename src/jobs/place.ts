import type { MaybePlaced } from '@/scheduling/travel';

export interface AddressedJob {
  property_id?: string | null;
  location_address?: string | null;
}

/** A job at an additional property of the client has its own address. Other jobs use the client's address. */
export const jobDisplayAddress = (job: AddressedJob, clientAddress?: string | null): string =>
  (job.property_id && job.location_address) || clientAddress || job.location_address || '';

/** The job's coordinates. Those of the client if the job is at the client's address, or if its own aren't known. */
export const positionOf = (job: AddressedJob & MaybePlaced & { clients?: MaybePlaced | null }) => ({
  lat: (job.property_id ? job.lat : null) ?? job.clients?.lat ?? null,
  lng: (job.property_id ? job.lng : null) ?? job.clients?.lng ?? null,
});

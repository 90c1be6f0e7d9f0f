export interface PlacedJob {
  property_id?: string | null;
  location_address?: string | null;
}

/** A job at one of the client's further properties has its own address; the others follow the client's. */
export const jobDisplayAddress = (job: PlacedJob, clientAddress?: string | null): string =>
  (job.property_id && job.location_address) || clientAddress || job.location_address || '';

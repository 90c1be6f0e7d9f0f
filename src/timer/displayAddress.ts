export interface AddressedJob {
  property_id?: string | null;
  location_address?: string | null;
}

/** A job at an additional property of the client has its own address. Other jobs use the client's address. */
export const jobDisplayAddress = (job: AddressedJob, clientAddress?: string | null): string =>
  (job.property_id && job.location_address) || clientAddress || job.location_address || '';

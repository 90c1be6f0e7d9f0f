import { serviceKey } from '../serviceKey.ts';

/** To be read with a client, for `hasAgreedPrice`. */
export const CONTRACTS_FOR_PRICE = `contracts(status, effective_end_date, price_basis:terms->>priceBasis,
  service:terms->>serviceDescription, start_date:terms->>startDate, end_date:terms->>endDate)` as const;

export interface ContractForPrice {
  status: string;
  /** Of a signed contract on which the business has given notice. */
  effective_end_date: string | null;
  price_basis: string | null;
  service: string | null;
  start_date: string | null;
  end_date: string | null;
}

interface Visit {
  service_type?: string | null;
  scheduled_date?: string | null;
}

/** Whether the client has signed what they pay for this visit. That includes all fees, so none comes on top. */
export const hasAgreedPrice = (
  { service_type, scheduled_date }: Visit,
  contracts: readonly ContractForPrice[] | null | undefined,
): boolean =>
  !!scheduled_date &&
  !!contracts?.some(
    ({ status, effective_end_date, price_basis, service, start_date, end_date }) =>
      price_basis === 'per_visit' &&
      serviceKey(service) === serviceKey(service_type) &&
      scheduled_date >= (start_date ?? '') &&
      scheduled_date <= (end_date ?? '') &&
      (status === 'signed' || scheduled_date <= (effective_end_date ?? '')),
  );

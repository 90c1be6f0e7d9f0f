import { type JobWithLines, jobToLineItems } from '../invoices/lineItems.ts';
import { toCents } from '../money.ts';
import { serviceNameKey } from '../serviceNameKey.ts';

/** Selects a client's contracts for `hasAgreedPrice`. */
export const CONTRACTS_FOR_PRICE = `contracts(status, effective_end_date, price_basis:terms->>priceBasis,
  price_cents:terms->>priceCents, service:terms->>serviceDescription, start_date:terms->>startDate, end_date:terms->>endDate)` as const;

export interface ContractForPrice {
  status: string;
  /** The last day of service, after the business has given notice. */
  effective_end_date: string | null;
  price_basis: string | null;
  /** Without tax, unless the price includes it. */
  price_cents: string | null;
  service: string | null;
  start_date: string | null;
  end_date: string | null;
}

export interface PricedVisit extends JobWithLines {
  scheduled_date?: string | null;
}

/** A contract may name the service differently, or in another language. So the same price is enough for a match. */
const isAbout = ({ service, price_cents }: ContractForPrice, visit: PricedVisit): boolean =>
  serviceNameKey(service) === serviceNameKey(visit.service_type) ||
  toCents(jobToLineItems(visit)[0]?.amount) === Number(price_cents);

/** Whether the client has signed a price for this visit. It includes all fees, so none is added. */
export function hasAgreedPrice(
  visit: PricedVisit,
  contracts: readonly ContractForPrice[] | null | undefined,
): boolean {
  const { scheduled_date } = visit;
  return (
    !!scheduled_date &&
    !!contracts?.some(
      (contract) =>
        contract.price_basis === 'per_visit' &&
        isAbout(contract, visit) &&
        scheduled_date >= (contract.start_date ?? '') &&
        scheduled_date <= (contract.end_date ?? '') &&
        (contract.status === 'signed' || scheduled_date <= (contract.effective_end_date ?? '')),
    )
  );
}

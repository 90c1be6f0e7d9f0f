import { Temporal } from 'temporal-polyfill';
import { Refusal } from '../_shared/answer.ts';
import { businessDayOf } from '../_shared/businessDay.ts';
import type { Contract, ContractRecords } from '../_shared/contractRecords.ts';
import { renderCancellationNotice } from '../_shared/contracts/cancellationNotice.ts';
import { coolingOffDeadlineForState } from '../_shared/contracts/stateRules.ts';
import { ipAddressOf } from '../_shared/limits.ts';
import { mileageTz } from '../_shared/zone.ts';

const MOST_BROWSER_LETTERS = 500;

/** Null if the client has already signed with this name. */
export function signature(
  { contract, business }: ContractRecords,
  signed_name: string,
  request: Request,
): Partial<Contract> | null {
  const { status, terms } = contract;
  if (status === 'signed' && contract.signed_name === signed_name) return null;
  if (status !== 'sent') throw new Refusal('closed');

  const state = terms?.client?.state;
  const transactionDate = businessDayOf(business);
  const deadline = coolingOffDeadlineForState(transactionDate, state)!;
  const zone = mileageTz(business.tzid, business.country) ?? 'UTC';
  const midnight = Temporal.PlainDate.from(deadline).add({ days: 1 }).toZonedDateTime(zone);
  const dates = { transactionDate, deadline };
  return {
    status: 'signed',
    signed_at: new Date().toISOString(),
    signed_zone: zone,
    signed_name,
    signed_ip: ipAddressOf(request),
    signed_user_agent: request.headers.get('user-agent')?.slice(0, MOST_BROWSER_LETTERS) ?? null,
    cooling_off_deadline: deadline,
    cooling_off_ends_at: midnight.toInstant().toString(),
    cancellation_notice: renderCancellationNotice(terms?.language, terms?.business, dates, state),
  };
}

/**
 * Clients can cancel until the cooling-off period ends, even if the business has ended the contract before. Clients
 * who cancel in time owe nothing.
 */
export const canCancel = ({ cancelled_by, cooling_off_ends_at }: Contract): boolean =>
  cancelled_by !== 'client' && !!cooling_off_ends_at && Date.now() < Date.parse(cooling_off_ends_at);

/** Null when the client has cancelled already. The database ends the season and stops AutoPay. */
export function clientCancellation({ contract }: ContractRecords): Partial<Contract> | null {
  if (contract.cancelled_by === 'client') return null;
  if (!canCancel(contract)) throw new Refusal('closed');
  return {
    status: 'cancelled',
    cancelled_by: 'client',
    cancelled_at: new Date().toISOString(),
    effective_end_date: null,
  };
}

/*
 * Reads and saves the billing that a property can have apart from its client. Loads go from
 * property ids, or from an invoice's jobs to their common property, and keep only rows that differ
 * from the client's billing. With the switch off or the columns missing, loads find nothing and
 * saves answer 'unavailable'. Other read failures make the strict loaders throw, so that they
 * aren't mistaken for "billed like the client".
 */
import { getClient } from '@/core/backend/state';
import { isMissingColumnError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { DataError, dataOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { readAllPages } from '@/core/readAllPages';
import type { SendChannel } from '@/invoicing/sendChannels';
import {
  commonPropertyId,
  hasPropertyBilling,
  propertyAllowsAutopay,
  type BillingColumns,
} from './addressee';
import { PROPERTY_BILLING_ENABLED } from './billingSwitch';
import { updateProperty } from './propertyRows';

export interface PropertyBilling extends BillingColumns {
  id: string;
  client_id: string;
}

const PROPERTY_BILLING_SELECT =
  'id, client_id, billing_name, invoice_email, invoice_delivery, pass_fees, autopay_enabled, phones, emails';

/**
 * Longer lists are split: 250 ids make three reads.
 */
const IDS_PER_READ = 100;

export class PropertyBillingUnavailable extends Error {
  constructor(options?: ErrorOptions) {
    super('property_billing_unavailable', options);
  }
}

/**
 * Only failures of the data layer are wrapped, with the original as `cause`. Other errors pass
 * through unchanged.
 */
const unavailable = (cause: unknown) =>
  cause instanceof DataError ? new PropertyBillingUnavailable({ cause }) : cause;

/**
 * The row type is given by hand, as the generated types lack the billing columns.
 */
const billingRows = () =>
  getClient().from('client_properties').select<string, PropertyBilling>(PROPERTY_BILLING_SELECT);

/** Throws if the backend can't be reached. */
export async function checkBillingColumns(): Promise<boolean> {
  try {
    // One row is enough: a missing column fails the query even if the table is empty.
    await dataOf(billingRows().limit(1), 8000);
    return true;
  } catch (failure) {
    if (isMissingColumnError(failure)) return false;
    throw failure;
  }
}

/**
 * An empty contact list counts too, since `[]` is truthy; only null means that the property has no
 * list.
 */
const isBilledApart = (row: PropertyBilling): boolean =>
  hasPropertyBilling(row) || !propertyAllowsAutopay(row) || !!row.phones || !!row.emails;

/**
 * The billing of those properties that have their own, by id. Throws if it can't be read: a guess could send the
 * invoice to the wrong person.
 */
export async function loadPropertyBillingsStrict(
  propertyIds: readonly string[],
): Promise<Map<string, PropertyBilling>> {
  if (!PROPERTY_BILLING_ENABLED) return new Map();
  const reads = piecesOf(propertyIds, IDS_PER_READ).map((ids) => dataOf(billingRows().in('id', ids)));
  try {
    // If one read fails, the whole load fails, so a caller can't get a partial map.
    const rows = (await Promise.all(reads)).flat();
    return new Map(rows.filter(isBilledApart).map((row) => [row.id, row]));
  } catch (failure) {
    if (isMissingColumnError(failure)) return new Map();
    throw unavailable(failure);
  }
}

/** Null if the property is billed like its client. Throws if the billing can't be read. */
export async function loadPropertyBillingStrict(propertyId?: string | null): Promise<PropertyBilling | null> {
  if (!propertyId) return null;
  return (await loadPropertyBillingsStrict([propertyId])).get(propertyId) ?? null;
}

/**
 * Null can also mean that the read failed, so it doesn't prove that the client's billing applies.
 */
export const loadPropertyBilling = (propertyId?: string | null): Promise<PropertyBilling | null> =>
  loadPropertyBillingStrict(propertyId).catch(() => null);

/** The billing of the property where all of the invoice's jobs are. An invoice without jobs uses its season's jobs. */
export async function loadInvoicePropertyBillingStrict(
  invoiceId: string,
  businessId: string,
  seasonalPlanId?: string | null,
): Promise<PropertyBilling | null> {
  if (!PROPERTY_BILLING_ENABLED) return null;
  let jobs = await fetchJobs(() =>
    jobsOf(businessId).or(`invoice_id.eq.${invoiceId},bill_to_invoice_id.eq.${invoiceId}`),
  );
  if (!jobs.length && seasonalPlanId) {
    jobs = await fetchJobs(() =>
      jobsOf(businessId).eq('seasonal_plan_id', seasonalPlanId).eq('archived', false),
    );
  }
  // Jobs without a common property give no id, and so null.
  return loadPropertyBillingStrict(commonPropertyId(jobs));
}

/**
 * The fixed order keeps pages from overlapping or skipping jobs.
 */
const jobsOf = (businessId: string) =>
  getClient().from('jobs').select('property_id').eq('user_id', businessId).order('id');

async function fetchJobs(query: () => ReturnType<typeof jobsOf>) {
  try {
    return await readAllPages(query);
  } catch (failure) {
    throw unavailable(failure);
  }
}

type NotSaved = { ok: false; reason: 'unavailable' | 'failed' };

export async function savePropertyBilling(
  propertyId: string,
  columns: Partial<BillingColumns>,
  clientId?: string | null,
): Promise<{ ok: true } | NotSaved> {
  if (!PROPERTY_BILLING_ENABLED) return { ok: false, reason: 'unavailable' };
  const businessId = getCachedBusinessId();
  if (!businessId) return { ok: false, reason: 'failed' };
  try {
    await updateProperty({ id: propertyId, businessId, clientId }, withTrimmedTexts(columns));
    return { ok: true };
  } catch (failure) {
    return { ok: false, reason: isMissingColumnError(failure) ? 'unavailable' : 'failed' };
  }
}

export function withTrimmedTexts(columns: Partial<BillingColumns>): Partial<BillingColumns> {
  const trimmed = { ...columns };
  for (const name of ['billing_name', 'invoice_email'] as const) {
    // Only names that were passed are set. Adding a missing one as null would erase the stored
    // text. A blank text becomes null.
    if (name in columns) trimmed[name] = columns[name]?.trim() || null;
  }
  return trimmed;
}

/** Calls `send` only if `delivery` was saved for the property. */
export async function sendAfterRememberingProperty<Result>(
  propertyId: string,
  clientId: string,
  delivery: SendChannel,
  send: () => Promise<Result>,
): Promise<{ ok: true; result: Result } | NotSaved> {
  // The delivery is saved first and stays saved if `send` then fails. An error from `send` isn't
  // caught here but reaches the caller.
  const saved = await savePropertyBilling(propertyId, { invoice_delivery: delivery }, clientId);
  return saved.ok ? { ok: true, result: await send() } : saved;
}

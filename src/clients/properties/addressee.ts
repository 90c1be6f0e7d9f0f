import type { Row } from '@/core/database';
import type { SendChannel } from '@/invoicing/sendChannels';
import { addresseeOf, billingEmailOf } from '../../../supabase/functions/_shared/documents/records';
import type { Client } from '../types';
import { normalizePropertyContacts, type ContactKind, type PropertyContact } from './contacts';

// Who gets the invoices and messages for work at a property. What the property doesn't set comes from the client.

export interface BillingColumns {
  billing_name: string | null;
  invoice_email: string | null;
  invoice_delivery: Row<'clients'>['invoice_delivery'];
  pass_fees: boolean | null;
  autopay_enabled: boolean;
  phones: PropertyContact[] | null;
  emails: PropertyContact[] | null;
}

/** Null or missing for an address without billing of its own. */
type Billing = Partial<BillingColumns> | null | undefined;

type Addressee =
  | Partial<Pick<Client, 'name' | 'invoice_name' | 'email' | 'invoice_email' | 'phone' | 'invoice_delivery'>>
  | null
  | undefined;

export const PROPERTY_DELIVERIES: readonly SendChannel[] = ['email', 'sms', 'both', 'share'];

export const ownDeliveryOf = (billing: Billing): SendChannel | null =>
  PROPERTY_DELIVERIES.find((delivery) => delivery === billing?.invoice_delivery) ?? null;

const firstFilled = (...texts: (string | null | undefined)[]): string | null =>
  texts.find((text) => text?.trim())?.trim() ?? null;

/** Undefined without a list, null for a list without a usable contact. */
export function defaultContact(list: PropertyContact[] | null | undefined, kind: ContactKind) {
  if (!Array.isArray(list)) return undefined;
  return normalizePropertyContacts(list, kind).find((entry) => entry.is_default)?.[kind] ?? null;
}

export const addresseeName = (client: Addressee, billing: Billing): string | null =>
  firstFilled(billing?.billing_name, addresseeOf(client));

export const addresseeEmail = (client: Addressee, billing: Billing): string | null =>
  firstFilled(billing?.invoice_email, billingEmailOf(client));

export const addresseePhone = (client: Addressee, billing: Billing): string | null =>
  defaultContact(billing?.phones, 'phone') ?? client?.phone ?? null;

export const addresseeDelivery = (client: Addressee, billing: Billing): string | null =>
  ownDeliveryOf(billing) ?? client?.invoice_delivery ?? null;

export const propertyPassFees = <Own>(clientPassFees: Own, billing: Billing): boolean | Own =>
  billing?.pass_fees ?? clientPassFees;

export const propertyAllowsAutopay = (billing: Billing): boolean => billing?.autopay_enabled !== false;

/** If the property's list was emptied, there is no number, not even the client's. */
export const propertyPhoneForApp = (client: Addressee, billing: Billing): string | null =>
  defaultContact(billing?.phones, 'phone') === null ? null : addresseePhone(client, billing);

/** If the property's list was emptied, the client's e-mail address isn't used. */
export const propertyInvoiceEmailForApp = (client: Addressee, billing: Billing): string | null =>
  defaultContact(billing?.emails, 'email') === null
    ? firstFilled(billing?.invoice_email)
    : addresseeEmail(client, billing);

export const hasPropertyBilling = (billing: Billing): boolean =>
  !!firstFilled(billing?.billing_name, billing?.invoice_email, ownDeliveryOf(billing)) ||
  typeof billing?.pass_fees === 'boolean';

export function commonPropertyId(rows: readonly { property_id?: string | null }[]): string | null {
  const first = rows[0]?.property_id;
  return first && rows.every((row) => row.property_id === first) ? first : null;
}

export const receiptRecipient = (
  explicit: string | null | undefined,
  given: string | null | undefined,
  client: Addressee,
  billing: Billing,
): string | null => firstFilled(explicit, given, addresseeEmail(client, billing));

/** The client's CC address gets only invoices that also go to the client. */
export function clientCcAllowed(client: Addressee, billing: Billing): boolean {
  const own = firstFilled(billing?.invoice_email);
  return !own || own === billingEmailOf(client);
}

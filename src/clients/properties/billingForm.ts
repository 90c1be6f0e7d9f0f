import type { TextKey } from '@/i18n/messages';
import { isLikelyEmail } from '../form/contactText';
import { ownDeliveryOf, propertyAllowsAutopay, type BillingColumns } from './addressee';
import {
  normalizePropertyContacts,
  prefillPropertyContacts,
  type ClientContact,
  type PropertyContact,
} from './contacts';
import { withTrimmedTexts } from './propertyBilling';

export interface BillingValues extends BillingColumns {
  phones: PropertyContact[];
  emails: PropertyContact[];
}

export interface BillingForm {
  isNew: boolean;
  /** What the fields were filled with. */
  filled: BillingValues;
  changes: Partial<BillingValues>;
}

const LISTS = [
  ['phones', 'phone'],
  ['emails', 'email'],
] as const;

/** For a new property, `stored` is the billing of the client's first property, whose contacts are copied. */
export function billingFormOf(
  stored: BillingColumns | null,
  client: ClientContact | null | undefined,
  isNew: boolean,
): BillingForm {
  const own = isNew ? null : stored;
  const contacts = prefillPropertyContacts(client);
  const filled = {
    billing_name: own?.billing_name ?? null,
    invoice_email: own?.invoice_email ?? null,
    invoice_delivery: ownDeliveryOf(own),
    pass_fees: own?.pass_fees ?? null,
    autopay_enabled: propertyAllowsAutopay(own),
    phones: stored?.phones ?? contacts.phones,
    emails: stored?.emails ?? contacts.emails,
  };
  // If a list copied from the first property is empty, it counts as changed: `billingProblem` then asks for a contact.
  const lentEmpty = LISTS.filter(([list]) => isNew && stored?.[list]?.length === 0);
  return { isNew, filled, changes: Object.fromEntries(lentEmpty.map(([list]) => [list, []])) };
}

export function billingProblem({ changes }: BillingForm): TextKey | null {
  const emails = [changes.invoice_email, ...(changes.emails ?? []).map((entry) => entry.email)];
  if (emails.some((email) => !isLikelyEmail(email ?? ''))) return 'phase5b.invalidEmail';
  const isEmptied = LISTS.some(([list, kind]) => changes[list]?.every((entry) => !entry[kind]?.trim()));
  return isEmptied ? 'phase5b.lastContactRequired' : null;
}

/** For an existing property, returns only the changed fields. */
export function billingColumns({ isNew, filled, changes }: BillingForm, mayPassFees: boolean) {
  const columns = withTrimmedTexts(isNew ? { ...filled, ...changes } : changes);
  if (!mayPassFees) delete columns.pass_fees;
  for (const [list, kind] of LISTS) {
    columns[list] = normalizePropertyContacts(columns[list] ?? [], kind);
    if (!columns[list].length) delete columns[list];
  }
  return columns;
}

import { changesOf, type ColumnGroup } from '@/core/edits';
import { withDecimalPoint } from '@/core/money';
import { ADDRESS_COLUMNS, PHONE_COLUMNS } from '@/core/offline/shapes';
import { cleanPhone, defaultPhoneOf, withDefault } from '../form/contactText';
import { type ClientValues, placeOf, valuesOfClient } from '../form/values';
import type { ClientAddress, SavedClient } from '../types';

/** Which optional fields the form has offered. */
export interface OfferedFields {
  invoiceDeliverySupported: boolean;
  usualPaymentSupported: boolean;
}

/** The columns that the form writes. */
export type ClientRecord = ReturnType<typeof toClientRecord>;

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

/** Null for an empty field, NaN if the text isn't a number. */
export function readLimit(text: string): number | null {
  const figure = withDecimalPoint(text.trim()).replace(/,(?=\d{3}$)/, '');
  if (!figure) return null;
  return DECIMAL.test(figure) ? Number(figure) : NaN;
}

/** The number that the text begins with, as in "7.25%". Some keypads have only a decimal comma. */
export const readTaxRate = (text: string): number | null =>
  text.trim() ? parseFloat(text.replace(',', '.')) : null;

export const toClientRecord = (values: ClientValues, support: OfferedFields) => ({
  name: values.name.trim(),
  ...phoneColumns(values),
  email: values.email.trim(),
  cc_email: values.ccEmail.trim() || null,
  ...addressColumns(values),
  notes: values.notes.trim(),
  pass_fees: values.passFees,
  invoice_comment: values.invoiceComment.trim() || null,
  invoice_name: values.invoiceName.trim() || null,
  invoice_email: values.invoiceEmail.trim() || null,
  ndis_number: values.referenceNumber.trim() || null,
  show_service_date: values.showServiceDate,
  autopay_limit: readLimit(values.autopayLimit),
  ...(support.invoiceDeliverySupported && { invoice_delivery: values.invoiceDelivery }),
  ...(support.usualPaymentSupported && { usual_payment_method: values.usualPaymentMethod }),
  custom_tax_rate: readTaxRate(values.clientTaxRate),
  preferred_day_of_week: values.preferredDay,
  unit_billing: values.unitBilling,
  gst_free: values.clientGstFree,
  reminders_enabled: values.remindersEnabled,
});

function phoneColumns({ phones: entered }: ClientValues) {
  const cleaned = entered.map((entry) => ({ ...entry, phone: cleanPhone(entry.phone) }));
  const phones = withDefault(cleaned.filter(({ phone }) => phone));
  const main = defaultPhoneOf(phones) ?? defaultPhoneOf(cleaned);
  return {
    phone: main?.phone ?? '',
    use_whatsapp: !!main?.use_whatsapp,
    phones: phones.length ? phones : null,
  };
}

export const addressColumns = (values: ClientValues): ClientAddress => ({
  address_text: (!values.noFixedAddress && values.address.trim()) || null,
  ...((!values.noFixedAddress && placeOf(values)) || { lat: null, lng: null }),
});

const ADDRESS: ColumnGroup<'clients'> = {
  columns: ADDRESS_COLUMNS,
  show: ({ address_text }) => address_text || '—',
};
const PHONES: ColumnGroup<'clients'> = {
  columns: PHONE_COLUMNS,
  show: (client) =>
    valuesOfClient(client)
      .phones.map(({ phone }) => phone)
      .join(', ') || '—',
};
/** If another member has changed the notes too, the user chooses which to keep. */
export const NOTES: ColumnGroup<'clients'> = { columns: ['notes'], show: ({ notes }) => notes || '—' };
export const CLIENT_COLUMN_GROUPS = [ADDRESS, PHONES, NOTES];

/** What the user has changed. If one column of a group has changed, the whole group is included. */
export function changedClientColumns(
  client: SavedClient,
  values: ClientValues,
  support: OfferedFields,
): Partial<ClientRecord> {
  const record = toClientRecord(values, support);
  const changed = changesOf(record, toClientRecord(valuesOfClient(client), support));
  const isMeant = (column: string) =>
    column in changed ||
    CLIENT_COLUMN_GROUPS.some(
      ({ columns }) => columns.some((name) => name === column) && columns.some((name) => name in changed),
    );
  return Object.fromEntries(Object.entries(record).filter(([column]) => isMeant(column)));
}

import type { ClientPhone, SavedClient } from '../types';
import { cleanPhone, makeEmptyPhone, withDefault } from './contactText';

/** The form's values. Texts aren't trimmed yet. */
export type ClientValues = ReturnType<typeof valuesOfClient>;

/** What an offline note says about a new client. */
export interface NotedClient {
  name?: string | null;
  phone?: string;
  address?: string | null;
  lat?: number | null;
  lng?: number | null;
}

export const valuesOfClient = (client: Partial<SavedClient>) => ({
  name: client.name ?? '',
  phones: phonesOf(client),
  email: client.email ?? '',
  ccEmail: client.cc_email ?? '',
  notes: client.notes ?? '',
  invoiceComment: client.invoice_comment ?? '',
  invoiceName: client.invoice_name ?? '',
  invoiceEmail: client.invoice_email ?? '',
  referenceNumber: client.ndis_number ?? '',
  showServiceDate: !!client.show_service_date,
  invoiceDelivery: client.invoice_delivery ?? null,
  usualPaymentMethod: client.usual_payment_method ?? null,
  autopayLimit: String(client.autopay_limit ?? ''),
  preferredDay: client.preferred_day_of_week ?? null,
  passFees: client.pass_fees ?? true,
  address: client.address_text ?? '',
  lat: client.lat ?? null,
  lng: client.lng ?? null,
  noFixedAddress: !client.address_text && typeof client.lat !== 'number',
  clientTaxRate: String(client.custom_tax_rate ?? ''),
  unitBilling: !!client.unit_billing,
  clientGstFree: !!client.gst_free,
  remindersEnabled: client.reminders_enabled !== false,
});

export const valuesOfNewClient = (note?: NotedClient | null): ClientValues => ({
  ...valuesOfClient({
    name: note?.name ?? '',
    phone: note?.phone,
    address_text: note?.address,
    ...placeOf(note),
  }),
  noFixedAddress: false,
});

export const placeOf = (place?: { lat?: number | null; lng?: number | null } | null) =>
  typeof place?.lat === 'number' && typeof place.lng === 'number' ? { lat: place.lat, lng: place.lng } : null;

/** In older rows `phones` has plain texts, or is missing. Keys that the form doesn't know are kept. */
function phonesOf({ phones, phone, use_whatsapp }: Partial<SavedClient>): ClientPhone[] {
  const stored: unknown[] = Array.isArray(phones) && phones.length ? phones : [phone ?? ''];
  const entries = stored.map((entry): ClientPhone => {
    if (typeof entry !== 'string')
      return { ...makeEmptyPhone(), ...Object(entry), phone: String(Object(entry).phone ?? '') };
    const isMain = !!phone && cleanPhone(entry) === cleanPhone(phone);
    return { ...makeEmptyPhone(isMain), phone: entry, use_whatsapp: isMain && !!use_whatsapp };
  });
  return withDefault(entries);
}

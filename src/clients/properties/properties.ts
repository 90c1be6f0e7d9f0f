import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';

type Tables = Database['public']['Tables'];

/** A further address at which the business works for a client. */
export type ClientProperty = Pick<
  Tables['client_properties']['Row'],
  'id' | 'client_id' | 'label' | 'address_text' | 'lat' | 'lng' | 'archived'
>;

/** Where a job can be: at the client's main address (`id` null) or at one of the properties. */
export interface LocationOption {
  id: string | null;
  label: string;
  address_text: string | null;
  lat: number | null;
  lng: number | null;
}

/** `keepId` is included even if it is archived, for a job at that property. If the read fails, the list is empty. */
export const fetchClientProperties = (clientId: string, keepId?: string | null): Promise<ClientProperty[]> =>
  fetchClientPropertiesStrict(clientId, keepId).catch(() => []);

/** Throws if the read fails. */
export function fetchClientPropertiesStrict(
  clientId: string,
  keepId?: string | null,
): Promise<ClientProperty[]> {
  const properties = getClient()
    .from('client_properties')
    .select('id, client_id, label, address_text, lat, lng, archived')
    .eq('client_id', clientId)
    .order('created_at');
  const wanted = keepId
    ? properties.or(`archived.is.false,id.eq.${keepId}`)
    : properties.is('archived', false);
  return dataOf(wanted, 8000);
}

export const buildLocationOptions = (
  main: Partial<Pick<Tables['clients']['Row'], 'address_text' | 'lat' | 'lng'>> | null | undefined,
  properties: readonly ClientProperty[],
): LocationOption[] => [
  {
    id: null,
    label: t('clientForm.mainLocationLabel'),
    address_text: main?.address_text ?? null,
    lat: main?.lat ?? null,
    lng: main?.lng ?? null,
  },
  ...properties.map(({ id, label, address_text, lat, lng, archived }) => ({
    id,
    label: (label?.trim() || shortAddress(address_text)) + (archived ? t('clientForm.archivedSuffix') : ''),
    address_text,
    lat,
    lng,
  })),
];

/** The street is enough to tell a client's addresses apart. */
const shortAddress = (address?: string | null): string =>
  address?.split(',')[0]?.trim() || t('clientForm.propertyFallback');

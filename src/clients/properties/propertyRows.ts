import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import type { BillingColumns } from './addressee';
import type { ClientProperty } from './properties';

export interface PropertyKey {
  id: string;
  businessId: string;
  clientId?: string | null;
}

type OwnColumns = Partial<Pick<ClientProperty, 'label' | 'address_text' | 'lat' | 'lng' | 'archived'>>;

/** The billing columns are sent only where the backend has them, and its types don't know them. */
export type PropertyColumns = OwnColumns & Partial<BillingColumns>;

/** Row security answers a refused update with success and no row, which raises here, without words. */
export async function updateProperty({ id, businessId, clientId }: PropertyKey, columns: PropertyColumns) {
  const autopay = columns.autopay_enabled;
  const row = await dataOf(
    getClient()
      .from('client_properties')
      .update<OwnColumns>(columns)
      .match({ id, user_id: businessId, ...(clientId && { client_id: clientId }) })
      .select<string, Partial<BillingColumns>>(autopay === undefined ? 'id' : 'id, autopay_enabled')
      .maybeSingle(),
  );
  if (!row || row.autopay_enabled !== autopay) throw new Error();
}

/** Can be repeated under the same id: an attempt whose answer was lost makes no second property. */
export async function addProperty(
  { id, businessId, clientId }: PropertyKey & { clientId: string },
  columns: PropertyColumns & { address_text: string },
) {
  const own: OwnColumns & { address_text: string } = columns;
  const row = { ...own, id, user_id: businessId, client_id: clientId };
  await dataOf(getClient().from('client_properties').upsert(row).select('id').single());
}

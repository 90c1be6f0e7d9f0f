import { getClient } from '@/core/backend/state';
import { saveEdit, type ColumnGroup } from '@/core/edits';
import { dataOf } from '@/core/net';
import type { BillingColumns } from './addressee';
import type { ClientProperty } from './properties';

export interface PropertyKey {
  id: string;
  businessId: string;
  clientId?: string | null;
}

type OwnColumns = Partial<Pick<ClientProperty, 'label' | 'address_text' | 'lat' | 'lng' | 'archived'>>;

/** The billing columns are sent only if the backend has them. The generated types lack them. */
export type PropertyColumns = OwnColumns & Partial<BillingColumns>;

const ADDRESS: ColumnGroup<'client_properties'> = {
  columns: ['address_text', 'lat', 'lng'],
  show: ({ address_text }) => address_text,
};

/**
 * Returns the row as it is now. If somebody else has changed the address too, asks the user which one to keep, and
 * returns null if the user cancels.
 */
export async function updateProperty(
  { id, businessId, clientId }: PropertyKey,
  columns: PropertyColumns,
  loaded: Partial<ClientProperty> = {},
): Promise<Partial<ClientProperty> | null> {
  const key = { id, user_id: businessId, ...(clientId && { client_id: clientId }) };
  const edit = { loaded, changes: columns, together: [ADDRESS] };
  const row: (Partial<ClientProperty> & Partial<BillingColumns>) | null = await saveEdit(
    'client_properties',
    key,
    edit,
  );
  if (row && 'autopay_enabled' in columns && row.autopay_enabled !== columns.autopay_enabled)
    throw new Error();
  return row;
}

/** Can be repeated with the same id: if only the answer was lost, no second property is added. */
export async function addProperty(
  { id, businessId, clientId }: PropertyKey & { clientId: string },
  columns: PropertyColumns & { address_text: string },
) {
  const own: OwnColumns & { address_text: string } = columns;
  const row = { ...own, id, user_id: businessId, client_id: clientId };
  await dataOf(getClient().from('client_properties').upsert(row).select('id').single());
}

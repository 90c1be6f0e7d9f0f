import { getClient } from '@/core/backend/state';
import type { Row } from '@/core/database';
import { dataAndCountOf, dataOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';
import { compareNames } from '../../supabase/functions/_shared/names';
import { addressCounts, owedAmounts } from './clientLists';

// All columns, as the client form offers some fields only if the row has their columns.
const clientsOf = (businessId: string) =>
  getClient().from('clients').select('*').eq('user_id', businessId).order('name').order('id');

const BY_NAME = { compare: (a: Row<'clients'>, b: Row<'clients'>) => compareNames(a.name, b.name) };

export const fetchActiveClients = (businessId: string) =>
  readAllPages(() => clientsOf(businessId).not('archived', 'is', true), BY_NAME);

export const fetchArchivedClients = (businessId: string) =>
  readAllPages(() => clientsOf(businessId).eq('archived', true), BY_NAME);

/** `aboveLimit`: the clients with an invoice above their AutoPay limit. */
export async function fetchOwed(businessId: string) {
  const owed = await readAllPages(() =>
    getClient()
      .from('owed')
      .select('client_id, amount, above_autopay_limit')
      .eq('user_id', businessId)
      .order('id'),
  );
  const above = owed.filter(({ above_autopay_limit }) => above_autopay_limit);
  return { owing: owedAmounts(owed), aboveLimit: new Set(above.map(({ client_id }) => client_id)) };
}

export async function fetchAddressCounts(businessId: string): Promise<Map<string, number>> {
  const properties = await readAllPages(() =>
    getClient()
      .from('client_properties')
      .select('client_id')
      .eq('user_id', businessId)
      .not('archived', 'is', true)
      .order('id'),
  );
  return addressCounts(properties);
}

/** Changes only the client's own row. Returns false if this business has no such client. */
export async function setClientArchived(businessId: string, clientId: string, archived: boolean) {
  const changed = await dataOf(
    getClient()
      .from('clients')
      .update({ archived })
      .eq('id', clientId)
      .eq('user_id', businessId)
      .select('id'),
  );
  return changed.length > 0;
}

export async function countActiveClients(businessId: string): Promise<number | null> {
  const clients = getClient().from('clients').select('id', { count: 'exact', head: true });
  return (await dataAndCountOf(clients.eq('user_id', businessId).not('archived', 'is', true), 8000)).count;
}

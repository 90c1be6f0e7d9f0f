import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { readAllPages } from '@/core/readAllPages';
import { fetchAutopayClientIds } from '@/invoicing/charging/authorities';
import { compareNames } from '../../../supabase/functions/_shared/names';

export interface Invitee {
  id: string;
  name: string | null;
  email: string | null;
}

const READ_MS = 15_000;
/** How many ids fit into the address of a request */
const IDS_PER_READ = 100;

const clientsOf = (businessId: string) =>
  getClient().from('clients').select('id, name, email').eq('user_id', businessId);

const withEmail = (clients: Invitee[]): Invitee[] => clients.filter(({ email }) => email?.trim());

/** The clients with these ids who have an e-mail address. */
export async function fetchInvitees(businessId: string, clientIds: string[]): Promise<Invitee[]> {
  const reads = piecesOf(clientIds, IDS_PER_READ).map((ids) =>
    dataOf(clientsOf(businessId).in('id', ids), READ_MS),
  );
  return withEmail((await Promise.all(reads)).flat());
}

/** The clients with an e-mail address who can't be charged by AutoPay. */
export async function fetchWithoutAutopay(businessId: string): Promise<Invitee[]> {
  const [clients, onAutopay] = await Promise.all([
    readAllPages(() => clientsOf(businessId).not('archived', 'is', true).order('name').order('id'), {
      compare: (a, b) => compareNames(a.name, b.name),
    }),
    fetchAutopayClientIds(businessId),
  ]);
  return withEmail(clients).filter(({ id }) => !onAutopay.has(id));
}

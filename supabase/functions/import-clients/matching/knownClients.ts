import type { Server } from '../../_shared/clients.ts';
import type { ExistingClient } from '../wire.ts';
import { phoneKey, type ClientRecord } from '../records.ts';
import { distinct } from '../words.ts';
import { traitsOfRecord } from './clusters.ts';
import { finderOf, likenessOf, traitsOf, type Likeness, type Traits } from './likeness.ts';

export interface KnownClient {
  id: string;
  shown: ExistingClient;
  phones: string[];
  notes: string;
  traits: Traits;
}

export interface Match {
  client: KnownClient;
  likeness: Likeness;
  /**
   * "certain": the details show that it is the same client.
   * "judged": the details left doubt, but the model says that it is the same client.
   * "one of several": the details show this for several known clients.
   * "possible": it may be the same client.
   */
  standing: 'certain' | 'judged' | 'one of several' | 'possible';
}

interface Row extends ExistingClient {
  id: string;
  phones: unknown;
  notes: string | null;
  client_properties: { address_text: string }[];
}

/** Leaves out archived clients, which an import can't update. */
export async function fetchKnownClients(
  server: Server,
  business: string,
  addedSince = '-infinity',
): Promise<KnownClient[]> {
  const { data } = await server
    .from('clients')
    .select(
      'id, name, address_text, phone, phones, email, notes, preferred_day_of_week, service_frequency_days, client_properties(address_text)',
    )
    .match({ user_id: business, archived: false })
    .gte('created_at', addedSince)
    .order('created_at')
    .order('id')
    .throwOnError();
  return data.map(knownClientOf);
}

export function knownClientOf({ id, phones: stored, notes, client_properties, ...shown }: Row): KnownClient {
  // A stored entry is a text, or an object with a `phone`.
  const listed: unknown[] = Array.isArray(stored) ? stored.map((entry) => entry?.phone ?? entry) : [];
  const given = [shown.phone, ...listed].filter((phone) => typeof phone === 'string');
  const phones = distinct(given.filter(phoneKey), phoneKey);
  const addresses = [shown.address_text, ...client_properties.map(({ address_text }) => address_text)];
  return {
    id,
    shown,
    phones,
    notes: notes ?? '',
    traits: traitsOf(shown.name ?? '', phones, [shown.email], addresses),
  };
}

const GRADES: Likeness['grade'][] = ['certain', 'likely', 'hint'];

/** Finds the client that some records are most like. */
export function matcherOf(clients: readonly KnownClient[]): (records: ClientRecord[]) => Match | null {
  const find = finderOf(clients);
  return (records) => {
    const candidates = records
      .map(traitsOfRecord)
      .flatMap((traits) =>
        find(traits).map((client) => ({ client, likeness: likenessOf(traits, client.traits) })),
      )
      .filter(({ likeness }) => likeness.grade !== 'none')
      .toSorted(
        ({ likeness: a }, { likeness: b }) =>
          GRADES.indexOf(a.grade) - GRADES.indexOf(b.grade) || b.shared.length - a.shared.length,
      );
    const [best, second] = distinct(candidates, ({ client }) => client);
    if (!best) return null;
    if (best.likeness.grade !== 'certain') return { ...best, standing: 'possible' };
    return { ...best, standing: second?.likeness.grade === 'certain' ? 'one of several' : 'certain' };
  };
}

import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { dataOf } from '@/core/net';

/** A visit for which a series had no place in its new rhythm, though somebody had given it something of its own. */
export interface GoneVisit {
  id: string;
  clientId: string;
  client: string;
  day: string;
  /** Its note, or else its work and price. */
  own: string;
}

export const toGoneVisit = ({ about, facts }: { about: string; facts: Json }): GoneVisit => ({
  id: about,
  ...(facts as unknown as Omit<GoneVisit, 'id'>),
});

/** The bell never lists it again. */
export const putGoneVisitAside = (id: string): Promise<unknown> =>
  dataOf(getClient().from('notices').delete().eq('kind', 'visit').eq('about', id));

import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { amountText } from '@/core/money';
import { dataOf } from '@/core/net';

/** A visit that was dropped when its series changed its rhythm, although it had a note or price of its own. */
export interface GoneVisit {
  id: string;
  clientId: string;
  client: string;
  day: string;
  /** Its note, or else its work and price. */
  own: string;
}

export function toGoneVisit({ about, facts }: { about: string; facts: Json }): GoneVisit {
  const { price, ...visit } = facts as unknown as Omit<GoneVisit, 'id'> & { price: number | null };
  const own = [visit.own, price && amountText(price)].filter(Boolean).join(', ');
  return { ...visit, id: about, own };
}

/** A payment that came online and didn't pay its invoice, which had just been changed, voided or paid. */
export interface StrayPayment {
  id: string;
  clientId: string | null;
  client: string | null;
  cents: number;
}

export const toStrayPayment = ({ about, facts }: { about: string; facts: Json }): StrayPayment => ({
  ...(facts as unknown as Omit<StrayPayment, 'id'>),
  id: about,
});

/** Deletes the notice, so that the bell doesn't list it again. */
export const putNoticeAside = (id: string): Promise<unknown> =>
  dataOf(getClient().from('notices').delete().eq('about', id));

/** For when somebody has told these clients in another way. The notices disappear from every member's bell. */
export const putLostNoticesAside = (jobIds: string[]): Promise<unknown> =>
  dataOf(getClient().rpc('put_lost_notices_aside', { p_job_ids: jobIds }));

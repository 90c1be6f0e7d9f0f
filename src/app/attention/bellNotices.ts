import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { amountText } from '@/core/money';
import { dataOf } from '@/core/net';

/**
 * A visit that was removed when its series got a new frequency. It had something that the other visits lack, such as a
 * note.
 */
export interface GoneVisit {
  id: string;
  clientId: string;
  client: string;
  day: string;
  /** The visit's note, or its service and price if it has no note. */
  own: string;
}

export function toGoneVisit({ about, facts }: { about: string; facts: Json }): GoneVisit {
  const { price, ...visit } = facts as unknown as Omit<GoneVisit, 'id'> & { price: number | null };
  const own = [visit.own, price && amountText(price)].filter(Boolean).join(', ');
  return { ...visit, id: about, own };
}

/** A client's online payment that didn't pay its invoice: the invoice had been changed, voided or paid. */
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

/** Removes these visits from every member's bell, such as when the clients were told in another way. */
export const putLostNoticesAside = (jobIds: string[]): Promise<unknown> =>
  dataOf(getClient().rpc('put_lost_notices_aside', { p_job_ids: jobIds }));

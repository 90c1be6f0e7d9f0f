import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { amountText } from '@/core/money';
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

/** The bell never lists it again. */
export const putNoticeAside = (id: string): Promise<unknown> =>
  dataOf(getClient().from('notices').delete().eq('about', id));

/** Somebody has told these clients by another road. The bell lists the notices no more, for anybody. */
export const putLostNoticesAside = (jobIds: string[]): Promise<unknown> =>
  dataOf(getClient().rpc('put_lost_notices_aside', { p_job_ids: jobIds }));

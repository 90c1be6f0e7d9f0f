import { createHmac } from 'node:crypto';
import { addressOf } from '../../addresses.ts';
import { outsideKey, type RegionKeys } from '../../keys.ts';
import type { Region } from '../../region.ts';
import { newId, nowInSeconds } from './ledger.ts';

export interface CardEvent {
  object: 'event';
  id: string;
  type: string;
  created: number;
  /** Only for events on a connected account. */
  account?: string;
  data: { object: object };
}

export const webhookSecret = (region: Region, keys: RegionKeys, of: 'platform' | 'accounts' = 'platform') =>
  `whsec_${outsideKey(`card-events-${of}`, region, keys)}`;

export type Events = ReturnType<typeof createEvents>;

/** The processor's signed events to a region's webhook. */
export function createEvents(region: Region, keys: RegionKeys) {
  const all: CardEvent[] = [];
  let isHeld = false;
  let lastDelivery: Promise<unknown> | undefined;

  /** Returns the webhook's status, or null without an answer. An event that failed isn't sent again by itself. */
  async function deliver(event: CardEvent): Promise<number | null> {
    const [body, at] = [JSON.stringify(event), nowInSeconds()];
    const secret = webhookSecret(region, keys, event.account ? 'accounts' : 'platform');
    const signature = createHmac('sha256', secret).update(`${at}.${body}`).digest('hex');
    const request = { method: 'POST', headers: { 'stripe-signature': `t=${at},v1=${signature}` }, body };
    const response = await fetch(`${addressOf(region)}/functions/v1/stripe-webhook`, request).catch(
      () => null,
    );
    return response?.status ?? null;
  }

  return {
    /** Oldest first, including events that were held. */
    list: (): readonly CardEvent[] => all,
    deliver,
    delivered: () => lastDelivery,
    /** While held, new events are listed but not sent. Then `deliver` can send them late, twice or out of order. */
    hold(hold = true): void {
      isHeld = hold;
    },
    async send(type: string, object: object, account?: string): Promise<void> {
      const event: CardEvent = {
        object: 'event',
        id: newId('evt'),
        type,
        created: nowInSeconds(),
        account,
        data: { object },
      };
      all.push(event);
      if (!isHeld) await (lastDelivery = deliver(event));
    },
  };
}

import { randomUUID } from 'node:crypto';
import { Webhook } from 'standardwebhooks';
import { outsideKey, type RegionKeys } from '../keys.ts';
import type { Region, RegionSetup } from '../region.ts';

/** The signing secret of one of our webhooks. */
export const secretOf = (events: 'mail events' | 'receipt mails', region: Region, keys: RegionKeys) =>
  `whsec_${Buffer.from(outsideKey(events, region, keys), 'base64url').toString('base64')}`;

/** Sends a signed event of the mail service to one of our functions. */
export function sendMailEvent(
  { region, keys, url }: RegionSetup,
  events: Parameters<typeof secretOf>[0],
  name: string,
  event: object,
): Promise<Response> {
  const [id, now] = [`msg_${randomUUID()}`, new Date()];
  const body = JSON.stringify({ created_at: now, ...event });
  const headers = {
    'content-type': 'application/json',
    'svix-id': id,
    'svix-timestamp': String(Math.floor(now.getTime() / 1000)),
    'svix-signature': new Webhook(secretOf(events, region, keys)).sign(id, now, body),
  };
  return fetch(`${url}/functions/v1/${name}`, { method: 'POST', headers, body });
}

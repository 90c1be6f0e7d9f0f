import { setupLinkToOffer } from '../cards/setup.ts';
import type { Post } from './clientMail.ts';

/** The last sentence of e-mails about visits and with invoices, for clients whom AutoPay is offered. */
export async function autopayOffer(post: Post, clientId: string): Promise<string | null> {
  const url = await setupLinkToOffer(post, clientId);
  return (
    url && `Set up AutoPay once, and each visit or monthly bill is paid automatically afterwards: ${url}`
  );
}

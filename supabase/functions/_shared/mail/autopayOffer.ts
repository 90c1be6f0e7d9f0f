import { setupLinkToOffer } from '../cards/setup.ts';
import type { MailContext } from './clientMail.ts';
import { type Block, sentenceWithLink } from './letter.ts';
import type { VisitToTell } from './notices.ts';

/** The sentence with which e-mails offer AutoPay. Null for clients who get no offer. */
export async function autopayOffer(post: MailContext, clientId: string): Promise<Block | null> {
  const url = await setupLinkToOffer(post, clientId);
  const sentence =
    'Set up AutoPay once, and we can charge your card or bank account after each visit or monthly bill';
  return url ? sentenceWithLink(sentence, 'Set up AutoPay', url) : null;
}

/** Null for a visit that only prepares a quote: the client hasn't ordered the work yet. */
export const autopayOfferWithVisit = async (
  post: MailContext,
  { client_id, is_for_quote }: VisitToTell,
): Promise<Block | null> => (is_for_quote ? null : autopayOffer(post, client_id));

import type { Row } from '../database.ts';
import { toCents } from '../money.ts';
import { payUrlOf, viewUrlOf } from './links.ts';
import { type PaymentContext, hasProcessor } from './processor.ts';
import { setupLinkToOffer } from './setup.ts';
import { merchantOf, whyNotOnline, whyNotOwed } from './terms.ts';

/** Where the client reads a document, pays it and sets up AutoPay. A link that doesn't apply is an empty text. */
export async function invoiceLinks(cards: PaymentContext, invoice: Row<'invoices'>) {
  const { server, env } = cards;
  const token = invoice.share_token;
  const viewUrl = token ? viewUrlOf(env, token) : '';
  const none = { payUrl: '', setupUrl: '', viewUrl };
  if (!hasProcessor(env) || whyNotOwed(invoice)) return none;

  const setupUrl = invoice.client_id && (await setupLinkToOffer(cards, invoice.client_id));
  // If there is a `setupUrl`, the business takes payments online.
  if (!setupUrl && whyNotOnline(await merchantOf(server, invoice.user_id))) return none;
  return {
    payUrl: token && toCents(invoice.total_amount) > 0 ? payUrlOf(env, token) : '',
    setupUrl: setupUrl || '',
    viewUrl,
  };
}

import { z } from 'zod';
import { type Handler, isRefusal, Refusal } from '../_shared/answer.ts';
import { autopayPageUrl, viewUrlOf } from '../_shared/cards/links.ts';
import { openPayPage } from '../_shared/cards/payPage.ts';
import { type PaymentContext, PROCESSOR_MS } from '../_shared/cards/processor.ts';
import { openSetupPage } from '../_shared/cards/setup.ts';
import { serverClient } from '../_shared/clients.ts';
import { recordsByToken } from '../_shared/documents/records.ts';

/**
 * Redirects a client from a pay link or an AutoPay link to the card processor's page. Nobody signs in: the link's token
 * is enough.
 */
export const handler: Handler = async (request, env) => {
  const { pathname, searchParams } = new URL(request.url);
  const cards = { server: serverClient(env), env, deadline: AbortSignal.timeout(PROCESSOR_MS) };
  const token = searchParams.get('t') ?? '';
  if (pathname.endsWith('/pay')) return pay(cards, token);
  if (pathname.endsWith('/setup')) return setUp(cards, token, searchParams.get('by') === 'card');
  return new Response(null, { status: 404 });
};

async function pay(cards: PaymentContext, token: string): Promise<Response> {
  const records = await recordsByToken(cards.server, token);
  // The fallback: the invoice's page shows its status and the other ways to pay, or that the link isn't valid.
  const viewUrl = viewUrlOf(cards.env, token);
  if (!records) return goTo(viewUrl);
  try {
    return goTo(await openPayPage(cards, records.invoice));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return goTo(viewUrl);
  }
}

async function setUp(cards: PaymentContext, token: string, byCard: boolean): Promise<Response> {
  try {
    return goTo(await openSetupPage(cards, token, { byCard }));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const outcome = isRefusal(error, 'setup_link_expired') ? 'link_closed' : 'unavailable';
    return goTo(autopayPageUrl(cards.env, outcome, await checkHasPortal(cards, token)));
  }
}

/** Whether the client of an AutoPay link can sign in on our site. */
async function checkHasPortal({ server }: PaymentContext, linkId: string): Promise<boolean> {
  if (!z.guid().safeParse(linkId).success) return false;
  // Starts at the link: a query on `clients` would read all clients of the region for a made-up link.
  const { data } = await server
    .from('setup_links')
    .select('clients(has_portal)')
    .eq('id', linkId)
    .maybeSingle()
    .throwOnError();
  return !!data?.clients.has_portal;
}

const goTo = (location: string) =>
  new Response(null, { status: 303, headers: { location, 'cache-control': 'no-store' } });

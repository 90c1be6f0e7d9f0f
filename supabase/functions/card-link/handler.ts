import { type Handler, isRefusal, Refusal } from '../_shared/answer.ts';
import { viewUrlOf } from '../_shared/cards/links.ts';
import { openPayPage } from '../_shared/cards/payPage.ts';
import type { Cards } from '../_shared/cards/processor.ts';
import { openSetupPage } from '../_shared/cards/setup.ts';
import { REFUSALS } from '../_shared/cards/wire.ts';
import { serverClient } from '../_shared/clients.ts';
import { recordsByToken } from '../_shared/documents/records.ts';

/** Leads a client from a pay link or an AutoPay link to the card processor's page. The link's token is the right. */
export const handler: Handler = async (request, env) => {
  const { pathname, searchParams } = new URL(request.url);
  const cards = { server: serverClient(env), env };
  const token = searchParams.get('t') ?? '';
  if (pathname.endsWith('/pay')) return pay(cards, token);
  if (pathname.endsWith('/setup')) return setUp(cards, token, searchParams.get('by') === 'card');
  if (pathname.endsWith('/saved'))
    return say(200, 'Thank you. Your AutoPay details are saved, and you can close this page.');
  return say(404, NOT_VALID);
};

const NOT_VALID = 'This link is not valid.';

async function pay(cards: Cards, token: string): Promise<Response> {
  const records = await recordsByToken(cards.server, token);
  if (!records) return say(404, NOT_VALID);
  try {
    return goTo(await openPayPage(cards, records.invoice));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    // The invoice's own page shows how it stands, and the other ways to pay.
    return goTo(viewUrlOf(cards.env, token));
  }
}

async function setUp(cards: Cards, token: string, byCard: boolean): Promise<Response> {
  try {
    return goTo(await openSetupPage(cards, token, { byCard }));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    if (isRefusal(error, 'setup_link_expired')) return say(410, REFUSALS.setup_link_expired);
    return say(503, "AutoPay can't be set up at the moment. Try again later, or ask the business.");
  }
}

const goTo = (location: string) =>
  new Response(null, { status: 303, headers: { location, 'cache-control': 'no-store' } });

/** The hosted service lets no function serve HTML. */
const say = (status: number, text: string) =>
  new Response(text, { status, headers: { 'content-type': 'text/plain; charset=utf-8' } });

import { Refusal } from '../_shared/answer.ts';
import { beginSetup, returnUrlOf, setupHandler, setupRefusal } from '../_shared/cards/accountSetup.ts';
import { type AccountLinkAnswer, LINKING_COUNTRIES } from '../_shared/cards/accountWire.ts';

/** `/init`: the address at which the owner lets us use an account that they have. `mobile-redirect` stores it. */
export const handler = setupHandler(async (cards, merchant, request) => {
  if (!new URL(request.url).pathname.endsWith('/init')) throw new Refusal('invalid_request');
  if (!LINKING_COUNTRIES.includes(merchant.country!)) throw setupRefusal('oauth_unavailable_us');
  const [host, client_id] = [cards.env('CARDS_CONNECT_URL'), cards.env('CARDS_CLIENT_ID')];
  if (!host || !client_id) throw setupRefusal('not_configured');
  const query = new URLSearchParams({
    client_id,
    response_type: 'code',
    scope: 'read_write',
    redirect_uri: returnUrlOf(cards.env),
    state: await beginSetup(cards, merchant, 'linking', request),
  });
  return { success: true, url: `${host}/oauth/authorize?${query}` } satisfies AccountLinkAnswer;
});

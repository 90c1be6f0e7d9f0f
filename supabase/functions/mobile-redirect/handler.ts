import { z } from 'zod';
import type { Env, Handler } from '../_shared/answer.ts';
import { syncAccount } from '../_shared/cards/account.ts';
import type { AccountSetup } from '../_shared/cards/accountSetup.ts';
import { type AccountRefusalCode, STRIPE_RETURN_LINK } from '../_shared/cards/accountWire.ts';
import { type PaymentContext, PROCESSOR_MS, processorOf } from '../_shared/cards/processor.ts';
import { merchantOf } from '../_shared/cards/terms.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import { landingOf } from '../_shared/site.ts';

const LINKING_MS = 60 * 60_000;

/** Passed to the app in the link's query. */
type Outcome = { error: AccountRefusalCode } | { result: string } | null;

const SETUP_FAILED: Outcome = { error: 'setup_failed' };

/** The processor's pages redirect the owner's browser here. Finishes a setup, and redirects back to the app. */
export const handler: Handler = async (request, env) => {
  const query = new URL(request.url).searchParams;
  // The owner comes from buying text messages. There is nothing to finish here: the processor reports any payment.
  if (query.has('pack')) return backToApp(env, false);

  const cards = { server: serverClient(env), env, deadline: AbortSignal.timeout(PROCESSOR_MS) };
  const setup = await takeSetup(cards.server, query.get('state'));
  const outcome = await finish(cards, setup, query).catch((error: Error) => {
    // Doesn't log the error's message, which may quote the code that gives access to the account.
    console.error(`An account could not be linked: ${error.constructor.name}`);
    return SETUP_FAILED;
  });
  return backToApp(env, !!setup?.is_from_site, outcome);
};

function backToApp(env: Env, isFromSite: boolean, outcome: Outcome = null): Response {
  const landing = landingOf(env, isFromSite, STRIPE_RETURN_LINK);
  const location = outcome ? `${landing}?${new URLSearchParams(outcome)}` : landing;
  return new Response(null, { status: 303, headers: { location } });
}

async function takeSetup(server: Server, state: string | null): Promise<AccountSetup | null> {
  if (!z.guid().safeParse(state).success) return null;
  const take = server.from('account_setups').delete().eq('id', state!).select();
  return (await take.maybeSingle().throwOnError()).data;
}

async function finish(
  cards: PaymentContext,
  setup: AccountSetup | null,
  query: URLSearchParams,
): Promise<Outcome> {
  if (query.has('error'))
    return query.get('error') === 'access_denied' ? { error: 'access_denied' } : SETUP_FAILED;
  if (!setup) return SETUP_FAILED;
  if (setup.via === 'linking') return link(cards, setup, query.get('code'));

  // Updates the profile, which the app reads next. If this fails, the processor's event does it a little later.
  const { stripe_account_id } = await merchantOf(cards.server, setup.user_id);
  if (stripe_account_id) await syncAccount(cards, stripe_account_id).catch(() => {});
  return null;
}

/**
 * Stores the account without linking it, as somebody else than the owner may have agreed in this browser. It is linked
 * when the owner who began the setup sends the `result` back.
 */
async function link(cards: PaymentContext, setup: AccountSetup, code: string | null): Promise<Outcome> {
  if (!code || Date.now() - Date.parse(setup.created_at) > LINKING_MS) return SETUP_FAILED;
  const grant = await processorOf(cards).oauth.token({ grant_type: 'authorization_code', code });
  const linked = { user_id: setup.user_id, via: 'linked', stripe_account_id: grant.stripe_user_id! };
  const insert = cards.server.from('account_setups').insert(linked).select('id');
  return { result: (await insert.single().throwOnError()).data.id };
}

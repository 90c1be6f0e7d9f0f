import type { SupabaseClient } from '@supabase/supabase-js';
import { z } from 'zod';
import type { Env, Handler } from '../_shared/answer.ts';
import { platformOf, readAccount, requestBankDebits, syncAccount } from '../_shared/cards/account.ts';
import type { AccountSetup } from '../_shared/cards/accountSetup.ts';
import { type AccountRefusalCode, STRIPE_RETURN_LINK } from '../_shared/cards/accountWire.ts';
import { type Cards, PROCESSOR_MS, processorOf } from '../_shared/cards/processor.ts';
import { merchantOf } from '../_shared/cards/terms.ts';
import { serverClient } from '../_shared/clients.ts';
import { landingOf } from '../_shared/site.ts';

/** Whoever finishes a linking decides where the business's money goes. */
const LINKING_MS = 60 * 60_000;

type Failure = AccountRefusalCode | null;

/** Where the processor's pages send the owner's browser. Finishes a setup, and leads back into the app. */
export const handler: Handler = async (request, env) => {
  const query = new URL(request.url).searchParams;
  // The checkout of text credits leaves nothing to finish: the processor's event credits them.
  if (query.has('pack')) return backToApp(env, query.get('pack') === 'site');

  const cards = { server: serverClient(env), env, deadline: AbortSignal.timeout(PROCESSOR_MS) };
  const setup = await takeSetup(cards.server, query.get('state'));
  const failure = await finish(cards, setup, query).catch((error: Error) => {
    // Not its message, which may quote the code that grants the account.
    console.error(`An account could not be linked: ${error.constructor.name}`);
    return 'setup_failed' as const;
  });
  return backToApp(env, !!setup?.is_from_site, failure);
};

function backToApp(env: Env, isFromSite: boolean, failure: Failure = null): Response {
  const landing = landingOf(env, isFromSite, STRIPE_RETURN_LINK);
  const location = failure ? `${landing}?error=${failure}` : landing;
  return new Response(null, { status: 303, headers: { location } });
}

async function takeSetup(server: SupabaseClient, state: string | null): Promise<AccountSetup | null> {
  if (!z.guid().safeParse(state).success) return null;
  const take = server.from('account_setups').delete().eq('id', state).select();
  return (await take.maybeSingle().throwOnError()).data;
}

async function finish(cards: Cards, setup: AccountSetup | null, query: URLSearchParams): Promise<Failure> {
  if (query.has('error')) return query.get('error') === 'access_denied' ? 'access_denied' : 'setup_failed';
  if (!setup) return 'setup_failed';
  if (setup.via === 'linking') return link(cards, setup, query.get('code'));

  // The app reads the profile next. Should this fail, the processor's event brings the same a little later.
  const { stripe_account_id } = await merchantOf(cards.server, setup.user_id);
  if (stripe_account_id) await syncAccount(cards, stripe_account_id).catch(() => {});
  return null;
}

async function link(cards: Cards, setup: AccountSetup, code: string | null): Promise<Failure> {
  if (!code || Date.now() - Date.parse(setup.created_at) > LINKING_MS) return 'setup_failed';
  const [merchant, grant] = await Promise.all([
    merchantOf(cards.server, setup.user_id),
    processorOf(cards).oauth.token({ grant_type: 'authorization_code', code }),
  ]);
  const stripe_account_id = grant.stripe_user_id!;
  const { country, columns } = await readAccount(cards, stripe_account_id);
  if (country !== merchant.country) return 'country_mismatch';
  const { error } = await cards.server
    .from('profiles')
    .update({ ...columns, stripe_account_id, stripe_platform: platformOf(merchant) })
    .eq('id', merchant.id);
  if (error) return 'account_save_failed';
  // Cards work without them.
  await requestBankDebits(cards, merchant, stripe_account_id).catch((failure: Error) =>
    console.error(`Bank debits could not be requested: ${failure.message}`),
  );
  return null;
}

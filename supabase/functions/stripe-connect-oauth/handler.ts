import { z } from 'zod';
import { bodyOf, Refusal } from '../_shared/answer.ts';
import { platformOf, fetchAccount, requestBankDebits } from '../_shared/cards/account.ts';
import {
  type AccountSetup,
  beginAccountSetup,
  returnUrlOf,
  setupHandler,
  setupRefusal,
} from '../_shared/cards/accountSetup.ts';
import {
  type AccountLinkAnswer,
  LINKING_COUNTRIES,
  type LinkingCompleteRequest,
} from '../_shared/cards/accountWire.ts';
import type { PaymentContext } from '../_shared/cards/processor.ts';
import type { Merchant } from '../_shared/cards/terms.ts';

// An owner links an existing account in three steps. First, /init returns the processor's page, where the account's
// holder agrees. Then the processor sends the holder's browser to `mobile-redirect`, which gives it a `result`. Last,
// the app sends this `result` to /complete, which takes it only from the owner who called /init. So nobody links
// somebody else's account.

const RESULT_MS = 10 * 60_000;

const CompleteRequest = z.object({ result: z.guid() }) satisfies z.ZodType<LinkingCompleteRequest>;

export const handler = setupHandler(async (cards, merchant, request) => {
  const action = new URL(request.url).pathname.split('/').at(-1);
  if (action === 'init') return init(cards, merchant, request);
  if (action === 'complete') return complete(cards, merchant, request);
  throw new Refusal('invalid_request');
});

async function init(cards: PaymentContext, merchant: Merchant, request: Request) {
  if (!LINKING_COUNTRIES.includes(merchant.country!)) throw setupRefusal('oauth_unavailable_us');
  const [host, client_id] = [cards.env('CARDS_CONNECT_URL'), cards.env('CARDS_CLIENT_ID')];
  if (!host || !client_id) throw setupRefusal('not_configured');
  const query = new URLSearchParams({
    client_id,
    response_type: 'code',
    scope: 'read_write',
    redirect_uri: returnUrlOf(cards.env),
    state: await beginAccountSetup(cards, merchant, 'linking', request),
  });
  return { success: true, url: `${host}/oauth/authorize?${query}` } satisfies AccountLinkAnswer;
}

async function complete(cards: PaymentContext, merchant: Merchant, request: Request) {
  const { result } = await bodyOf(request, CompleteRequest);
  // The row stays, as the app asks again if our answer is lost.
  const read = cards.server
    .from('account_setups')
    .select()
    .match({ id: result, user_id: merchant.id, via: 'linked' })
    .gt('created_at', new Date(Date.now() - RESULT_MS).toISOString());
  const linked: AccountSetup | null = (await read.maybeSingle().throwOnError()).data;
  if (!linked) throw setupRefusal('setup_failed');

  const stripe_account_id = linked.stripe_account_id!;
  const { country, columns } = await fetchAccount(cards, stripe_account_id);
  if (country !== merchant.country) throw setupRefusal('country_mismatch');
  const { error } = await cards.server
    .from('profiles')
    .update({ ...columns, stripe_account_id, stripe_platform: platformOf(merchant) })
    .eq('id', merchant.id);
  if (error) throw setupRefusal('account_save_failed');
  // Cards work without bank debits.
  await requestBankDebits(cards, merchant, stripe_account_id).catch((failure: Error) =>
    console.error(`Bank debits could not be requested: ${failure.message}`),
  );
  return { success: true } as const;
}

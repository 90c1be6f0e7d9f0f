import { type Env, type Handler, Refusal } from '../answer.ts';
import { callerId, serverClient } from '../clients.ts';
import { normalizeBusinessCountry } from '../country.ts';
import type { Row } from '../database.ts';
import { limit } from '../limits.ts';
import { isFromSite } from '../site.ts';
import { ownedMerchant } from './account.ts';
import { type AccountRefusalCode, type AccountRefused, RETURN_PATH } from './accountWire.ts';
import { type PaymentContext, hasProcessor, PROCESSOR_MS, refuseProcessorError } from './processor.ts';
import type { Merchant } from './terms.ts';

// What the three ways to set up an account share: in the app, on the processor's pages, and by linking one.

export type AccountSetup = Row<'account_setups'>;

/** Has no text: the app has one for each code. */
export const setupRefusal = (code: AccountRefusalCode) => new Refusal(code);

export const returnUrlOf = (env: Env): string => env('SUPABASE_URL') + RETURN_PATH;

/** A function for the owner of a business in a country where we take cards. */
export const setupHandler =
  (
    work: (cards: PaymentContext, merchant: Merchant, request: Request) => Promise<{ success: true }>,
  ): Handler =>
  async (request, env) => {
    const server = serverClient(env);
    const caller = await callerId(request, server);
    if (!caller) throw setupRefusal('unauthorized');
    const merchant = await ownedMerchant(server, caller);
    if (!merchant) throw setupRefusal('owner_required');
    if (!hasProcessor(env)) throw setupRefusal('not_configured');
    const { country } = merchant;
    if (!normalizeBusinessCountry(country)) {
      const refused: AccountRefused = { success: false, code: 'unsupported_country', country };
      return Response.json(refused, { status: 400 });
    }
    await limit(server, { kind: 'account_setup', subject: merchant.id, most: 120, minutes: 60 });
    const cards = { server, env, deadline: AbortSignal.timeout(PROCESSOR_MS) };
    try {
      return Response.json(await work(cards, merchant, request).catch(refuseProcessorError));
    } catch (error) {
      // Replaces the processor's refusals, whose texts are about payments.
      const isProcessors = error instanceof Refusal && error.text;
      throw isProcessors ? setupRefusal('setup_failed') : error;
    }
  };

/** Records that the owner goes to the processor's pages. Returns the `state` that `mobile-redirect` must get back. */
export async function beginAccountSetup(
  { server, env }: PaymentContext,
  { id: user_id }: Merchant,
  via: 'hosted' | 'linking',
  request: Request,
): Promise<string> {
  const is_from_site = isFromSite(request, env);
  const dayAgo = new Date(Date.now() - 24 * 3600_000).toISOString();
  await server.from('account_setups').delete().match({ user_id }).lt('created_at', dayAgo).throwOnError();
  const insert = server.from('account_setups').insert({ user_id, via, is_from_site });
  return (await insert.select('id').single().throwOnError()).data.id;
}

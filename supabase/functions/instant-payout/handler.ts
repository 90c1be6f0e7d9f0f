import { z } from 'zod';
import { bodyOf, type Env, type Handler, Refusal } from '../_shared/answer.ts';
import { ownedMerchant } from '../_shared/cards/account.ts';
import type { PayoutAnswer, PayoutQuoteAnswer, PayoutRequest } from '../_shared/cards/accountWire.ts';
import { PROCESSOR_MS } from '../_shared/cards/processor.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { currentOffer } from './offer.ts';
import { payOut } from './payOut.ts';

const Body = z.object({
  amount: z.number(),
  currency: z.string().max(3),
  destination: z.string().max(255),
  requestId: z.guid(),
}) satisfies z.ZodType<PayoutRequest>;

/** `/quote`: what the owner can pay out at once. `/create`: pays it out. */
export const handler: Handler = async (request, env) => {
  try {
    const answer = await serve(request, env);
    return Response.json(answer, { status: answer.success ? 200 : 400 });
  } catch (error) {
    if (error instanceof Refusal) {
      return Response.json({ success: false, code: error.code, message: error.text }, { status: 400 });
    }
    // The app takes the usual "internal_error" to mean that nothing was paid, which we can't tell here.
    console.error(`An instant payout failed: ${(error as Error).message}`);
    return Response.json({ success: false, code: 'server_error' }, { status: 500 });
  }
};

async function serve(request: Request, env: Env): Promise<PayoutQuoteAnswer | PayoutAnswer> {
  const server = serverClient(env);
  const merchant = await ownedMerchant(server, await signedInCaller(request, server));
  if (!merchant) throw new Refusal('admin_required');

  const action = new URL(request.url).pathname.split('/').at(-1);
  if (action === 'create') return payOut({ server, env }, merchant, await bodyOf(request, Body));
  if (action !== 'quote') throw new Refusal('invalid_request');
  const offer = await currentOffer({ server, env, deadline: AbortSignal.timeout(PROCESSOR_MS) }, merchant);
  return offer ? { success: true, available: true, ...offer } : { success: true, available: false };
}

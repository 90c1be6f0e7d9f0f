import { z } from 'zod';
import { bodyOf } from '../_shared/answer.ts';
import { returnUrlOf } from '../_shared/cards/accountSetup.ts';
import { processorOf, refuseProcessorError } from '../_shared/cards/processor.ts';
import { limit } from '../_shared/limits.ts';
import { isFromSite } from '../_shared/site.ts';
import { creditPack, packOffer } from '../_shared/sms/packs.ts';
import { smsRefusal, type TextingCaller, textingHandler } from '../_shared/sms/texting.ts';

const Question = z.discriminatedUnion('action', [
  z.object({ action: z.literal('checkout') }),
  z.object({ action: z.literal('outcome'), pack: z.guid() }),
]);

export const handler = textingHandler(async (request, caller) => {
  const question = await bodyOf(request, Question);
  if (!caller.isOwner) throw smsRefusal('forbidden');
  if (question.action === 'outcome') return { outcome: await outcomeOf(question.pack, caller) };
  return openCheckout(caller, isFromSite(request, caller.env));
});

async function openCheckout(caller: TextingCaller, fromSite: boolean) {
  const { server, env, business } = caller;
  if (business.sender?.step !== 'approved') throw smsRefusal('no_sender');
  const offer = packOffer(env, business.country);
  if (!offer) throw smsRefusal('not_configured');
  await limit(server, { kind: 'sms_pack', subject: business.id, most: 10, minutes: 60 });

  const { credits, currency, amount_cents: unit_amount } = offer;
  const name = `${credits} SMS credits`;
  const back = fromSite ? `${env('SITE_URL')}/account/texts` : `${returnUrlOf(env)}?pack`;
  const page = await processorOf(caller)
    .checkout.sessions.create({
      mode: 'payment',
      allowed_payment_method_types: ['card'],
      line_items: [{ quantity: 1, price_data: { currency, unit_amount, product_data: { name } } }],
      payment_intent_data: { description: name, metadata: { business_id: business.id } },
      success_url: back,
      cancel_url: back,
    })
    .catch(refuseProcessorError);
  const { data: pack } = await server
    .from('sms_packs')
    .insert({ ...offer, user_id: business.id, checkout_id: page.id })
    .select('id')
    .single()
    .throwOnError();
  return { url: page.url, pack: pack.id };
}

/** The processor's event also credits a pack, but it can come after the buyer is back. */
async function outcomeOf(id: string, caller: TextingCaller) {
  const read = caller.server
    .from('sms_packs')
    .select('checkout_id')
    .match({ id, user_id: caller.business.id });
  const { data: pack } = await read.maybeSingle().throwOnError();
  if (!pack) throw smsRefusal('bad_request');
  return creditPack(caller, pack.checkout_id).catch(refuseProcessorError);
}

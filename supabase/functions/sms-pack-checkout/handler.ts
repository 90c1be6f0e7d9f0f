import { z } from 'zod';
import { bodyOf } from '../_shared/answer.ts';
import { returnUrlOf } from '../_shared/cards/accountSetup.ts';
import { processorOf, refuseUnreachable } from '../_shared/cards/processor.ts';
import { limit } from '../_shared/limits.ts';
import { isFromSite } from '../_shared/site.ts';
import { packOffer } from '../_shared/sms/packs.ts';
import { smsRefusal, textingHandler } from '../_shared/sms/texting.ts';

/** Opens the card processor's page on which the owner buys a pack of credits. `stripe-webhook` credits it. */
export const handler = textingHandler(async (request, caller) => {
  const { server, env, business } = caller;
  await bodyOf(request, z.object({ action: z.literal('checkout') }));
  if (!caller.isOwner) throw smsRefusal('forbidden');
  if (business.sender?.step !== 'approved') throw smsRefusal('no_sender');
  const offer = packOffer(env, business.country);
  if (!offer) throw smsRefusal('not_configured');
  await limit(server, { kind: 'sms_pack', subject: business.id, most: 10, minutes: 60 });

  const { credits, currency, amount_cents: unit_amount } = offer;
  const name = `${credits} SMS credits`;
  const back = `${returnUrlOf(env)}?pack=${isFromSite(request, env) ? 'site' : 'app'}`;
  const page = await processorOf(caller)
    .checkout.sessions.create({
      mode: 'payment',
      allowed_payment_method_types: ['card'],
      line_items: [{ quantity: 1, price_data: { currency, unit_amount, product_data: { name } } }],
      payment_intent_data: { description: name, metadata: { business_id: business.id } },
      success_url: back,
      cancel_url: back,
    })
    .catch(refuseUnreachable);
  await server
    .from('sms_packs')
    .insert({ ...offer, user_id: business.id, checkout_id: page.id })
    .throwOnError();
  return { url: page.url };
});

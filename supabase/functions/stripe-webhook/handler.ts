import Stripe from 'stripe';
import { type Env, type Handler, Refusal, textOf } from '../_shared/answer.ts';
import { refreshPayment } from '../_shared/cards/payments.ts';
import type { Cards } from '../_shared/cards/processor.ts';
import { finishSetup } from '../_shared/cards/setup.ts';
import { serverClient } from '../_shared/clients.ts';
import { unlessSeen } from '../_shared/outsideEvents.ts';
import { creditPack } from '../_shared/sms/packs.ts';

/** Takes the card processor's events. One that isn't answered with success is sent again. */
export const handler: Handler = async (request, env) => {
  const event = await signedEvent(request, env);
  const server = serverClient(env);
  await unlessSeen(server, { provider: 'cards', event_ref: event.id }, () => take({ server, env }, event));
  return Response.json({ success: true });
};

async function signedEvent(request: Request, env: Env): Promise<Stripe.Event> {
  const secret = env('CARDS_WEBHOOK_SECRET');
  if (!secret) throw new Refusal('server_misconfigured');
  const body = await textOf(request);
  const signature = request.headers.get('stripe-signature') ?? '';
  try {
    return await Stripe.webhooks.constructEventAsync(
      body,
      signature,
      secret,
      undefined,
      Stripe.createSubtleCryptoProvider(),
    );
  } catch {
    throw new Refusal('invalid_signature');
  }
}

async function take(cards: Cards, event: Stripe.Event): Promise<void> {
  if (event.type === 'setup_intent.succeeded') {
    await finishSetup(cards, event.data.object, new Date(event.created * 1000));
  } else if (/^(payment_intent|checkout\.session)\./.test(event.type)) {
    // Events come in any order, so one only tells us to look. All regions get the events of all.
    const { id } = event.data.object as { id: string };
    const read = cards.server.from('card_payments').select().eq('intent_id', id);
    const { data: payment } = await read.maybeSingle().throwOnError();
    if (payment) await refreshPayment(cards, payment);
    else if (event.type === 'checkout.session.completed') await creditPack(cards, id);
  }
}

import Stripe from 'stripe';
import { type Env, type Handler, Refusal, textOf } from '../_shared/answer.ts';
import { importReported } from '../_shared/bank/importDue.ts';
import { forgetIfDisconnected, syncAccount } from '../_shared/cards/account.ts';
import { refreshPayment } from '../_shared/cards/payments.ts';
import { type PaymentContext, idOf } from '../_shared/cards/processor.ts';
import { refreshRefunds } from '../_shared/cards/refunds.ts';
import { endAutopayWithMandate, finishAutopaySetup } from '../_shared/cards/setup.ts';
import { serverClient } from '../_shared/clients.ts';
import { unlessSeen } from '../_shared/outsideEvents.ts';
import { creditPack } from '../_shared/sms/packs.ts';

/** Takes the card processor's events. One that isn't answered with success is sent again. */
export const handler: Handler = async (request, env) => {
  const event = await signedEvent(request, env);
  const server = serverClient(env);
  // By these names, `docs/hosting.md` finds out whether both webhooks are set up.
  const provider = event.account ? 'card_accounts' : 'cards';
  await unlessSeen(server, { provider, event_ref: event.id }, () => take({ server, env }, event));
  return Response.json({ success: true });
};

async function signedEvent(request: Request, env: Env): Promise<Stripe.Event> {
  // The platform's own events and those of its connected accounts come from two webhooks, each with its secret.
  const secrets = [env('CARDS_WEBHOOK_SECRET'), env('CARDS_CONNECT_WEBHOOK_SECRET')].filter(
    (secret) => !!secret,
  );
  if (!secrets.length) throw new Refusal('server_misconfigured');
  const body = await textOf(request);
  const signature = request.headers.get('stripe-signature') ?? '';
  const crypto = Stripe.createSubtleCryptoProvider();
  return Promise.any(
    secrets.map((secret) => Stripe.webhooks.constructEventAsync(body, signature, secret!, undefined, crypto)),
  ).catch(() => {
    throw new Refusal('invalid_signature');
  });
}

async function take(cards: PaymentContext, event: Stripe.Event): Promise<void> {
  if (event.account) {
    // Other events of a business's own account, such as its own payments, don't concern our invoices.
    if (event.type === 'account.application.deauthorized') await forgetIfDisconnected(cards, event.account);
    else if (/^(account|balance|capability|payout)\./.test(event.type))
      await syncAccount(cards, event.account);
  } else if (/^(refund\.|charge\.(refund|dispute))/.test(event.type)) {
    const intentId = idOf(
      (event.data.object as Stripe.Refund | Stripe.Dispute | Stripe.Charge).payment_intent,
    );
    if (intentId) await refreshRefunds(cards, intentId);
  } else if (event.type.startsWith('financial_connections.account.')) {
    await importAccountLines(cards, event.data.object as Stripe.FinancialConnections.Account);
  } else if (event.type === 'setup_intent.succeeded') {
    await finishAutopaySetup(cards, event.data.object, new Date(event.created * 1000));
  } else if (event.type === 'mandate.updated') {
    await endAutopayWithMandate(cards, event.data.object);
  } else if (/^(payment_intent|checkout\.session)\./.test(event.type)) {
    // Events come in any order, so each only makes us read the payment again. Each region gets the events of all
    // regions.
    const { id } = event.data.object as { id: string };
    const read = cards.server.from('card_payments').select().eq('intent_id', id);
    const { data: payment } = await read.maybeSingle().throwOnError();
    if (payment) await refreshPayment(cards, payment);
    else if (event.type === 'checkout.session.completed') await creditPack(cards, id);
  }
}

async function importAccountLines(
  cards: PaymentContext,
  { id }: Stripe.FinancialConnections.Account,
): Promise<void> {
  const read = cards.server.from('bank_feed_connections').select('user_id').eq('account_ref', id);
  const { data: linked } = await read.throwOnError();
  if (linked[0]) await importReported(cards, linked[0]);
}

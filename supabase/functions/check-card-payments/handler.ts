import type { Handler } from '../_shared/answer.ts';
import { type CardPayment, closePayment, refreshPayment } from '../_shared/cards/payments.ts';
import { serverClient } from '../_shared/clients.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';

/** The rest waits for the next minute. The processor limits the requests of one second. */
const MOST_AT_ONCE = 20;

/** Each minute, brings to an end the payments that `card_payments_to_check` lists. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const cards = { server: serverClient(env), env };
  const due = cards.server.rpc('card_payments_to_check').order('updated_at').limit(MOST_AT_ONCE);
  const payments: CardPayment[] = (await due.throwOnError()).data;
  await Promise.all(
    payments.map((payment) =>
      (payment.status === 'open' ? closePayment : refreshPayment)(cards, payment).catch(
        async (error: Error) => {
          console.error(`${payment.intent_id} could not be checked: ${error.message}`);
          // To the end of the queue, or those that keep failing would hold up all others.
          await cards.server.from('card_payments').update({ updated_at: new Date() }).eq('id', payment.id);
        },
      ),
    ),
  );
  return Response.json({ success: true });
};

import { z } from 'zod';
import { type Handler, bodyOf } from '../_shared/answer.ts';
import { type CardPayment, closePayment, refreshPayment } from '../_shared/cards/payments.ts';
import { serverClient } from '../_shared/clients.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { takeTurns } from '../_shared/turns.ts';

/** The rest waits for the next minute. */
const MOST_MS = 45_000;
/** The processor limits the requests of one second. */
const AT_ONCE = 10;

/** Of an invoice that has just changed, whose client may be looking at the page. Without one, all are looked at. */
const Body = z.object({ invoiceId: z.guid().optional() }).catch({});

/** Each minute, brings to an end the payments that `card_payments_to_check` lists. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const { invoiceId } = await bodyOf(request, Body);
  const cards = { server: serverClient(env), env };
  const turns = { server: cards.server, kind: 'card_payment', atOnce: AT_ONCE, end: Date.now() + MOST_MS };
  const due = await cards.server.rpc('card_payments_to_check', { p_invoice_id: invoiceId }).throwOnError();
  await takeTurns(turns, due.data as CardPayment[], async (payment) => {
    await (payment.status === 'open' ? closePayment : refreshPayment)(cards, payment);
  });
  return Response.json({ success: true });
};

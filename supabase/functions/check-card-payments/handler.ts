import { resumeCharge } from '../_shared/cards/charge.ts';
import { closePayment, refreshPayment } from '../_shared/cards/payments.ts';
import { isUnreachable, PROCESSOR_MS } from '../_shared/cards/processor.ts';
import { scheduled } from '../_shared/scheduled.ts';
import { NoAnswer, takeTurns } from '../_shared/turns.ts';

/** The processor limits the requests per second. */
const TURNS = { kind: 'card_payment', atOnce: 10 };

/**
 * Refreshes, resumes or closes the payments that `card_payments_to_check` lists. Runs each minute in which there are
 * any, and at once after a change that may end an open payment.
 */
export const handler = scheduled(async (run) => {
  const due = await run.server.rpc('card_payments_to_check').throwOnError();
  await takeTurns(run, TURNS, due.data, async (payment) => {
    const goOn =
      payment.status !== 'open' ? refreshPayment : payment.via === 'charge' ? resumeCharge : closePayment;
    const cards = { ...run, deadline: AbortSignal.timeout(PROCESSOR_MS) };
    await goOn(cards, payment).catch((error: Error) => {
      throw isUnreachable(error) ? new NoAnswer(error.message) : error;
    });
  });
});

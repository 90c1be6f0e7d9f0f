import { isRefusal } from '../_shared/answer.ts';
import {
  beginPayment,
  makeWayForPayment,
  runningPayment,
  statusOfIntent,
} from '../_shared/cards/payments.ts';
import {
  type PaymentContext,
  processorOf,
  refusal,
  refuseProcessorError,
} from '../_shared/cards/processor.ts';
import {
  type Merchant,
  paymentTerms,
  refuseIfAny,
  whyNotOnline,
  whyNotOwed,
} from '../_shared/cards/terms.ts';
import type { Row } from '../_shared/database.ts';
import { limit } from '../_shared/limits.ts';

/**
 * Returns the secret with which a phone's payment sheet collects the invoice's present total. The app doesn't report
 * when the sheet is closed, so the payment stays open for a while. Paying in another way cancels it.
 */
export async function openSheet(
  cards: PaymentContext,
  invoice: Row<'invoices'>,
  merchant: Merchant,
): Promise<string> {
  refuseIfAny(invoice.status === 'processing' ? 'race_condition' : whyNotOwed(invoice));
  refuseIfAny(whyNotOnline(merchant) ?? (merchant.card_payments_disabled ? 'card_payments_disabled' : null));
  // If two phones start at once, the second try finds the other phone's payment.
  for (let tries = 0; tries < 2; tries++) {
    const secret = await findOrOpen(cards, invoice, merchant).catch(refuseProcessorError);
    if (secret) return secret;
  }
  throw refusal('checkout_active');
}

async function findOrOpen(
  cards: PaymentContext,
  invoice: Row<'invoices'>,
  merchant: Merchant,
): Promise<string | null> {
  const { paymentIntents } = processorOf(cards);
  const terms = await paymentTerms(cards.server, invoice, merchant, ['card']);
  const { amount, currency, routing, uses_credit } = terms;

  const running = await runningPayment(cards, invoice.id);
  if (running?.via === 'sheet' && running.amount_cents === amount) {
    const open = await paymentIntents.retrieve(running.intent_id);
    if (statusOfIntent(open, 'sheet') === 'open') {
      // Payments of abandoned sheets are cancelled, so mark this one as in use.
      await cards.server
        .from('card_payments')
        .update({ updated_at: new Date() })
        .eq('id', running.id)
        .throwOnError();
      return open.client_secret;
    }
  }
  refuseIfAny(await makeWayForPayment(cards, running));

  await limit(cards.server, { kind: 'sheet', subject: invoice.id, most: 30, minutes: 60 }).catch(
    (error: unknown) => {
      throw isRefusal(error, 'rate_limit') ? refusal('too_many_tries') : error;
    },
  );
  const intent = await paymentIntents.create({
    amount,
    currency,
    ...routing,
    allowed_payment_method_types: ['card'],
  });
  const payment = {
    intent_id: intent.id,
    via: 'sheet',
    invoice_id: invoice.id,
    amount_cents: amount,
    uses_credit,
  } as const;
  return (await beginPayment(cards, payment)) ? intent.client_secret : null;
}

import type { Row } from '../database.ts';
import { isBankDebit } from '../fees/fees.ts';
import { limit } from '../limits.ts';
import { viewUrlOf } from './links.ts';
import { beginPayment, makeWayForPayment, runningPayment } from './payments.ts';
import {
  type PaymentContext,
  hasProcessor,
  processorOf,
  refusal,
  refuseProcessorError,
} from './processor.ts';
import {
  canadianMandate,
  invoiceTitle,
  type Merchant,
  merchantOf,
  methodsOf,
  passedFee,
  paymentTerms,
  refuseIfAny,
  whyNotOnline,
  whyNotOwed,
} from './terms.ts';
import type { RefusalCode } from './wire.ts';

const PAGE_MINUTES = 60;
/**
 * Accepts only bank accounts that are verified at once. For others, the client has up to ten days to confirm small
 * deposits, and can't pay the invoice in another way meanwhile.
 */
const VERIFIED_AT_ONCE = { verification_method: 'instant' } as const;

/** Why the client can't pay an invoice online, or null. `begin_card_payment` knows further reasons. */
export function whyNoPayPage(
  { env }: Pick<PaymentContext, 'env'>,
  invoice: Row<'invoices'>,
  merchant: Merchant,
): RefusalCode | null {
  if (invoice.status === 'processing') return 'race_condition';
  if (!hasProcessor(env)) return 'server_misconfigured';
  return whyNotOwed(invoice) ?? (invoice.status === 'draft' ? 'not_sent' : whyNotOnline(merchant));
}

/**
 * The address of the processor's page on which the client pays the invoice's present total. An open page for
 * that total is used again. Throws a `Refusal` with a code of `REFUSALS`.
 */
export async function openPayPage(cards: PaymentContext, invoice: Row<'invoices'>): Promise<string> {
  const merchant = await merchantOf(cards.server, invoice.user_id);
  refuseIfAny(whyNoPayPage(cards, invoice, merchant));
  // Of two taps at once, the second finds the page of the first.
  for (let tries = 0; tries < 2; tries++) {
    const url = await findOrOpen(cards, invoice, merchant).catch(refuseProcessorError);
    if (url) return url;
  }
  throw refusal('checkout_active');
}

/**
 * A pay page shows one total for all methods. If the total includes a fee, the page offers either cards or bank debits,
 * as their fees differ.
 */
async function methodsFor({ server }: PaymentContext, invoice: Row<'invoices'>, merchant: Merchant) {
  const methods = methodsOf(merchant);
  if (!invoice.fees_passed) return methods;
  const usual = methods[0]!;
  let chosen = methods.find((method) => passedFee(invoice, merchant, method) !== null) ?? usual;
  if (chosen !== usual) {
    // A client whose debit has failed needs another way to pay.
    const failed = server
      .from('card_payments')
      .select('id')
      .match({ invoice_id: invoice.id, status: 'failed' });
    if ((await failed.throwOnError()).data.length) chosen = usual;
  }
  return methods.filter((method) => isBankDebit(method) === isBankDebit(chosen));
}

async function findOrOpen(
  cards: PaymentContext,
  invoice: Row<'invoices'>,
  merchant: Merchant,
): Promise<string | null> {
  const { sessions } = processorOf(cards).checkout;
  const methods = await methodsFor(cards, invoice, merchant);
  const terms = await paymentTerms(cards.server, invoice, merchant, methods);
  const { amount, currency, routing, uses_credit } = terms;

  const running = await runningPayment(cards, invoice.id);
  if (running?.amount_cents === amount && running.page_methods?.join() === methods.join()) {
    const open = await sessions.retrieve(running.intent_id);
    if (open.status === 'open') return open.url;
  }
  refuseIfAny(await makeWayForPayment(cards, running));

  await limit(cards.server, {
    kind: 'pay_page',
    subject: invoice.id,
    most: 30,
    minutes: 60,
    code: 'checkout_active',
  });
  const back = viewUrlOf(cards.env, invoice.share_token ?? '');
  const session = await sessions.create({
    mode: 'payment',
    allowed_payment_method_types: methods,
    payment_method_options: {
      ...(methods.includes('us_bank_account') && { us_bank_account: VERIFIED_AT_ONCE }),
      ...(methods.includes('acss_debit') && {
        acss_debit: { ...VERIFIED_AT_ONCE, mandate_options: canadianMandate('once, for this invoice') },
      }),
    },
    line_items: [
      {
        quantity: 1,
        price_data: { currency, unit_amount: amount, product_data: { name: invoiceTitle(invoice) } },
      },
    ],
    payment_intent_data: routing,
    expires_at: Math.floor(Date.now() / 1000) + PAGE_MINUTES * 60,
    success_url: back,
    cancel_url: back,
  });
  const payment = {
    intent_id: session.id,
    via: 'checkout',
    invoice_id: invoice.id,
    amount_cents: amount,
    uses_credit,
  } as const;
  const expiresAt = new Date(session.expires_at * 1000);
  return (await beginPayment(cards, payment, { expiresAt, methods })) ? session.url : null;
}

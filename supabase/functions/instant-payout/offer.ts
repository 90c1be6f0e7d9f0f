import type Stripe from 'stripe';
import type { PayoutOffer, PayoutRequest } from '../_shared/cards/accountWire.ts';
import { type PaymentContext, hasProcessor, processorOf } from '../_shared/cards/processor.ts';
import { currencyOf, type Merchant } from '../_shared/cards/terms.ts';

/** The processor's list prices. The real fee is known only if the processor gives the net balance. */
const FEE_RATES: Record<string, number> = { gbp: 0.01, cad: 0.01 };
const USUAL_FEE_RATE = 0.015;
const LEAST_FEE_CENTS = 50;
/** The processor pays no more at a time. The rest is offered next. */
const MOST_CENTS = 999_900;

/** The instant payout that is possible now. It goes to the default destination if that takes instant payouts. */
export async function currentOffer(cards: PaymentContext, merchant: Merchant): Promise<PayoutOffer | null> {
  const stripeAccount = merchant.stripe_account_id;
  if (!stripeAccount || !hasProcessor(cards.env)) return null;
  const processor = processorOf(cards);
  const [account, balance] = await Promise.all([
    processor.accounts.retrieve(stripeAccount),
    processor.balance.retrieve({ expand: ['instant_available.net_available'] }, { stripeAccount }),
  ]);
  const currency = currencyOf(merchant);
  const instant = balance.instant_available?.find((funds) => funds.currency === currency);
  const destinations = (account.external_accounts?.data ?? []).filter(
    (one) => one.currency === currency && one.available_payout_methods?.includes('instant'),
  );
  const destination = destinations.find((one) => one.default_for_currency) ?? destinations[0];
  if (!account.payouts_enabled || !instant || !destination) return null;

  const net =
    instant.net_available?.find((found) => found.destination === destination.id)?.amount ?? instant.amount;
  const amount = Math.min(net, MOST_CENTS);
  const listFee = Math.max(Math.round(amount * (FEE_RATES[currency] ?? USUAL_FEE_RATE)), LEAST_FEE_CENTS);
  if (amount <= LEAST_FEE_CENTS) return null;
  return {
    amount,
    currency,
    destination: destination.id,
    destinationLabel: labelOf(destination),
    feeEstimate: (amount === net && instant.amount - net) || listFee,
  };
}

const labelOf = (to: Stripe.ExternalAccount) =>
  `${(to.object === 'card' ? to.brand : to.bank_name) ?? ''} •••• ${to.last4}`.trim();

/** Returns why the payout that the owner confirmed is no longer on offer, or null if it is. */
export function whyChanged(confirmed: PayoutRequest, offer: PayoutOffer | null): string | null {
  if (!offer) return 'nothing_available';
  if (confirmed.currency !== offer.currency) return 'currency_changed';
  if (confirmed.amount !== offer.amount) return 'amount_changed';
  return confirmed.destination === offer.destination ? null : 'destination_changed';
}

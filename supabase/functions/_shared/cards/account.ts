import Stripe from 'stripe';
import type { Server } from '../clients.ts';
import { membershipsOf } from '../staff.ts';
import type { AccountPlatform } from './accountWire.ts';
import { type PaymentContext, processorOf } from './processor.ts';
import { bankDebitsOf, currencyOf, type Merchant, merchantOf } from './terms.ts';

// A business's connected account at the card processor, whose state the app reads from `profiles`.

const KEY_MS = 5 * 60_000;

export const platformOf = ({ country }: Merchant): AccountPlatform => (country === 'US' ? 'us' : 'au');

export async function ownedMerchant(server: Server, userId: string): Promise<Merchant | null> {
  const memberships = await membershipsOf(server, userId);
  return memberships.some(({ business_id }) => business_id === userId) ? merchantOf(server, userId) : null;
}

/** The id of the business's account, which is opened if there is none. */
export async function ensureAccount(cards: PaymentContext, merchant: Merchant): Promise<string> {
  if (merchant.stripe_account_id) return merchant.stripe_account_id;
  // `setupHandler` has refused businesses without a country.
  const country = merchant.country!;
  const debits = bankDebitsOf(merchant).map(({ capability }) => capability);
  const capabilities = ['card_payments', 'transfers', ...debits];
  // With the same key, two taps at once open only one account, but the processor also repeats an earlier refusal. So
  // the key changes every five minutes.
  const idempotencyKey = `account-${merchant.id}-${country}-${Math.floor(Date.now() / KEY_MS)}`;
  const account = await processorOf(cards).accounts.create(
    {
      country,
      controller: {
        fees: { payer: 'application' },
        losses: { payments: 'application' },
        stripe_dashboard: { type: 'express' },
      },
      capabilities: Object.fromEntries(capabilities.map((name) => [name, { requested: true }])),
      metadata: { business_id: merchant.id },
    },
    { idempotencyKey },
  );
  // An account that was linked meanwhile stays.
  await cards.server
    .from('profiles')
    .update({
      stripe_account_id: account.id,
      stripe_platform: platformOf(merchant),
      stripe_requirements_due: account.requirements?.currently_due ?? [],
    })
    .eq('id', merchant.id)
    .is('stripe_account_id', null)
    .throwOnError();
  return (await merchantOf(cards.server, merchant.id)).stripe_account_id!;
}

/** A linked account may never have asked for bank debits. An event reports when they are active. */
export async function requestBankDebits(
  cards: PaymentContext,
  merchant: Merchant,
  accountId: string,
): Promise<void> {
  const { accounts } = processorOf(cards);
  await Promise.all(
    bankDebitsOf(merchant).map(({ capability }) =>
      accounts.updateCapability(accountId, capability, { requested: true }),
    ),
  );
}

/** The account's country, and its present state as columns of `profiles`. */
export async function fetchAccount(cards: PaymentContext, accountId: string) {
  const processor = processorOf(cards);
  const stripe_status_synced_at = new Date().toISOString();
  const [account, balance] = await Promise.all([
    processor.accounts.retrieve(accountId),
    processor.balance.retrieve({}, { stripeAccount: accountId }),
  ]);
  const country = account.country ?? null;
  const waiting = [...balance.available, ...balance.pending]
    .filter(({ currency }) => currency === currencyOf({ country }))
    .reduce((sum, { amount }) => sum + amount, 0);
  const columns = {
    stripe_onboarded: account.details_submitted && account.charges_enabled,
    stripe_bank_debits: bankDebitsOf({ country })
      .filter(({ capability }) => account.capabilities?.[capability] === 'active')
      .map(({ method }) => method),
    stripe_requirements_due: account.requirements?.currently_due ?? [],
    stripe_payout_interval: account.settings?.payouts?.schedule.interval ?? null,
    stripe_pending_balance_cents: waiting,
    stripe_status_synced_at,
  };
  return { country, columns };
}

/** Updates the profile of the account's business, if it is in this region. */
export async function syncAccount(cards: PaymentContext, stripe_account_id: string): Promise<void> {
  const profiles = () => cards.server.from('profiles');
  const { data: holders } = await profiles().select('id').match({ stripe_account_id }).throwOnError();
  if (!holders.length) return;
  const { columns } = await fetchAccount(cards, stripe_account_id);
  // Of two parallel reads, the older must not overwrite the newer.
  await profiles()
    .update(columns)
    .match({ stripe_account_id })
    .or(`stripe_status_synced_at.is.null,stripe_status_synced_at.lte.${columns.stripe_status_synced_at}`)
    .throwOnError();
}

/**
 * Unlinks a business's account at the card processor if we can no longer access it. Checks the access first: the
 * business may have linked the account again before the processor's event about the lost access arrives.
 */
export async function forgetIfDisconnected(cards: PaymentContext, stripe_account_id: string): Promise<void> {
  try {
    await syncAccount(cards, stripe_account_id);
  } catch (error) {
    if (!(error instanceof Stripe.errors.StripePermissionError)) throw error;
    const none = {
      stripe_account_id: null,
      stripe_onboarded: false,
      stripe_bank_debits: [],
      stripe_requirements_due: [],
      stripe_payout_interval: null,
      stripe_pending_balance_cents: 0,
    };
    await cards.server.from('profiles').update(none).match({ stripe_account_id }).throwOnError();
  }
}

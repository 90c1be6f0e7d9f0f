import Stripe from 'stripe';
import type { Run } from '../scheduled.ts';
import { type PaymentContext, processorOf } from './processor.ts';

// What ends at the card processor when a business is deleted.

const AT_ONCE = 10;
/** The most customers of a business in one run, which has time for about a thousand requests to the processor. */
const MOST = 200;

/** Returns the customers that are still there, because of a failure or for lack of time. */
export async function removeCustomers(run: Run, customers: string[]): Promise<string[]> {
  const left = customers.slice(MOST);
  for (let next = 0; next < Math.min(customers.length, MOST); next += AT_ONCE) {
    if (!run.hasRoom()) return [...left, ...customers.slice(next, MOST)];
    const removals = customers.slice(next, Math.min(next + AT_ONCE, MOST)).map((customer) =>
      removeCustomer(run, customer).catch((error: Error) => {
        console.error(`A customer stays at the card processor: ${error.message}`);
        left.push(customer);
      }),
    );
    await Promise.all(removals);
  }
  return left;
}

/** A mandate belongs to its payment method, and ends when that is detached. */
async function removeCustomer(cards: PaymentContext, customer: string): Promise<void> {
  const { customers, paymentMethods } = processorOf(cards);
  try {
    const { data: saved } = await customers.listPaymentMethods(customer, { limit: 100 });
    for (const { id } of saved) await paymentMethods.detach(id);
    await customers.del(customer);
  } catch (error) {
    const wasRemoved = error instanceof Stripe.errors.StripeError && error.code === 'resource_missing';
    if (!wasRemoved) throw error;
  }
}

/** Gives up our access to an account that its owner had linked. One that we opened stays, as it may hold money. */
export async function unlinkAccount(cards: PaymentContext, stripe_user_id: string | null): Promise<void> {
  if (!stripe_user_id) return;
  const { accounts, oauth } = processorOf(cards);
  try {
    const { controller } = await accounts.retrieve(stripe_user_id);
    if (controller?.type === 'application') return;
    await oauth.deauthorize({ client_id: cards.env('CARDS_CLIENT_ID')!, stripe_user_id });
  } catch (error) {
    const hasEnded = error instanceof Stripe.errors.StripePermissionError;
    if (!hasEnded) throw error;
  }
}

import type { RegionKeys } from '../../keys.ts';
import type { Region } from '../../region.ts';
import { createAccounts } from './accounts.ts';
import { createEvents } from './events.ts';
import {
  CardsError,
  type Mandate,
  newId,
  nowInSeconds,
  openLedger,
  type PaymentIntent,
  type Session,
} from './ledger.ts';
import { debitOf } from './methods.ts';
import { createRefunds } from './refunds.ts';

const DECLINES = {
  declines: { code: 'card_declined', decline_code: 'generic_decline', message: 'Your card was declined.' },
  lacks_funds: {
    code: 'card_declined',
    decline_code: 'insufficient_funds',
    message: 'Your card has insufficient funds.',
  },
  has_expired: { code: 'expired_card', message: 'Your card has expired.' },
  wants_approval: {
    code: 'authentication_required',
    decline_code: 'authentication_required',
    message: 'Your card was declined. This transaction requires authentication.',
  },
};

/** How a bank debit ends. After "fails_for_good", the bank takes no more debits under that mandate. */
const ENDINGS = {
  succeeds: null,
  fails: 'insufficient_funds',
  fails_for_good: 'account_closed',
};
export type Ending = keyof typeof ENDINGS;

/** What the client's bank does with a payment. */
export type Outcome = 'succeeds' | 'settles_later' | keyof typeof DECLINES;

/**
 * If a saved method's id names an outcome, as "pm_declines" does, that is what happens to its payments. Otherwise a
 * card payment succeeds, and a bank debit settles later.
 */
function usualOutcome({ payment_method, payment_method_types }: PaymentIntent): Outcome {
  const named = [...Object.keys(DECLINES), 'settles_later'].find((outcome) =>
    payment_method?.includes(outcome),
  );
  return (
    (named as Outcome | undefined) ?? (payment_method_types[0] === 'card' ? 'succeeds' : 'settles_later')
  );
}

export type CardProcessor = ReturnType<typeof createCardProcessor>;

/** Simulates the card processor. Its API, its pages and tests call this. */
export function createCardProcessor(region: Region, keys: RegionKeys, file: string) {
  const ledger = openLedger(file);
  const events = createEvents(region, keys);
  const planned: Outcome[] = [];
  let confirmations = 0;

  /** Asks the bank. Throws its decline. */
  function collect(intent: PaymentIntent): PaymentIntent {
    const outcome = planned.shift() ?? usualOutcome(intent);
    if (outcome === 'settles_later') return move(intent, 'processing', 'processing');
    if (outcome === 'succeeds') return move(intent, 'succeeded', 'succeeded');
    const { message, ...reason } = DECLINES[outcome];
    const unpaid = { ...intent, payment_method: undefined };
    const payment_intent = move(unpaid, 'requires_payment_method', 'payment_failed');
    throw new CardsError(402, message, { type: 'card_error', ...reason, payment_intent });
  }

  function move(intent: PaymentIntent, status: PaymentIntent['status'], event: string): PaymentIntent {
    const moved = ledger.put({ ...intent, status });
    void events.send(`payment_intent.${event}`, moved);
    return moved;
  }

  function intentThatIs(id: string, ...statuses: PaymentIntent['status'][]): PaymentIntent {
    const intent = ledger.get('payment_intent', id);
    if (statuses.includes(intent.status)) return intent;
    const details = { code: 'payment_intent_unexpected_state', payment_intent: intent };
    throw new CardsError(400, `This PaymentIntent has a status of ${intent.status}.`, details);
  }

  function session(id: string): Session {
    const found = ledger.get('checkout.session', id);
    return found.status === 'open' && found.expires_at < nowInSeconds()
      ? { ...found, status: 'expired' }
      : found;
  }

  function openSession(idOrUrl: string): Session {
    const found = session(idOrUrl.split('/').at(-1)!);
    if (found.status !== 'open') throw new CardsError(400, `This Checkout Session is ${found.status}.`);
    return found;
  }

  /** Ends the mandate of a saved bank debit. When this returns, the backend has received the event. */
  async function endMandate(paymentMethodId: string): Promise<void> {
    const mandate = ledger.list('mandate').find(({ payment_method }) => payment_method === paymentMethodId);
    if (mandate)
      await events.send('mandate.updated', ledger.put<Mandate>({ ...mandate, status: 'inactive' }));
  }

  return {
    ledger,
    events,
    session,
    accounts: createAccounts(region, ledger, events),
    ...createRefunds(ledger, events),

    /** Decides what the bank does with the next payments. */
    next: (...outcomes: Outcome[]): void => void planned.push(...outcomes),

    /** The payments that took money or are about to, oldest first. */
    payments: () =>
      ledger.list('payment_intent').filter(({ status }) => ['processing', 'succeeded'].includes(status)),

    /** Ends a payment that settles later. When this returns, the backend has received the events. */
    async settle(intentId: string, result: Ending = 'succeeds'): Promise<void> {
      const code = ENDINGS[result];
      const isPaid = !code;
      const intent = ledger.put<PaymentIntent>({
        ...intentThatIs(intentId, 'processing'),
        ...(isPaid
          ? { status: 'succeeded' }
          : { status: 'requires_payment_method', last_payment_error: { code } }),
      });
      await events.send(`payment_intent.${isPaid ? 'succeeded' : 'payment_failed'}`, intent);
      const page = ledger.list('checkout.session').find(({ payment_intent }) => payment_intent === intentId);
      if (page) await events.send(`checkout.session.async_payment_${isPaid ? 'succeeded' : 'failed'}`, page);
      if (result === 'fails_for_good') await endMandate(intent.payment_method!);
    },

    /**
     * The client finishes a pay page or a setup page, with its first method unless another is named. Throws if the bank
     * declines, and the page stays open. When this returns, the backend has received the page's events.
     */
    async finishPage(idOrUrl: string, method?: string, outcome?: Outcome): Promise<Session> {
      const page = openSession(idOrUrl);
      const type = method ?? page.payment_method_types[0]!;
      if (!page.payment_method_types.includes(type)) throw new CardsError(400, `This page takes no ${type}.`);
      const finished: Session = { ...page, status: 'complete' };
      if (page.mode === 'setup')
        finished.customer ??= ledger.put({ object: 'customer', id: newId('cus') }).id;
      const payment_method = ledger.put({
        object: 'payment_method',
        id: newId(outcome ? `pm_${outcome}` : 'pm'),
        type,
        customer: finished.customer ?? null,
      }).id;

      if (page.mode === 'payment') {
        const intent: PaymentIntent = {
          object: 'payment_intent',
          id: newId('pi'),
          status: 'requires_confirmation',
          amount: page.amount_total!,
          currency: page.currency,
          payment_method,
          payment_method_types: [type],
          ...page.intent_data,
        };
        const isTyped = page.typed_methods.includes(type);
        finished.payment_intent = (
          isTyped ? move(intent, 'requires_action', 'requires_action') : collect(intent)
        ).id;
      }
      await events.send('checkout.session.completed', ledger.put(finished));
      if (page.mode === 'setup') {
        const setup = ledger.put({
          object: 'setup_intent',
          id: newId('seti'),
          status: 'succeeded',
          customer: finished.customer!,
          payment_method,
          mandate:
            type === 'card'
              ? null
              : ledger.put({
                  object: 'mandate',
                  id: newId('mandate'),
                  type: 'multi_use',
                  status: 'active',
                  payment_method,
                }).id,
          metadata: page.intent_data.metadata,
        });
        await events.send('setup_intent.succeeded', setup);
      }
      return finished;
    },

    endMandate,

    /**
     * The client pays on a phone's payment sheet. Throws if the bank declines. When this returns, the backend has
     * received the event.
     */
    async paySheet(clientSecret: string): Promise<PaymentIntent> {
      const [id] = clientSecret.split('_secret_') as [string];
      const intent = collect(intentThatIs(id, 'requires_payment_method'));
      await events.delivered();
      return intent;
    },

    confirm(id: string, mandate?: string): PaymentIntent {
      // Now and then, the real processor is busy with a payment and refuses the request.
      confirmations += 1;
      if (confirmations % 5 === 0)
        throw new CardsError(429, 'This object cannot be accessed right now.', { code: 'lock_timeout' });
      const intent = intentThatIs(id, 'requires_confirmation');
      const setup = ledger
        .list('setup_intent')
        .find(({ payment_method }) => payment_method === intent.payment_method);
      const isMissing = debitOf(intent.payment_method_types[0])?.isMandateNamed && setup?.mandate !== mandate;
      if (setup?.mandate && (isMissing || ledger.get('mandate', setup.mandate).status === 'inactive')) {
        const code = 'payment_intent_mandate_invalid';
        throw new CardsError(400, 'This payment needs the active mandate of its payment method.', { code });
      }
      return collect(intent);
    },
    cancel: (id: string) =>
      move(
        intentThatIs(id, 'requires_confirmation', 'requires_payment_method', 'requires_action'),
        'canceled',
        'canceled',
      ),
    expire(id: string): Session {
      const expired = ledger.put<Session>({ ...openSession(id), status: 'expired' });
      void events.send('checkout.session.expired', expired);
      return expired;
    },
  };
}

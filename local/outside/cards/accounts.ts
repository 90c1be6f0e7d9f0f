/*
 * Opens, links, changes and disconnects connected accounts, works out their balances, and makes
 * payouts from them. Accounts and payouts live in the ledger, but a balance is computed anew from
 * payments, refunds and payouts at each call. Unused codes and planned refusals are kept in
 * memory, so they are lost on a restart. Changes are written to the ledger before their event goes
 * out, so a webhook that asks back finds the new state.
 */
import { currencyOf } from '../../../supabase/functions/_shared/cards/terms.ts';
import type { Region } from '../../region.ts';
import type { Events } from './events.ts';
import { type Account, CardsError, type Ledger, newId, nowInSeconds, type Payout } from './ledger.ts';
import { DEBIT_CAPABILITIES, refuseForeignDebits } from './methods.ts';
import { feeReturnedAlone, refundsOf } from './refunds.ts';

const READY = {
  details_submitted: true,
  charges_enabled: true,
  payouts_enabled: true,
  requirements: { currently_due: [] },
};
/**
 * Leaves out `details_submitted`, which the callers set: true after a refusal, false for an
 * account just opened.
 */
const notReady = (...currently_due: string[]) => ({
  charges_enabled: false,
  payouts_enabled: false,
  requirements: { currently_due },
});

/**
 * The limit itself is still allowed: 999_900 passes and 999_901 is refused.
 */
const MOST_PAYOUT_CENTS = 999_900;

/** How an owner's visit to the onboarding ends. "refused": they told everything, and the processor wants proof. */
const ENDINGS = {
  finished: READY,
  refused: { details_submitted: true, ...notReady('individual.verification.document') },
} satisfies Record<string, Partial<Account>>;

const allowed = (names: string[]): Account['capabilities'] =>
  Object.fromEntries(names.map((name) => [name, 'active']));

/**
 * Builds the record without storing it. Callers spread it first and then override what differs,
 * such as the capabilities or the controller.
 */
const readyAccount = (id: string, country: string): Account => ({
  object: 'account',
  id,
  country,
  default_currency: currencyOf({ country }),
  settings: { payouts: { schedule: { interval: 'daily' } } },
  opening_balance: 0,
  controller: { type: 'application' },
  capabilities: allowed(['card_payments', 'transfers']),
  ...READY,
});

/**
 * Derived from the account, so it needs no record and has the same id at each call: "acct_1" gives
 * "card_1".
 */
export const debitCardOf = ({ id, default_currency }: Account) => ({
  object: 'card',
  id: id.replace('acct', 'card'),
  brand: 'Visa',
  last4: '5556',
  currency: default_currency,
  default_for_currency: true,
  available_payout_methods: ['standard', 'instant'],
});

/** The businesses' connected accounts, with their balances and payouts. */
export function createAccounts(region: Region, ledger: Ledger, events: Events) {
  // Accounts hold country codes, and the region UK has the code GB. The other regions are used as
  // they are.
  const homeCountry = region === 'UK' ? 'GB' : region;
  const grants = new Map<string, string>();
  const plannedRefusals: string[] = [];

  /** An unknown id counts as a ready account: tests and the demo write ids of their own into the database. */
  function get(id: string): Account {
    // `has` looks at ids of all kinds, so the id of a payout, for example, gets past it and then
    // fails with 404 in the ledger's `get`.
    const account = ledger.has(id)
      ? ledger.get('account', id)
      : {
          ...readyAccount(id, homeCountry),
          capabilities: allowed(['card_payments', 'transfers', ...DEBIT_CAPABILITIES]),
        };
    // `balance`, `change` and the other methods that read through here refuse a disconnected
    // account as well.
    if (account.is_disconnected)
      throw new CardsError(403, `The provided key does not have access to account '${id}'.`, {
        code: 'account_invalid',
      });
    return account;
  }

  /** Newest first. */
  const payouts = (id: string) =>
    ledger
      .list('payout')
      .filter(({ account }) => account === id)
      .reverse();

  // A payment of 10000 with a fee of 500 brings 9500. A refund of 4000 that returns 200 of the fee
  // takes 3800, and a payout of 2000 takes 2000, which leaves 3700. A fee returned on its own adds
  // to the sum, and a failed payout counts as 0.
  function balance(id: string): number {
    const moves = [
      ...ledger
        .list('payment_intent')
        .filter(({ status, transfer_data }) => status === 'succeeded' && transfer_data?.destination === id)
        .flatMap((intent) => [
          intent.amount - (intent.application_fee_amount ?? 0) + feeReturnedAlone(ledger, intent.id),
          ...refundsOf(ledger, intent.id).map((refund) => refund.fee_refunded - refund.amount),
        ]),
      ...payouts(id).map(({ status, amount }) => (status === 'failed' ? 0 : -amount)),
    ];
    return moves.reduce((sum, cents) => sum + cents, get(id).opening_balance);
  }

  /** When this returns, the backend has received the event. */
  const change = (id: string, fields: Partial<Account>) =>
    events.send('account.updated', ledger.put({ ...get(id), ...fields }), id);

  return {
    homeCountry,
    get,
    payouts,
    balance,
    change,

    open(country: string, requested: string[]): Account {
      // Comes before the put, so a refusal leaves no account behind.
      refuseForeignDebits({ country }, requested);
      // The later spreads undo the ready state: just the requested capabilities remain, all
      // inactive, until `endOnboarding` with "finished" turns them active.
      return ledger.put({
        ...readyAccount(newId('acct'), country),
        capabilities: Object.fromEntries(requested.map((name) => [name, 'inactive'])),
        details_submitted: false,
        ...notReady('business_type', 'external_account', 'tos_acceptance.date'),
      });
    },
    // After a refusal the spread of `false` adds nothing, so the capabilities keep the status they
    // had.
    endOnboarding: (id: string, ending: keyof typeof ENDINGS) =>
      change(id, {
        ...ENDINGS[ending],
        ...(ending === 'finished' && { capabilities: allowed(Object.keys(get(id).capabilities)) }),
      }),
    /** An account that is ready gets the capability at once. */
    async requestCapability(id: string, name: string) {
      const account = get(id);
      refuseForeignDebits(account, [name]);
      // A capability that is already there keeps its status, so asking again doesn't activate an
      // inactive one.
      const status = account.capabilities[name] ?? (account.charges_enabled ? 'active' : 'inactive');
      ledger.put({ ...account, capabilities: { ...account.capabilities, [name]: status } });
      const capability = { object: 'capability', id: name, account: id, requested: true, status };
      // Not awaited, so the caller has its answer without waiting for the webhook, unlike with
      // `change`.
      void events.send('capability.updated', capability, id);
      return capability;
    },
    /** An owner allows the platform to use an account of theirs. Returns the code, which works once. */
    grant(country: string): string {
      const code = newId('ac');
      // The account is stored, ready for use, before the code is redeemed. The code merely reveals
      // its id.
      const account: Account = { ...readyAccount(newId('acct'), country), controller: { type: 'account' } };
      grants.set(code, ledger.put(account).id);
      return code;
    },
    redeem(code: string): string | undefined {
      const id = grants.get(code);
      grants.delete(code);
      return id;
    },
    async disconnect(id: string): Promise<void> {
      // `get` refuses an account once this is stored, so a second call throws and sends no second
      // event.
      ledger.put({ ...get(id), is_disconnected: true });
      await events.send('account.application.deauthorized', { object: 'application' }, id);
    },

    /** From now on the account holds this much, all of it ready for an instant payout. */
    setBalance(id: string, cents: number): void {
      const account = get(id);
      // Shifts the opening balance by the difference. With an opening balance of 1000, a balance
      // of 700 and a target of 5000 it becomes 5300, and the moves of -300 then lead to 5000.
      ledger.put({ ...account, opening_balance: account.opening_balance + cents - balance(id) });
    },
    /** The next payout is turned down with this code, such as "instant_payouts_limit_exceeded". */
    refuseNextPayout: (code: string): void => void plannedRefusals.push(code),
    payOut(id: string, fields: Pick<Payout, 'amount' | 'currency' | 'destination' | 'metadata'>): Payout {
      // A planned refusal comes first and is used up by this attempt, whatever its amount. Then
      // the limit is checked, then the balance: with 5000 available, 5000 passes and 5001 is
      // refused. `false` means there is no objection.
      const code =
        plannedRefusals.shift() ??
        (fields.amount > MOST_PAYOUT_CENTS
          ? 'instant_payouts_limit_exceeded'
          : fields.amount > balance(id) && 'balance_insufficient');
      if (code) throw new CardsError(400, 'This payout cannot be made.', { code });
      // A pending payout lowers the balance at once, so the next one is checked against what is
      // left.
      const payout = ledger.put<Payout>({
        object: 'payout',
        id: newId('po'),
        account: id,
        status: 'pending',
        arrival_date: nowInSeconds() + 30 * 60,
        ...fields,
      });
      void events.send('payout.created', payout, id);
      return payout;
    },
    async failPayout(payoutId: string): Promise<void> {
      // The new status alone returns the money, since `balance` counts a failed payout as 0.
      const payout = ledger.put<Payout>({ ...ledger.get('payout', payoutId), status: 'failed' });
      await events.send('payout.failed', payout, payout.account);
    },
  };
}

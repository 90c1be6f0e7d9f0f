import type Stripe from 'stripe';
import { Refusal } from '../answer.ts';
import { type PaymentContext, hasProcessor, processorOf } from '../cards/processor.ts';
import { bookedOn } from './importDay.ts';
import type { BankLine, BankOwner, BankService } from './importService.ts';
import { BANK_RETURN_LINK } from './types.ts';

// American banks, through the card processor.

const FEATURES = ['balances', 'transactions'] as const;
const PAGE_SIZE = 100;
const STATUSES = ['posted', 'void'] as const;
/** The processor's error while it still reads the history of a new account in the background. */
const NO_HISTORY_YET = 'financial_connections_no_successful_transaction_refresh';

export function usBanks(cards: PaymentContext): BankService {
  const { env } = cards;
  if (!hasProcessor(env) || !env('CARDS_PUBLISHABLE_KEY')) throw new Refusal('bank_feeds_not_configured');
  const processor = processorOf(cards);
  const { accounts, sessions, transactions } = processor.financialConnections;

  return {
    async addHolder({ id, business_name, full_name, email }) {
      const holder = await processor.customers.create(
        {
          name: business_name ?? full_name ?? undefined,
          email: email ?? undefined,
          metadata: { business_id: id },
        },
        { idempotencyKey: `bank-holder-${id}` },
      );
      return holder.id;
    },

    async startLink(holder) {
      const { id, client_secret } = await sessions.create({
        account_holder: { type: 'customer', customer: holder },
        permissions: [...FEATURES],
        prefetch: [...FEATURES],
      });
      const page = env('BANK_SHEET_URL');
      return {
        session_id: id,
        publishable_key: env('CARDS_PUBLISHABLE_KEY'),
        client_secret,
        ...(page && { auth_url: `${page}/${id}?return_url=${encodeURIComponent(BANK_RETURN_LINK)}` }),
      };
    },

    hasAgreedSince: null,

    async accounts(holder) {
      const { data } = await accounts.list({ account_holder: { customer: holder }, limit: PAGE_SIZE });
      const linked = data.filter(({ status }) => status !== 'disconnected');
      await Promise.all(linked.map(subscribe));
      return linked.map((account) => ({
        account_ref: account.id,
        consent_ref: null,
        status: account.status === 'active' ? ('active' as const) : ('inactive' as const),
        institution_name: account.institution_name,
        display_name: account.display_name,
        last4: account.last4,
        balance_current_cents: account.balance?.current.usd ?? null,
        livemode: account.livemode,
      }));
    },

    async *lines(_holder, account, since, owner) {
      const query = { account, limit: PAGE_SIZE, transacted_at: { gte: Date.parse(since) / 1000 } };
      let page = await transactions.list(query).catch((error: { code?: string }) => {
        if (error.code !== NO_HISTORY_YET) throw error;
        return null;
      });
      if (!page) return;
      yield page.data.map((line) => lineOf(line, owner));
      while (page.has_more) {
        page = await transactions.list({ ...query, starting_after: page.data.at(-1)!.id });
        yield page.data.map((line) => lineOf(line, owner));
      }
    },

    async askBank(_holder, linked) {
      // This fails if the bank was asked a short while ago. Then the lines that the processor already has are imported.
      const ask = (id: string) => accounts.refresh(id, { features: ['balance', 'transactions'] });
      await Promise.allSettled(linked.map(ask));
      return undefined;
    },

    async disconnect({ account_ref }) {
      const { status } = await accounts.retrieve(account_ref);
      if (status !== 'disconnected') await accounts.disconnect(account_ref);
    },
  };

  /** Without this, the processor reads new lines only when asked. */
  async function subscribe({
    id,
    status,
    subscriptions,
  }: Stripe.FinancialConnections.Account): Promise<void> {
    if (status === 'active' && !subscriptions?.includes('transactions'))
      await accounts.subscribe(id, { features: ['transactions'] });
  }
}

function lineOf(line: Stripe.FinancialConnections.Transaction, owner: BankOwner): BankLine {
  const at = line.status_transitions.posted_at ?? line.transacted_at;
  return {
    line_ref: line.id,
    description: line.description,
    amount_cents: line.amount,
    currency: line.currency,
    status: STATUSES.find((status) => status === line.status) ?? 'pending',
    posted_on: bookedOn(new Date(at * 1000), owner),
  };
}

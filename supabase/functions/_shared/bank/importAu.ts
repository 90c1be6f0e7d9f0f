import { z } from 'zod';
import { Refusal } from '../answer.ts';
import type { PaymentContext } from '../cards/processor.ts';
import { toCents } from '../money.ts';
import { bookedOn } from './importDay.ts';
import type { BankLine, BankOwner, BankService } from './importService.ts';
import { BANK_RETURN_LINK } from './types.ts';

// Australian banks, through a provider accredited for the country's consumer data right.

const PAGE_SIZE = 1000;
/** The provider's clock may be a little behind ours. */
const CLOCK_MS = 60_000;

const text = z.string().nullish();
const Token = z.object({ token: text, access_token: text });
const Consent = z.object({
  arrangement_id: z.string(),
  institution_id: text,
  institution_name: text,
  active: z.boolean(),
  created_at: z.string(),
});
/** Later versions of the service wrap the list. */
const Consents = z.union([z.array(Consent), z.object({ consents: z.array(Consent) })]);
const Account = z.object({
  account_id: z.string(),
  arrangement_id: z.string(),
  display_name: text,
  nickname: text,
  masked_number: text,
});
const Balance = z.object({ account_id: z.string(), current_balance: text });
const Transaction = z.object({
  fiskil_id: z.string(),
  description: text,
  reference: text,
  amount: z.string().regex(/^-?\d+(\.\d+)?$/),
  currency: text,
  status: z.string(),
  posting_date_time: text,
  execution_date_time: text,
});
const Page = z.object({
  transactions: z.array(Transaction),
  links: z.object({ next: text }).nullish(),
});

type Query = Record<string, string>;

class ProviderRefusal extends Error {
  readonly status: number;
  constructor(path: string, status: number) {
    super(`The bank-data provider answered ${status} to ${path}`);
    this.status = status;
  }
}

export function auBanks({ env, deadline }: Pick<PaymentContext, 'env' | 'deadline'>): BankService {
  if (!env('BANKS_URL') || !env('BANKS_CLIENT_ID') || !env('BANKS_KEY'))
    throw new Refusal('bank_feeds_not_configured');
  let token: Promise<string> | undefined;

  async function send(method: string, path: string, query: Query = {}, body?: object, bearer?: string) {
    const search = new URLSearchParams(query).toString();
    const response = await fetch(`${env('BANKS_URL')}${path}${search && `?${search}`}`, {
      method,
      headers: {
        accept: 'application/json',
        'x-fiskil-version': 'v2',
        ...(body && { 'content-type': 'application/json' }),
        ...(bearer && { authorization: `Bearer ${bearer}` }),
      },
      body: body && JSON.stringify(body),
      signal: deadline,
    });
    if (!response.ok) throw new ProviderRefusal(path, response.status);
    return response.status === 204 ? null : response.json();
  }

  async function signIn(): Promise<string> {
    const keys = { client_id: env('BANKS_CLIENT_ID'), client_secret: env('BANKS_KEY') };
    const given = Token.parse(await send('POST', '/v1/token', {}, keys));
    return z.string().parse(given.token ?? given.access_token);
  }

  const call = async (method: string, path: string, query?: Query, body?: object): Promise<unknown> =>
    send(method, path, query, body, await (token ??= signIn()));

  async function consentsOf(holder: string) {
    const found = Consents.parse(await call('GET', '/v1/consent', { end_user_id: holder }));
    return (Array.isArray(found) ? found : found.consents).filter(({ active }) => active);
  }

  async function* pages(query: Query) {
    for (let after: string | null | undefined = ''; after !== undefined && after !== null;) {
      const cursor: Query = after ? { 'page[after]': after } : {};
      const sized = { ...query, ...cursor, 'page[size]': String(PAGE_SIZE) };
      const { transactions, links } = Page.parse(await call('GET', '/v1/banking/transactions', sized));
      yield transactions;
      // Takes only the cursor from the link, so that we never call a URL from outside.
      const next = transactions.length && links?.next ? links.next.split('?')[1] : undefined;
      after = next && new URLSearchParams(next).get('page[after]');
    }
  }

  return {
    async addHolder({ business_name, full_name, email }) {
      const body = { name: business_name ?? full_name ?? email, email: email ?? undefined };
      const added = z.object({ end_user_id: z.string() });
      return added.parse(await call('POST', '/v1/end-users', {}, body)).end_user_id;
    },

    async startLink(holder) {
      const body = {
        end_user_id: holder,
        redirect_uri: `${BANK_RETURN_LINK}?result=success`,
        cancel_uri: `${BANK_RETURN_LINK}?result=cancel`,
      };
      const Started = z.object({ session_id: z.string(), auth_url: z.url() });
      return Started.parse(await call('POST', '/v1/auth/session', {}, body));
    },

    async hasAgreedSince(holder, startedAt) {
      const consents = await consentsOf(holder);
      return consents.some(({ created_at }) => Date.parse(created_at) >= Date.parse(startedAt) - CLOCK_MS);
    },

    async accounts(holder) {
      const query = { end_user_id: holder };
      const [consents, { accounts }, { balances }] = await Promise.all([
        consentsOf(holder),
        call('GET', '/v1/banking/accounts', query).then((found) =>
          z.object({ accounts: z.array(Account) }).parse(found),
        ),
        call('GET', '/v1/banking/balances', query).then((found) =>
          z.object({ balances: z.array(Balance) }).parse(found),
        ),
      ]);
      const consentById = new Map(consents.map((consent) => [consent.arrangement_id, consent]));
      const balanceById = new Map(balances.map((balance) => [balance.account_id, balance.current_balance]));
      return accounts.flatMap((account) => {
        const consent = consentById.get(account.arrangement_id);
        if (!consent) return [];
        const balance = balanceById.get(account.account_id);
        return {
          account_ref: account.account_id,
          consent_ref: consent.arrangement_id,
          status: 'active' as const,
          institution_name: consent.institution_name ?? null,
          display_name: account.nickname || account.display_name || null,
          last4: /\d{3,4}$/.exec(account.masked_number ?? '')?.[0] ?? null,
          balance_current_cents: balance ? toCents(balance) : null,
          livemode: consent.institution_id !== env('BANKS_TEST_INSTITUTION'),
        };
      });
    },

    async *lines(holder, account, since, owner) {
      const query = { end_user_id: holder, account_id: account };
      // Pending lines may have no date, so a query with days would leave them out.
      for await (const found of pages({ ...query, status: 'PENDING' }))
        yield found.map((line) => lineOf(line, owner));
      for await (const found of pages({ ...query, status: 'POSTED', from: `${since}T00:00:00Z` }))
        yield found.map((line) => lineOf(line, owner));
    },

    /** Requests only the balances, as the provider fetches new lines by itself. */
    async askBank(holder, accounts) {
      try {
        const asked = accounts.map((account_id) =>
          call('GET', '/v1/banking/balances', { end_user_id: holder, account_id, fetch: 'true' }),
        );
        await Promise.all(asked);
        return 'unconfirmed';
      } catch (error) {
        return error instanceof ProviderRefusal && error.status === 429 ? 'busy' : 'failed';
      }
    },

    async disconnect({ consent_ref }, others) {
      if (!consent_ref || others.includes(consent_ref)) return;
      await call('DELETE', `/v1/consent/${encodeURIComponent(consent_ref)}`).catch((error) => {
        if (!(error instanceof ProviderRefusal && error.status === 404)) throw error;
      });
    },
  };
}

function lineOf(line: z.output<typeof Transaction>, owner: BankOwner): BankLine {
  const at = line.posting_date_time ?? line.execution_date_time;
  // Some banks put the payer's own words only into `reference`.
  const { description, reference } = line;
  const isNews = reference && !description?.includes(reference);
  return {
    line_ref: line.fiskil_id,
    description: [description, isNews && reference].filter(Boolean).join(' '),
    amount_cents: toCents(line.amount),
    currency: line.currency ?? 'AUD',
    status: line.status === 'POSTED' ? 'posted' : 'pending',
    posted_on: at ? bookedOn(new Date(at), owner) : null,
  };
}

import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { replyOf } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { isConsentPage } from '../consentPage';
import { canUseFiskilSandbox } from './switch';

// The bank-data provider's test bank, to look at. Nothing here touches invoices or payments.

class FiskilSandboxError extends Error {
  constructor(code: 'owner_required' | 'invalid_provider_response') {
    super(code);
  }
}

const Account = z.object({ id: z.string(), name: z.string(), mask: z.string().nullable() });
export type TestAccount = z.output<typeof Account>;

const Transaction = z.object({
  id: z.string(),
  description: z.string(),
  amountCents: z.int(),
  currency: z.string().regex(/^[A-Z]{3}$/),
  status: z.enum(['PENDING', 'POSTED']),
  dateTime: z
    .string()
    .refine((time) => !Number.isNaN(Date.parse(time)))
    .nullable(),
});
export type TestTransaction = z.output<typeof Transaction>;

async function ask<Answer>(body: object, schema: z.ZodType<Answer>): Promise<Answer> {
  if (!canUseFiskilSandbox()) throw new FiskilSandboxError('owner_required');
  const answer = schema.safeParse(await replyOf(getClient().functions.invoke('fiskil-sandbox', { body })));
  if (!answer.success) throw new FiskilSandboxError('invalid_provider_response');
  return answer.data;
}

/** Returns the address of the test bank's page. */
export const createFiskilSession = async (): Promise<string> =>
  (await ask({ action: 'session' }, z.object({ authUrl: z.string().refine(isConsentPage) }))).authUrl;

export const loadFiskilAccounts = async (): Promise<TestAccount[]> =>
  (await ask({ action: 'accounts' }, z.object({ accounts: z.array(Account) }))).accounts;

/** One page of an account's lines. `nextCursor` is null on the last page. */
export const loadFiskilTransactions = (accountId: string, cursor?: string | null) =>
  ask(
    { action: 'transactions', accountId, ...(cursor && { cursor }) },
    z.object({ transactions: z.array(Transaction), nextCursor: z.string().nullable() }),
  );

/** How the owner left the test bank's page. Null if the address doesn't say so. */
export function fiskilReturn(address: string): 'success' | 'cancel' | null {
  const [page, query] = address.split('?');
  if (page !== `${new URL(buildSettings.siteUrl()).origin}/fiskil-sandbox/return`) return null;
  const result = new URLSearchParams(query?.split('#')[0]).get('result');
  return result === 'success' || result === 'cancel' ? result : null;
}

import { z } from 'zod';
import { getClient, getRegionalUrl } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { FunctionError, replyOf, withSecondTry, withTimeout } from '@/core/net';
import {
  type LinkingCompleteRequest,
  type OnboardingRequest,
  RETURN_PATH,
} from '../../../supabase/functions/_shared/cards/accountWire';

const SESSION_MS = 8000;
const CALL_MS = 20_000;

/** Calls a backend function for the card account. Throws a `FunctionError` if the call is refused. */
async function ask(name: string, body?: object): Promise<unknown> {
  const { session } = (await withTimeout(getClient().auth.getSession(), SESSION_MS)).data;
  if (!session) throw new FunctionError(401, { code: 'unauthorized', error: 'not_signed_in' });
  const reply = await replyOf(getClient().functions.invoke(name, { body }), CALL_MS);
  if (isRecord(reply) && reply.success === false) throw new FunctionError(200, reply);
  return reply;
}

/** "account_links" sets up the business's account, "oauth" links one that the owner already has. */
export type BrowserFlow = 'account_links' | 'oauth';

const SetupPage = z.object({ url: z.url({ protocol: /^https?$/ }) });

/** The URL at which the setup begins, or null if the reply has none. */
export async function fetchSetupPage(flow: BrowserFlow): Promise<string | null> {
  const request: OnboardingRequest = { returnUrl: getRegionalUrl() + RETURN_PATH };
  const reply = await (flow === 'oauth'
    ? ask('stripe-connect-oauth/init')
    : ask('stripe-connect-onboarding', request));
  return SetupPage.safeParse(reply).data?.url ?? null;
}

/** Links the owner's existing account to the business. The processor's pages returned to `returnLink`. */
export async function completeLinking(returnLink: string): Promise<void> {
  const result = new URL(returnLink).searchParams.get('result') ?? '';
  const request: LinkingCompleteRequest = { result };
  await withSecondTry(() => ask('stripe-connect-oauth/complete', request));
}

const AccountSession = z.object({
  success: z.literal(true),
  client_secret: z.string().min(1),
  publishable_key: z.string().min(1),
  platform: z.enum(['us', 'au']).catch('au'),
});

/** The keys with which the processor's own views show the business's account. */
export async function fetchAccountSession(): Promise<z.infer<typeof AccountSession>> {
  const session = AccountSession.safeParse(await ask('stripe-create-account-session', {}));
  if (!session.success) throw new Error('session_failed');
  return session.data;
}

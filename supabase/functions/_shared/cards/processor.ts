import Stripe from 'stripe';
import { type Env, Refusal } from '../answer.ts';
import type { Server } from '../clients.ts';
import { REFUSALS, type RefusalCode } from './wire.ts';

/** What code needs to collect money, in a request or in a scheduled run. */
export interface PaymentContext {
  server: Server;
  env: Env;
  /** Aborts every call to the processor. Each call also has its own timeout. */
  deadline?: AbortSignal;
}

export const PROCESSOR_MS = 10_000;

export const refusal = (code: RefusalCode) => new Refusal(code, REFUSALS[code]);

export const hasProcessor = (env: Env): boolean => !!env('CARDS_URL') && !!env('CARDS_KEY');

/**
 * The API client of our platform's account. Customers and saved cards belong to the platform. Clients' payments are
 * passed on to the business's connected account.
 */
export function processorOf({ env, deadline }: PaymentContext): Stripe {
  if (!hasProcessor(env)) throw refusal('server_misconfigured');
  const base = env('CARDS_URL')!.replace(/\/$/, '');
  // The library can be given a host, but no path.
  const fetchAtBase: typeof fetch = async (url, init) => {
    const { pathname, search } = new URL(url instanceof Request ? url.url : url);
    const signal = AbortSignal.any([init?.signal, deadline].filter((given) => !!given));
    // Linking an account goes through a host of its own.
    const host = pathname.startsWith('/oauth/') ? env('CARDS_CONNECT_URL') : base;
    const response = await fetch(host + pathname + search, { ...init, signal });
    // The library takes every JSON response without an `error` for a success, even one from a gateway.
    if (!(await isOwnAnswer(response.clone())))
      throw new Error(`Not the processor answered, with ${response.status}`);
    return response;
  };
  return new Stripe(env('CARDS_KEY')!, {
    httpClient: Stripe.createFetchHttpClient(fetchAtBase),
    timeout: PROCESSOR_MS,
    // The processor sometimes refuses a good request, such as while it works on the same payment. All tries have the
    // same idempotency key.
    maxNetworkRetries: 2,
    telemetry: false,
  });
}

const isOwnAnswer = (response: Response): Promise<boolean> =>
  response.json().then(
    // The answer about a linked account has no `object`.
    (answer) => !!(response.ok ? (answer?.object ?? answer?.stripe_user_id) : answer?.error),
    () => false,
  );

/** Whether the processor has certainly refused the request. If false, the request may have been carried out. */
export const isTurnedDown = (error: unknown): error is InstanceType<typeof Stripe.errors.StripeError> =>
  error instanceof Stripe.errors.StripeInvalidRequestError || error instanceof Stripe.errors.StripeCardError;

/** Whether the processor gave no answer, or takes no requests at present. */
export const isUnreachable = (error: unknown): boolean =>
  error instanceof Stripe.errors.StripeError && !isTurnedDown(error);

/** The processor's own sentence. In `message`, the library puts the id of the request before it. */
export const sentenceOf = ({ raw }: { raw: unknown }): string => (raw as Error).message;

/** Throws a failure of the processor as a `Refusal`, for calls that moved no money. Other errors stay as they are. */
export function refuseProcessorError(error: unknown): never {
  if (!(error instanceof Stripe.errors.StripeError)) throw error;
  console.error(`The card processor failed: ${error.type} ${error.code ?? ''} ${error.requestId ?? ''}`);
  throw refusal(isTurnedDown(error) ? 'stripe_error' : 'processor_unreachable');
}

export const idOf = (object: string | { id: string } | null): string | undefined =>
  typeof object === 'string' ? object : object?.id;

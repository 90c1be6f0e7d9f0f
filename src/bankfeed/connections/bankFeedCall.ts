import { getClient } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { FunctionError, replyOf } from '@/core/net';
import { bankFeedFunction } from '@/app/bankFeedRegion';

const USUAL_MS = 20_000;
/** The time limit for requests that import or match bank transactions. `timeoutFetch` may have a shorter one. */
export const BANK_MS = 90_000;

/**
 * The code for a failure without a code of its own, such as a lost connection. The backend may have carried out the
 * request all the same.
 */
export const UNKNOWN_FAILURE = 'bank_feeds_unavailable';

export interface BankFeedCallResult {
  /** Null unless the request succeeded. */
  data: Record<string, unknown> | null;
  /** Why the request failed. Null if it succeeded, or if the answer wasn't an object. */
  code: string | null;
}

export interface BankFeedRequest {
  action: string;
  [field: string]: unknown;
}

/** Calls the edge function of the business's bank feed. Never throws. */
export async function call(body: BankFeedRequest, limit = USUAL_MS): Promise<BankFeedCallResult> {
  try {
    const data = await replyOf(getClient().functions.invoke(bankFeedFunction(), { body }), limit);
    if (!isRecord(data)) return { data: null, code: null };
    return data.success === false ? refused(data.code) : { data, code: null };
  } catch (failure) {
    return refused(failure instanceof FunctionError && failure.code);
  }
}

const refused = (code: unknown): BankFeedCallResult => ({
  data: null,
  code: typeof code === 'string' && code ? code : UNKNOWN_FAILURE,
});

export interface BankFeedFailure {
  ok: false;
  code: string;
}

export const failed = (code: string | null): BankFeedFailure => ({
  ok: false,
  code: code ?? UNKNOWN_FAILURE,
});

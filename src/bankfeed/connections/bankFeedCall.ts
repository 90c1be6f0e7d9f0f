import { getClient } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { FunctionError, replyOf } from '@/core/net';
import { bankFeedFunction } from '@/app/bankFeedRegion';

const USUAL_MS = 20_000;
/** For requests that import or match lines. The backend client may stop waiting earlier. */
export const BANK_MS = 90_000;

/** Also used if no answer came. The request may have been carried out all the same. */
export const UNAVAILABLE = 'bank_feeds_unavailable';

export interface BankFeedCallResult {
  /** Null unless the request succeeded. */
  data: Record<string, unknown> | null;
  /** Why `data` is null. Also null if the answer wasn't an object. */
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
  code: typeof code === 'string' && code ? code : UNAVAILABLE,
});

export interface BankFeedFailure {
  ok: false;
  code: string;
}

export const failed = (code: string | null): BankFeedFailure => ({ ok: false, code: code ?? UNAVAILABLE });

import { getClient } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { FunctionError, replyOf } from '@/core/net';
import { bankFeedFunction } from '@/app/bankFeedRegion';

/** The time limit of requests that ask no bank. */
const USUAL_MS = 20_000;
/** The time limit of requests that may ask a bank. The request itself can end earlier. */
export const BANK_MS = 90_000;

/** Also the code for a lost answer: the request may have been carried out. */
export const UNAVAILABLE = 'bank_feeds_unavailable';

export interface BankFeedCallResult {
  /** Null when the request was refused, or when no answer came. */
  data: Record<string, unknown> | null;
  /** Why `data` is null. Null as well when the answer was no object. */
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

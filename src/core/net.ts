import type { FunctionsFetchError, FunctionsHttpError, PostgrestSingleResponse } from '@supabase/supabase-js';
import type { NetworkState } from '@/platform/network/types';
import { randomUuid } from '@/platform/uuid';
import { isRecord } from './json';

/** The call's result, unless the time is up first. The call itself goes on; its late result is dropped. */
export async function withTimeout<T>(
  call: PromiseLike<T>,
  ms = 10_000,
  message = 'Request timed out',
): Promise<T> {
  let timer: ReturnType<typeof setTimeout>;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(message)), ms);
  });
  return Promise.race([call, limit]).finally(() => clearTimeout(timer));
}

export const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** A signal that aborts when the time is up, for `fetch`. Clear it once the answer is there. */
export function abortAfter(ms: number): { signal: AbortSignal; clear: () => void } {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), ms);
  return { signal: controller.signal, clear: () => clearTimeout(timer) };
}

/** Why a call to the database failed. */
export class DataError extends Error {
  /** The code of the database or its service, such as "23505"; empty if they gave no answer. */
  code: string;
  /** Set only if the same call may succeed later: 429, or 500 and above. */
  status?: number;

  constructor({ error, status }: PostgrestSingleResponse<unknown> & { error: object }) {
    // An error without a code has a proxy's web page as its message, which isn't for users.
    const isFromService = typeof error.code === 'string';
    super(isFromService ? error.message : '');
    this.code = isFromService ? error.code : '';
    if (status === 429 || status >= 500) this.status = status;
  }
}

/** The data of a call to a table or a database function. Throws a `DataError` if the call is refused. */
export const dataOf = async <T>(call: PromiseLike<PostgrestSingleResponse<T>>, ms?: number): Promise<T> =>
  (await answerOf(call, ms)).data;

/** Like `dataOf`, for calls that also ask for the exact count. */
export async function dataAndCountOf<T>(call: PromiseLike<PostgrestSingleResponse<T>>, ms?: number) {
  const { data, count } = await answerOf(call, ms);
  if (count === null) throw new Error('The answer names no count');
  return { data, count };
}

export async function answerOf<T>(call: PromiseLike<PostgrestSingleResponse<T>>, ms?: number) {
  const answer = await withTimeout(call, ms);
  if (answer.error) throw new DataError(answer);
  return answer;
}

/**
 * The errors of the backend's client, by name: importing their classes would add the whole client to pages that don't
 * use it.
 */
interface ClientErrors {
  FunctionsFetchError: FunctionsFetchError;
  FunctionsHttpError: FunctionsHttpError;
  AuthRetryableFetchError: Error;
}

const isNamed = <Name extends keyof ClientErrors>(error: unknown, name: Name): error is ClientErrors[Name] =>
  Object(error).name === name;

const wordIn = (value: unknown) => (typeof value === 'string' ? value : '');

/** An edge function, or the gateway before it, answered with an error status. The message is the body's `error`. */
export class FunctionError extends Error {
  status: number;
  /** Such as "rate_limited"; empty when the body names none. */
  code: string;
  /** Empty if the answer was no JSON object. */
  body: Record<string, unknown>;

  constructor(status: number, body: Record<string, unknown>) {
    super(wordIn(body.error));
    this.status = status;
    this.code = wordIn(body.code);
    this.body = body;
  }
}

/**
 * Returns the body of an edge function's answer, unchecked: `replyOf(getClient().functions.invoke(…), ms)`. Throws a
 * `FunctionError` for an error status, and another error if no answer came: see `functionRefusalOf`.
 */
export const replyOf = (
  call: PromiseLike<{ data: unknown; error: unknown }>,
  ms?: number,
): Promise<unknown> => withTimeout(call.then(bodyOf), ms);

async function bodyOf({ data, error }: { data: unknown; error: unknown }): Promise<unknown> {
  if (!error) return data;
  if (!isNamed(error, 'FunctionsHttpError')) throw error;
  const response = error.context as Response;
  const body: unknown = await response.json().catch(() => null);
  throw new FunctionError(response.status, isRecord(body) ? body : {});
}

/** Statuses of the gateway: it gave up waiting, or stopped the function midway. */
const CUT_OFF = [504, 546];

/**
 * The function's own refusal, from a failure of `replyOf`. Null if the answer never came: the function may have done
 * its work.
 */
export function functionRefusalOf(failure: unknown): FunctionError | null {
  if (!(failure instanceof FunctionError) || CUT_OFF.includes(failure.status)) return null;
  const isFromProxy = failure.status >= 500 && !failure.code && !failure.message;
  return isFromProxy ? null : failure;
}

export const isNetReachable = (state: NetworkState): boolean =>
  state.isConnected !== false && state.isInternetReachable !== false;

const UNREACHED = new RegExp(
  'network request failed|network error|fetch failed|failed to fetch|timed out|timeout|aborted' +
    '|internet connection|ECONN|ETIMEDOUT|ENOTFOUND' +
    // Safari and Firefox
    '|load failed|networkerror',
  'i',
);

/** The original failure. If an edge function wasn't reached, the client wraps it in an error with another message. */
export const causeOf = (failure: unknown): unknown =>
  isNamed(failure, 'FunctionsFetchError') ? failure.context : failure;

export const messageOf = (failure: unknown): string => String(Object(failure).message ?? '');

/** Whether a failure, or its text, looks as if the backend was not reached. */
export function isOfflineFailure(raised: unknown): boolean {
  const failure = causeOf(raised);
  if (!failure) return false;
  if (isNamed(failure, 'AuthRetryableFetchError')) return true;
  return UNREACHED.test(typeof failure === 'string' ? failure : String((failure as Error).message));
}

/**
 * Runs a write that can be repeated without harm. If no answer comes, it may still have arrived. So it is sent once
 * more, before the user is told that nothing has changed.
 */
export async function withSecondTry<Answer>(write: () => Promise<Answer>): Promise<Answer> {
  try {
    return await write();
  } catch (failure) {
    if (!isOfflineFailure(failure)) throw failure;
    return write();
  }
}

/** Whether a write failed because a value that must be unique, such as the key, is already in another row. */
export const isDuplicateKey = (failure: unknown): failure is DataError =>
  failure instanceof DataError && failure.code === '23505';

export const generateLocalUuid = randomUuid;

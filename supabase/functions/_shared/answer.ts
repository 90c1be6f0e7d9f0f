import { inspect } from 'node:util';
import { corsHeaders } from '@supabase/supabase-js/cors';
import type { z } from 'zod';

/** Reads a setting of the project, such as an address or a key. */
export type Env = (name: string) => string | undefined;
export type Handler = (request: Request, env: Env) => Promise<Response>;

/**
 * Thrown by a handler that refuses a request. `code` is for the app, `text` for people. Use status 401 only if there is
 * no session, and avoid 403: after either, the app renews its session and may sign the user out.
 */
export class Refusal extends Error {
  readonly code: string;
  readonly text?: string;
  readonly status: number;
  constructor(code: string, text?: string, status = 400) {
    super(code);
    this.code = code;
    this.text = text;
    this.status = status;
  }
}

/** The header with the session of a client or accountant who has signed in on our site. See `siteSession.ts`. */
export const SITE_SESSION_HEADER = 'x-site-session';

/** Runs a handler, and lets pages on other hosts read its response. */
export async function answerRequest(handler: Handler, request: Request, env: Env): Promise<Response> {
  const response = request.method === 'OPTIONS' ? new Response(null) : await run(handler, request, env);
  const headers = new Headers(response.headers);
  for (const [name, value] of Object.entries(corsHeaders)) headers.set(name, value);
  headers.append('Access-Control-Allow-Headers', SITE_SESSION_HEADER);
  return new Response(response.body, { status: response.status, headers });
}

/**
 * The database's errors about requests that contain null characters or half emojis. `storableText` removes such
 * characters from a text.
 */
const UNSTORABLE =
  /unsupported Unicode escape|invalid byte sequence|invalid input syntax for type json|Empty or invalid json/;

async function run(handler: Handler, request: Request, env: Env): Promise<Response> {
  try {
    return await handler(request, env);
  } catch (error) {
    if (error instanceof Refusal) {
      const { code, text, status } = error;
      return Response.json({ success: false, code, error: text }, { status });
    }
    logFault(error);
    const [code, status] = UNSTORABLE.test(String(error))
      ? ['invalid_request', 400]
      : ['internal_error', 500];
    return Response.json({ success: false, code }, { status });
  }
}

export const logFault = (error: unknown): void => console.error(withoutQueries(inspect(error)));

/** The error of a failed `fetch` quotes its URL, and some services take their key in the query. */
const withoutQueries = (text: string) => text.replace(/\?[\w%.-]+=[^\s'")]*/g, '?…');

/** Far more than a form or a few thousand ids need. A function that takes files passes its own limit. */
const MOST_BYTES = 256 * 1024;

/** The request's JSON, checked and typed. Refuses a body of more than `mostBytes`. */
export async function bodyOf<T extends z.ZodType>(
  request: Pick<Request, 'body'>,
  schema: T,
  mostBytes = MOST_BYTES,
): Promise<z.output<T>> {
  const text = await textOf(request, mostBytes);
  const body: unknown = await new Response(text).json().catch(() => undefined);
  const { success, data } = schema.safeParse(body);
  if (!success) throw new Refusal('invalid_request');
  return data;
}

/** Returns the body's text unchanged, so that its signature can be checked. Refuses a body of more than `mostBytes`. */
export async function textOf({ body }: Pick<Request, 'body'>, mostBytes = MOST_BYTES): Promise<string> {
  if (!body) return '';
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let text = '';
  let bytes = 0;
  // Content-Length may be missing or false, so the bytes are counted. A body that is too large is still read to its
  // end: if it were cut off, the sender would see a network error, not the refusal.
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    bytes += chunk.value.length;
    if (bytes <= mostBytes) text += decoder.decode(chunk.value, { stream: true });
  }
  if (bytes > mostBytes) throw new Refusal('too_large');
  return text + decoder.decode();
}

export const isRefusal = (error: unknown, code: string): boolean =>
  error instanceof Refusal && error.code === code;

import { corsHeaders } from '@supabase/supabase-js/cors';
import type { z } from 'zod';

/** Reads a setting of the project: its addresses, keys and secrets. */
export type Env = (name: string) => string | undefined;
export type Handler = (request: Request, env: Env) => Promise<Response>;

/** Raised by a handler for a request that it turns down; `code` tells the app why, `text` a person. */
export class Refusal extends Error {
  readonly code: string;
  readonly text?: string;
  constructor(code: string, text?: string) {
    super(code);
    this.code = code;
    this.text = text;
  }
}

/** Runs a handler for any caller, also a browser, whose page lies on another host. */
export async function answer(handler: Handler, request: Request, env: Env): Promise<Response> {
  const response = request.method === 'OPTIONS' ? new Response(null) : await run(handler, request, env);
  const headers = new Headers(response.headers);
  for (const [name, value] of Object.entries(corsHeaders)) headers.set(name, value);
  return new Response(response.body, { status: response.status, headers });
}

async function run(handler: Handler, request: Request, env: Env): Promise<Response> {
  try {
    return await handler(request, env);
  } catch (error) {
    // Never 401 or 403, which end the app's session.
    if (error instanceof Refusal) {
      return Response.json({ success: false, code: error.code, error: error.text }, { status: 400 });
    }
    console.error(error);
    return Response.json({ success: false, code: 'internal_error' }, { status: 500 });
  }
}

/** The request's JSON, checked and typed. */
export async function bodyOf<T extends z.ZodType>(
  request: Pick<Request, 'json'>,
  schema: T,
): Promise<z.output<T>> {
  const body: unknown = await request.json().catch(() => undefined);
  const { success, data } = schema.safeParse(body);
  if (!success) throw new Refusal('invalid_request');
  return data;
}

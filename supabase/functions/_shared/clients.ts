import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { Refusal, type Env } from './answer.ts';

/** A database client that skips all row security: check first what the caller may do. */
export function serverClient(
  env: Env,
  global?: { headers?: Record<string, string>; fetch?: typeof fetch },
): SupabaseClient {
  // Checked here, as nearly every function needs this client. Without `SITE_URL`, links in messages would lead nowhere.
  if (!env('SITE_URL')) throw new Refusal('server_misconfigured');
  const secretKeys = JSON.parse(env('SUPABASE_SECRET_KEYS')!) as { default: string };
  return createClient(env('SUPABASE_URL')!, secretKeys.default, {
    auth: { persistSession: false, autoRefreshToken: false },
    global,
  });
}

/** The signed-in user's id, or null if the request has no session. */
export async function callerId(request: Request, server: SupabaseClient): Promise<string | null> {
  const token = request.headers.get('authorization')?.replace(/^bearer /i, '');
  const { data, error } = await server.auth.getUser(token ?? '');
  // Only a refused token means "no session". After other errors, the app must not sign its user out.
  if (error && ![400, 401, 403, 404].includes(error.status!)) throw error;
  return data.user?.id ?? null;
}

export async function signedInCaller(request: Request, server: SupabaseClient): Promise<string> {
  const id = await callerId(request, server);
  if (!id) throw new Refusal('not_signed_in', undefined, 401);
  return id;
}

import { type Env, Refusal } from './answer.ts';

const digestOf = async (text: string) =>
  new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))).join();

/** For a function that only the database calls, with `private.call_function`. */
export async function requireOwnServer(request: Request, env: Env): Promise<void> {
  const secretKeys = Object.values(JSON.parse(env('SUPABASE_SECRET_KEYS')!) as Record<string, string>);
  // Digests are compared, so that the time it takes tells nothing of the key.
  const known = await Promise.all(secretKeys.map(digestOf));
  if (!known.includes(await digestOf(request.headers.get('apikey') ?? ''))) throw new Refusal('server_only');
}

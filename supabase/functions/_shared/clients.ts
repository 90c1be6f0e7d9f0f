import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { Refusal, type Env } from './answer.ts';
import type { Database, Json } from './database.ts';

type Schema = Database['public'];
type Tables = Schema['Tables'];
type Functions = Schema['Functions'];
/** What JSON holds isn't checked: the code that reads it has its own types for it. */
type Read<Columns> = { [Name in keyof Columns]: Json extends Columns[Name] ? any : Columns[Name] };
/** The names are checked, but not the values: a time may be sent as a `Date`. */
type Sent<Columns> = { [Name in keyof Columns]?: unknown };

/** The server's client for the database of `supabase/migrations`. */
export type Server = SupabaseClient<{
  public: {
    Tables: {
      [Name in keyof Tables]: {
        Row: Read<Tables[Name]['Row']>;
        Insert: Sent<Tables[Name]['Row']>;
        Update: Sent<Tables[Name]['Row']>;
        Relationships: Tables[Name]['Relationships'];
      };
    };
    Views: Schema['Views'];
    Functions: {
      [Name in keyof Functions]: Omit<Functions[Name], 'Args' | 'Returns'> & {
        Args: Sent<Functions[Name]['Args']>;
        Returns: Functions[Name]['Returns'] extends (infer Row extends object)[] ? Read<Row>[] : any;
      };
    };
  };
}>;

/** A database client that skips all row security: check first what the caller may do. */
export function serverClient(
  env: Env,
  global?: { headers?: Record<string, string>; fetch?: typeof fetch },
): Server {
  // Checked here, as nearly every function needs this client. Without `SITE_URL`, links in messages would lead nowhere.
  if (!env('SITE_URL')) throw new Refusal('server_misconfigured');
  const secretKeys = JSON.parse(env('SUPABASE_SECRET_KEYS')!) as { default: string };
  return createClient(env('SUPABASE_URL')!, secretKeys.default, {
    auth: { persistSession: false, autoRefreshToken: false },
    global,
  });
}

/** The signed-in user's id, or null if the request has no session. */
export async function callerId(request: Request, server: Server): Promise<string | null> {
  const token = request.headers.get('authorization')?.replace(/^bearer /i, '');
  const { data, error } = await server.auth.getUser(token ?? '');
  // Only a refused token means "no session". After other errors, the app must not sign its user out.
  if (error && ![400, 401, 403, 404].includes(error.status!)) throw error;
  return data.user?.id ?? null;
}

export async function signedInCaller(request: Request, server: Server): Promise<string> {
  const id = await callerId(request, server);
  if (!id) throw new Refusal('not_signed_in', undefined, 401);
  return id;
}

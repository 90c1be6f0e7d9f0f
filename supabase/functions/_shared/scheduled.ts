import { type Env, type Handler, logFault, Refusal } from './answer.ts';
import { serverClient, type Server } from './clients.ts';

/** The hosted service keeps a function running until `work` ends, even after its response. */
declare const EdgeRuntime: { waitUntil(work: Promise<unknown>): void };

/**
 * The hosted service ends a function after two seconds of processor time, most of which goes into requests. After this
 * many requests, there is still time to finish what is under way.
 */
const MOST_REQUESTS = 500;
/**
 * After this time, a run begins nothing new, but only finishes what it has begun. Two minutes after its start, the
 * database may start another run, so it should have ended by then.
 */
const MOST_MS = 40_000;

/** One run of a function that the database calls. */
export interface Run {
  server: Server;
  env: Env;
  /** Call it before you begin anything new. If it returns false, the next run begins as soon as this one has ended. */
  hasRoom: () => boolean;
}

/**
 * A function that only the database calls, with `private.call_function`. It responds before it works, as the database's
 * next calls wait for the response. A call during a run starts another run after it.
 */
export function scheduled(work: (run: Run) => Promise<void>): Handler {
  return async (request, env) => {
    await requireOwnServer(request, env);
    let left = MOST_REQUESTS;
    const server = serverClient(env, {
      fetch: (input, init) => {
        left -= 1;
        return fetch(input, init);
      },
    });
    const p_name = new URL(request.url).pathname.split('/')[1];
    const { data: p_begun_at } = await server.rpc('begin_run', { p_name }).throwOnError();
    if (!p_begun_at) return Response.json({ success: true });

    const end = Date.now() + MOST_MS;
    let p_is_cut = false;
    const hasRoom = () => {
      p_is_cut ||= left <= 0 || Date.now() > end;
      return !p_is_cut;
    };
    const ended = work({ server, env, hasRoom })
      .catch(logFault)
      .then(() => server.rpc('end_run', { p_name, p_begun_at, p_is_cut }).throwOnError())
      .catch(logFault);
    EdgeRuntime.waitUntil(ended);
    return Response.json({ success: true });
  };
}

const digestOf = async (text: string) =>
  new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))).join();

async function requireOwnServer(request: Request, env: Env): Promise<void> {
  const secretKeys = Object.values(JSON.parse(env('SUPABASE_SECRET_KEYS')!) as Record<string, string>);
  // Digests are compared, so that the time it takes tells nothing of the key.
  const known = await Promise.all(secretKeys.map(digestOf));
  if (!known.includes(await digestOf(request.headers.get('apikey') ?? ''))) throw new Refusal('server_only');
}

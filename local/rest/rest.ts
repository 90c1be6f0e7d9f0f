import type { PoolClient } from 'pg';
import { asCaller } from '../db.ts';
import { callerOf, TokenError, type Claims } from '../keys.ts';
import type { RegionSetup, Service } from '../region.ts';
import { keepCatalog } from './catalog.ts';
import { refusalOf, RestError } from './errors.ts';
import { planFor, type Answer, type Plan } from './plan.ts';
import { readRequest, type Ask } from './request.ts';

/** The tables and functions of schema `public`, as the app's client asks for them. */
export function restService({ db, keys }: RegionSetup): Service {
  const catalog = keepCatalog(db);

  return async (request) => {
    let caller: Claims | undefined;
    try {
      caller = await authenticate(request, keys.secret);
      const ask = await readRequest(request);
      const plan = await catalog.use((known) => planFor(known, ask));
      return await asCaller(db, caller, (tx) => run(tx, plan, ask));
    } catch (error) {
      const { status, code, message, details, hint } = refusalOf(error, caller?.role !== 'anon');
      return Response.json({ code, message, details, hint }, { status });
    }
  };
}

async function authenticate(request: Request, secret: string): Promise<Claims> {
  if (!request.headers.has('apikey')) throw new RestError(401, 'PGRST302', 'No API key found in request');
  try {
    return await callerOf(request, secret);
  } catch (error) {
    if (!(error instanceof TokenError)) throw error;
    throw new RestError(401, error.reason === 'expired' ? 'PGRST303' : 'PGRST301', error.message);
  }
}

/** Raises what the client must not take for success, so that the transaction is rolled back. */
async function run(tx: PoolClient, plan: Plan, ask: Ask): Promise<Response> {
  if (plan.isReadOnly) await tx.query('set transaction read only');
  const result = await tx.query<Answer>(plan.text, plan.values);
  const { body, rows, total } = plan.hasAnswer
    ? result.rows[0]!
    : { body: null, rows: result.rowCount ?? 0, total: result.rowCount ?? 0 };

  const headers = { 'content-range': rangeOf(ask, rows, total) };
  const isCreated = ask.method === 'POST' && !ask.isCall;
  if (body === null) return new Response(null, { status: isCreated ? 201 : 204, headers });
  if (plan.isOne && rows !== 1) {
    const details = `The result contains ${rows} rows`;
    throw new RestError(406, 'PGRST116', 'Cannot coerce the result to a single JSON object', details);
  }
  return new Response(ask.method === 'HEAD' ? null : plan.isOne ? body.slice(1, -1) : body, {
    status: isCreated ? 201 : 200,
    headers: { ...headers, 'content-type': 'application/json; charset=utf-8' },
  });
}

/** "0-9/57": the rows of this answer among all; without a count "0-9/*". */
function rangeOf({ query, prefer }: Ask, rows: number, total: number): string {
  const first = query.rows.offset ?? 0;
  const range = rows ? `${first}-${first + rows - 1}` : '*';
  return `${range}/${prefer.has('count') ? total : '*'}`;
}

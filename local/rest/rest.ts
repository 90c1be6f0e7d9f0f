import type { PoolClient } from 'pg';
import { asCaller } from '../db.ts';
import { callerOf, TokenError, type Claims } from '../keys.ts';
import type { RegionSetup, Service } from '../region.ts';
import { createCatalogReader } from './catalog.ts';
import { refusalOf, RestError } from './errors.ts';
import { planFor, type Answer, type Plan } from './plan.ts';
import { readRequest, type Ask } from './request.ts';

/** The tables and functions of schema `public`, as the app's client asks for them. */
export function restService({ db, keys }: RegionSetup): Service {
  const catalog = createCatalogReader(db);

  return async (request) => {
    let caller: Claims | undefined;
    try {
      caller = await authenticate(request, keys.secret);
      const ask = await readRequest(request);
      const plan = await catalog.use((known) => planFor(known, ask));
      return await asCaller(db, caller, (tx) => run(tx, plan, ask), Object.fromEntries(request.headers));
    } catch (error) {
      const { status, code, message, details, hint } = refusalOf(error, caller?.role !== 'anon');
      if (request.method === 'HEAD') return new Response(null, { status });
      return Response.json({ code, message, details, hint }, { status });
    }
  };
}

async function authenticate(request: Request, secret: string): Promise<Claims> {
  try {
    return await callerOf(request, secret);
  } catch (error) {
    if (!(error instanceof TokenError)) throw error;
    throw new RestError(401, error.reason === 'expired' ? 'PGRST303' : 'PGRST301', error.message);
  }
}

/** Throws a `RestError` if the answer must be refused, so that the transaction is rolled back. */
async function run(tx: PoolClient, plan: Plan, ask: Ask): Promise<Response> {
  if (plan.isReadOnly) await tx.query('set transaction read only');
  if (plan.limit) await tx.query(`select set_config('statement_timeout', $1, true)`, [plan.limit]);
  const result = await tx.query<Answer>(plan.text, plan.values);
  const changed = result.rowCount ?? 0;
  const { body, rows, total } = plan.hasAnswer
    ? result.rows[0]!
    : { body: null, rows: changed, total: changed };
  const first = ask.query.rows.offset ?? 0;

  // A function that returns nothing is one answer.
  if (plan.isOne && rows !== 1 && (plan.hasAnswer || !ask.isCall)) {
    const details = `The result contains ${rows} rows`;
    throw new RestError(406, 'PGRST116', 'Cannot coerce the result to a single JSON object', details);
  }
  if (ask.wantsCount && first > total) {
    const details = `An offset of ${first} was requested, but there are only ${total} rows.`;
    throw new RestError(416, 'PGRST103', 'Requested range not satisfiable', details);
  }

  const range = rows ? `${first}-${first + rows - 1}` : '*';
  const headers = { 'content-range': `${range}/${ask.wantsCount ? total : '*'}` };
  const isNew = ask.method === 'POST' && !ask.isCall;
  if (body === null) return new Response(null, { status: isNew ? 201 : 204, headers });
  const isPart = ask.wantsCount && rows < total;
  return new Response(!ask.wantsBody ? null : plan.isOne ? body.slice(1, -1) : body, {
    status: isNew ? 201 : isPart ? 206 : 200,
    headers: { ...headers, 'content-type': 'application/json; charset=utf-8' },
  });
}

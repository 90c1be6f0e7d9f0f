import type { Pool, PoolClient } from 'pg';
import type { Claims } from './keys.ts';

/**
 * Runs `work` in one transaction with the caller's role, claims and headers, so that row security decides. A statement
 * ends at the role's time limit. An error rolls everything back.
 */
export async function asCaller<T>(
  db: Pool,
  claims: Claims,
  work: (tx: PoolClient) => Promise<T>,
  headers: Record<string, string> = {},
): Promise<T> {
  return inTransaction(db, async (tx) => {
    await tx.query({
      name: 'become the caller', // so that each connection prepares it only once
      text: `select set_config('role', $1, true), set_config('request.jwt.claims', $2, true),
        set_config('request.headers', $3, true), set_config('statement_timeout', (
          select split_part(setting, '=', 2) from pg_roles, unnest(rolconfig) setting
          where rolname in ($1, 'authenticator') and setting like 'statement_timeout=%'
          order by rolname = 'authenticator' limit 1), true)`,
      values: [claims.role, JSON.stringify(claims), JSON.stringify(headers)],
    });
    return work(tx);
  });
}

export async function inTransaction<T>(db: Pool, work: (tx: PoolClient) => Promise<T>): Promise<T> {
  const tx = await db.connect();
  let broken: Error | undefined;
  try {
    await tx.query('begin');
    const result = await work(tx);
    await tx.query('commit');
    return result;
  } catch (error) {
    await tx.query('rollback').catch((failure: Error) => {
      broken = failure;
    });
    throw error;
  } finally {
    tx.release(broken);
  }
}

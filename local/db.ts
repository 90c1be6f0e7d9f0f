import type { Pool, PoolClient } from 'pg';
import type { Claims } from './keys.ts';

/**
 * Runs `work` in one transaction with the caller's role and claims, so that row security decides.
 * An error rolls everything back.
 */
export async function asCaller<T>(
  db: Pool,
  claims: Claims,
  work: (tx: PoolClient) => Promise<T>,
): Promise<T> {
  return inTransaction(db, async (tx) => {
    await tx.query(`select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)`, [
      claims.role,
      JSON.stringify(claims),
    ]);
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

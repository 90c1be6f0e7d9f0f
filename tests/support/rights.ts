import type { Pool } from 'pg';
import { asCaller } from '../../local/db.ts';
import { people, type PersonName } from './people.ts';

const everybody = [...(Object.keys(people) as PersonName[]), 'nobody'] as const;

/**
 * The people for whom this statement finds a row and isn't refused, such as "owner office". Each tries it on the same
 * data.
 */
export async function whoCan(db: Pool, sql: string): Promise<string> {
  const able = [];
  for (const who of everybody) {
    const claims =
      who === 'nobody' ? { role: 'anon' as const } : { role: 'authenticated' as const, sub: people[who].id };
    let rows: number | null = 0;
    const attempt = asCaller(db, claims, async (tx) => {
      rows = (await tx.query(sql)).rowCount;
      throw undo;
    });
    await attempt.catch((error: Error & { code?: string }) => {
      const isRefusal = error.code === '42501' || error.message === 'Access denied';
      if (error !== undo && !isRefusal) throw error;
    });
    if (rows) able.push(who);
  }
  return able.join(' ');
}

const undo = new Error('Undone, so that the next one finds the same data');

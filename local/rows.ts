import { escapeIdentifier, type Pool, type PoolClient } from 'pg';
import type { Database } from '../src/core/database.ts';

type Tables = Database['public']['Tables'];
export type TableName = keyof Tables;
export type Row<T extends TableName> = Tables[T]['Row'];
export type NewRow<T extends TableName> = Tables[T]['NewRow'];

/** Adds rows as the server itself does, past row security. What a row leaves out gets its default. */
export async function insertRows<T extends TableName>(
  db: Pool | PoolClient,
  table: T,
  rows: NewRow<T>[],
): Promise<void> {
  const alike = Object.values(Object.groupBy(rows, (row) => Object.keys(row).join()));
  for (const group of alike) {
    const columns = Object.keys(group![0]!).map(escapeIdentifier).join();
    const name = escapeIdentifier(table);
    await db.query(
      `insert into ${name} (${columns}) select ${columns} from json_populate_recordset(null::${name}, $1)`,
      [JSON.stringify(group)],
    );
  }
}

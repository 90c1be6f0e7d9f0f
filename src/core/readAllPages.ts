import type { PostgrestSingleResponse } from '@supabase/supabase-js';
import { DataError } from './net';

/** Asks for the rows from one index to another, both included. The query needs an order without ties. */
type FetchPage<Row> = (first: number, last: number) => PromiseLike<PostgrestSingleResponse<Row[]>>;

/** Every row of a query, or the failure of the first page that has one: never a part of them. */
export async function readAllPages<Row>(fetchPage: FetchPage<Row>, pageSize = 200): Promise<Row[]> {
  const rows: Row[] = [];
  for (let first = 0; ; first += pageSize) {
    const answer = await fetchPage(first, first + pageSize - 1);
    if (answer.error) throw new DataError(answer);
    const page = answer.data ?? [];
    rows.push(...page);
    if (page.length < pageSize) return rows;
  }
}

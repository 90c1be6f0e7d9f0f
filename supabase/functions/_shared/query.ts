import type { PostgrestSingleResponse } from '@supabase/supabase-js';

export type QueryAnswer<Row> = PromiseLike<PostgrestSingleResponse<Row[]>>;

interface Request<Row> {
  range(
    first: number,
    last: number,
  ): QueryAnswer<Row> & { setHeader(name: string, value: string): QueryAnswer<Row> };
  gte(column: 'id', value: string): Request<Row>;
  lt(column: 'id', value: string): Request<Row>;
}

/** Builds the query anew for each request. Its table must have an `id`. */
export type Query<Row> = () => Request<Row>;

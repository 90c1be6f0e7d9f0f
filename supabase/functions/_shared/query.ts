import type { PostgrestSingleResponse } from '@supabase/supabase-js';

interface Page<Row> extends PromiseLike<PostgrestSingleResponse<Row[]>> {
  setHeader(name: string, value: string): PromiseLike<PostgrestSingleResponse<Row[]>>;
}

/** Builds the query anew for each page. It needs an order without ties, so end it with `.order('id')`. */
export type Query<Row> = () => { range(first: number, last: number): Page<Row> };

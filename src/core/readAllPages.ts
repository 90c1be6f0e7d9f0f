import type { Query } from '../../supabase/functions/_shared/query';
import { readAll } from '../../supabase/functions/_shared/readAll';
import { getClientRevision } from './backend/state';
import { answerOf } from './net';

export interface Options<Row> {
  /** The time limit of each answer. */
  ms?: number;
  /** Called before each request. If it returns false, the read fails. */
  isWanted?: () => boolean;
  pageRows?: number;
  /** The query's order, for lists of thousands: these are read in parts by id, and sorted afterwards. */
  compare?: (a: Row, b: Row) => number;
}

/** Every row of a query, or a failure: never a part of them. */
export const readAllPages = <Row>(query: Query<Row>, options: Options<Row> = {}): Promise<Row[]> => {
  const { ms, isWanted, pageRows, compare } = options;
  const revision = getClientRevision();
  const wanted: Query<Row> = () => {
    // After another sign-in, or when an accountant has opened another business, the remaining rows must not be shown.
    const isSameReader = getClientRevision() === revision;
    if (!isSameReader || (isWanted && !isWanted())) throw new Error('Nobody waits for the list any more');
    return query();
  };
  return readAll(wanted, { ask: (answer) => answerOf(answer, ms), pageRows, compare });
};

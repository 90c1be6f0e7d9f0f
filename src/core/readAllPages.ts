import type { Query } from '../../supabase/functions/_shared/query';
import { IncompleteListError, readAll } from '../../supabase/functions/_shared/readAll';
import { getClientRevision } from './backend/state';
import { answerOf } from './net';

interface Options<Row> {
  /** The time limit of each answer. */
  ms?: number;
  /** Called before each request. If it returns false, the read fails. */
  isWanted?: () => boolean;
  pageRows?: number;
  /** The query's order, for lists of thousands: these are read in parts by id, and sorted afterwards. */
  compare?: (a: Row, b: Row) => number;
}

/** Returns every row of a query. Throws instead of returning only some. */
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

const REPORT_MS = 15_000;

/** All rows of a report's query. Throws "report_incomplete" if there are too many, or if their number keeps growing. */
export async function readReportPages<Row>(
  query: Query<Row>,
  isWanted?: Options<Row>['isWanted'],
  compare?: Options<Row>['compare'],
): Promise<Row[]> {
  try {
    return await readAllPages(query, { isWanted, ms: REPORT_MS, compare });
  } catch (failure) {
    throw failure instanceof IncompleteListError ? new Error('report_incomplete') : failure;
  }
}

import type { Query } from '../../supabase/functions/_shared/query';
import { countedOf, dataOf } from './net';

export interface Options {
  /** The time limit of each page. */
  ms?: number;
  /** Asked before each page: once it says no, the read fails. */
  isWanted?: () => boolean;
  pageRows?: number;
  /** A longer list is refused after its first page. */
  mostRows?: number;
}

/** The list is longer than wanted, or kept changing while it was read. */
export class IncompleteListError extends Error {}

/** A list up to this long comes in one round trip, unless its caller wants smaller pages. */
const ROWS_AT_A_TIME = 5000;
const TRIES = 3;

/**
 * Every row of a query, or a failure: never a part of them. The first page brings the count, and the other
 * pages come side by side.
 */
export async function readAllPages<Row>(query: Query<Row>, options: Options = {}): Promise<Row[]> {
  for (let tries = 0; tries < TRIES; tries += 1) {
    const rows = await readOnce(query, options);
    if (rows) return rows;
  }
  throw new IncompleteListError('The list kept changing while it was read');
}

/**
 * A row that is added or removed between two requests shifts all later ones, so that one would be missed or come
 * twice. To notice it, each page begins with the last row of the page before. Returns null when they differ.
 */
async function readOnce<Row>(query: Query<Row>, options: Options): Promise<Row[] | null> {
  const { ms, isWanted, pageRows = ROWS_AT_A_TIME, mostRows = Infinity } = options;
  function pageAt(offset: number, size: number) {
    if (isWanted && !isWanted()) throw new Error('Nobody waits for the list any more');
    return query().range(offset, offset + size - 1);
  }

  const first = await countedOf(pageAt(0, pageRows).setHeader('Prefer', 'count=exact'), ms);
  if (first.count > mostRows) throw new IncompleteListError(`The list has ${first.count} rows`);
  const rows = first.data;
  if (rows.length >= first.count) return rows;

  // The backend may be set to answer with fewer rows than were asked for.
  const size = rows.length;
  if (size < 2) return null; // too few to overlap
  const offsets: number[] = [];
  for (let offset = size - 1; offset < first.count; offset += size - 1) offsets.push(offset);

  let lastPage = rows;
  while (offsets.length) {
    const reads = offsets
      .splice(0, Math.ceil(ROWS_AT_A_TIME / pageRows))
      .map(async (offset) => dataOf(pageAt(offset, size), ms));
    for (const page of await Promise.all(reads)) {
      if (JSON.stringify(page[0]) !== JSON.stringify(rows.at(-1))) return null;
      rows.push(...page.slice(1));
      lastPage = page;
    }
  }
  // A full last page: the list has grown beyond it.
  return lastPage.length < size ? rows : null;
}

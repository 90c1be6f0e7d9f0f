import type { QueryAnswer, Query } from './query.ts';

/** The list is longer than a phone or a function has room for, or kept changing while it was read. */
export class IncompleteListError extends Error {}

interface Reader<Row> {
  /** Waits for an answer. Throws when the request fails. */
  ask: (answer: QueryAnswer<Row>) => Promise<{ data: Row[]; count: number | null }>;
  pageRows?: number;
  /** The query's order. Sorts a list that was read in parts. */
  compare?: (a: Row, b: Row) => number;
}

/** The most rows in one answer. Longer answers take too long on a weak connection. */
const ROWS_AT_A_TIME = 5000;
const PARTS_AT_ONCE = 3;
/** So many rows take some 200 MB, and a function has 256. */
export const MOST_ROWS = 200_000;
const TRIES = 3;
/** How many values the first four digits of an id can have. */
const STARTS = 0x10000;

/**
 * Returns every row of a query, or throws. A list that is too long for one answer is read in parts, by the first digits
 * of the ids. These are random and never change, so no row is missed or comes twice, whatever changes meanwhile.
 */
export async function readAll<Row>(query: Query<Row>, reader: Reader<Row>): Promise<Row[]> {
  const { ask, pageRows = ROWS_AT_A_TIME, compare } = reader;
  const { data: rows, count } = await ask(
    query()
      .range(0, pageRows - 1)
      .setHeader('Prefer', 'count=exact'),
  );
  if (count === null) throw new Error('The answer names no count');
  if (rows.length >= count) return rows;
  if (count > MOST_ROWS) throw new IncompleteListError(`The list has ${count} rows`);

  // The backend may be set to answer with fewer rows than were asked for.
  const size = rows.length;
  // Chance makes some parts longer than others.
  let parts = Math.ceil((count / size) * 1.25) + 1;
  for (let tries = 0; tries < TRIES; tries += 1, parts *= 2) {
    const all = await readParts(query, ask, parts, size);
    if (all) return compare ? all.sort(compare) : all;
  }
  throw new IncompleteListError('The list kept growing while it was read');
}

/** Null when a part may have more rows than fit into an answer. */
async function readParts<Row>(
  query: Query<Row>,
  ask: Reader<Row>['ask'],
  parts: number,
  size: number,
): Promise<Row[] | null> {
  const startOf = (part: number) => {
    const digits = Math.round((part * STARTS) / parts).toString(16);
    return `${digits.padStart(4, '0')}0000-0000-0000-0000-000000000000`;
  };
  const rows: Row[] = [];
  for (let first = 0; first < parts; first += PARTS_AT_ONCE) {
    const some = Array.from({ length: Math.min(PARTS_AT_ONCE, parts - first) }, (_, index) => first + index);
    const pages = await Promise.all(
      some.map((part) => {
        const from = query().gte('id', startOf(part));
        return ask((part + 1 < parts ? from.lt('id', startOf(part + 1)) : from).range(0, size - 1));
      }),
    );
    if (pages.some(({ data }) => data.length >= size)) return null;
    for (const { data } of pages) for (const row of data) rows.push(row);
  }
  return rows;
}

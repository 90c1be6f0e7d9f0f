/**
 * A row that came inside another. The backend returns it alone or in a list, depending on how the two tables are
 * joined.
 */
export type Embedded<Row> = Row | readonly Row[] | null;

const isList = <Row>(rows: Row | readonly Row[]): rows is readonly Row[] => Array.isArray(rows);

export const embeddedRow = <Row extends object>(rows: Embedded<Row> | undefined): Row | null =>
  (rows && isList(rows) ? rows[0] : rows) ?? null;

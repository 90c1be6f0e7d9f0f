import type { Column, Table } from './catalog.ts';
import { RestError } from './errors.ts';
import type { Query } from './query.ts';
import { bind, quote, tableName, writtenColumn, type Statement } from './statement.ts';
import { conditionSql } from './where.ts';

/** The table's own name within a statement that writes to it. */
const TARGET = 'target';

export interface Body {
  /** As it came: numbers and the order of keys in JSON columns stay as they were written. */
  text: string;
  rows: Record<string, unknown>[];
  isList: boolean;
}

export interface InsertOptions {
  /** What happens to a row that is there already. */
  duplicates?: 'merge' | 'ignore';
  /** Columns that one of several rows lacks get their default, not null. */
  missingAsDefault: boolean;
}

export function parseBody(text: string): Body {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw invalidBody('Empty or invalid json');
  }
  const isList = Array.isArray(value);
  const rows = (isList ? value : [value]) as Record<string, unknown>[];
  if (rows.some((row) => typeof row !== 'object' || row === null || Array.isArray(row))) {
    throw invalidBody('The body must be a JSON object or an array of objects');
  }
  return { text, rows, isList };
}

const invalidBody = (message: string) => new RestError(400, 'PGRST102', message);

function writtenColumns(table: Table, { rows }: Body, named?: string[]): Column[] {
  const names = named ?? Object.keys(rows[0] ?? {});
  if (
    !named &&
    rows.some((row) => Object.keys(row).length !== names.length || names.some((name) => !(name in row)))
  ) {
    throw invalidBody('All object keys must match');
  }
  return names.map((name) => writtenColumn(table, name));
}

/** The body as rows of SQL values called `body`. */
function bodyRows(statement: Statement, { text, isList }: Body, columns: Column[]): string {
  const list = bind(statement, isList ? text : `[${text}]`);
  // A row needs a column, also when the body names none.
  const types = columns.map(({ name, type }) => `${quote(name)} ${type}`).join(', ') || '"" text';
  return `json_to_recordset(${list}::json) as body(${types})`;
}

export function insertSql(
  statement: Statement,
  table: Table,
  body: Body,
  { columns: named, onConflict }: Query,
  { duplicates, missingAsDefault }: InsertOptions,
): string {
  const columns = writtenColumns(table, body, named);
  const names = columns.map(({ name }) => quote(name));
  const into = `insert into ${tableName(table.name)} as ${TARGET} ${names.length ? `(${names.join(', ')})` : ''}`;
  const source = missingAsDefault
    ? rowsWithDefaults(statement, body, columns)
    : `select ${names.map((name) => `body.${name}`).join(', ')} from ${bodyRows(statement, body, columns)}`;

  const key = (onConflict ?? table.primaryKey).map((name) => quote(writtenColumn(table, name).name));
  if (!duplicates || !key.length) return `${into} ${source}`;
  const changes = names.map((name) => `${name} = excluded.${name}`).join(', ');
  const action = duplicates === 'merge' && changes ? `update set ${changes}` : 'nothing';
  return `${into} ${source} on conflict (${key.join(', ')}) do ${action}`;
}

function rowsWithDefaults(statement: Statement, { text, isList }: Body, columns: Column[]): string {
  const values = columns.map((column) => {
    const name = quote(column.name);
    if (!column.default) return `body.${name}`;
    return `case when item.value -> ${bind(statement, column.name)}::text is null then ${column.default} else body.${name} end`;
  });
  const list = bind(statement, isList ? text : `[${text}]`);
  const types = columns.map(({ name, type }) => `${quote(name)} ${type}`).join(', ') || '"" text';
  return `select ${values.join(', ')} from json_array_elements(${list}::json) as item(value), json_to_record(item.value) as body(${types})`;
}

export function updateSql(statement: Statement, table: Table, body: Body, query: Query): string {
  const columns = writtenColumns(table, body, query.columns);
  const changes = columns.map(({ name }) => `${quote(name)} = body.${quote(name)}`);
  return (
    `update ${tableName(table.name)} as ${TARGET} set ${changes.join(', ')}` +
    ` from ${bodyRows(statement, body, columns)}${chosenRows(statement, table, query, 'UPDATE')}`
  );
}

export function deleteSql(statement: Statement, table: Table, query: Query): string {
  return `delete from ${tableName(table.name)} as ${TARGET}${chosenRows(statement, table, query, 'DELETE')}`;
}

/** The hosted service never changes a whole table at once, and neither does this one. */
function chosenRows(statement: Statement, table: Table, { rows }: Query, verb: string): string {
  if (!rows.where.length) throw new RestError(400, '21000', `${verb} requires a WHERE clause`);
  const source = { table, alias: TARGET };
  return ` where ${rows.where.map((condition) => conditionSql(statement, source, condition)).join(' and ')}`;
}

export const RETURNING = ` returning ${TARGET}.*`;

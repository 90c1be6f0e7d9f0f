import { invalidBody, type Body } from './body.ts';
import type { Column, Table } from './catalog.ts';
import { RestError } from './errors.ts';
import type { Query } from './query.ts';
import type { Ask } from './request.ts';
import { bind, quote, tableName, writtenColumn, type Statement } from './statement.ts';
import { whereSql } from './where.ts';

/** The alias of the changed table within a statement. */
export const TARGET = 'target';

export function changeSql(statement: Statement, table: Table, ask: Ask): string {
  if (!ask.body) return deleteSql(statement, table, ask.query);
  if (ask.method === 'PATCH') return updateSql(statement, table, ask.body, ask.query);
  return insertSql(statement, table, ask.body, ask);
}

function columnsOf(table: Table, { rows }: Body, named?: string[]): Column[] {
  const names = named ?? Object.keys(rows[0] ?? {});
  const isAlike = (row: object) =>
    Object.keys(row).length === names.length && names.every((name) => Object.hasOwn(row, name));
  if (!named && !rows.every(isAlike)) throw invalidBody('All object keys must match');
  return names.map((name) => writtenColumn(table, name));
}

/** The rows of the body: `item.value` in JSON, `body` as columns. */
function bodyRows(statement: Statement, { text, isList }: Body, columns: Column[]): string {
  const items = `json_array_elements(${bind(statement, isList ? text : `[${text}]`)}::json) as item(value)`;
  const types = columns.map(({ name, type }) => `${quote(name)} ${type}`).join(', ');
  return types ? `${items}, json_to_record(item.value) as body(${types})` : items;
}

function insertSql(statement: Statement, table: Table, body: Body, { query, prefer }: Ask): string {
  // Without this, a column that only some rows have becomes null in the others.
  const missingAsDefault = prefer.get('missing') === 'default';
  const columns = columnsOf(table, body, query.columns);
  const names = columns.map(({ name }) => quote(name));
  const values = columns.map((column) => {
    const value = `body.${quote(column.name)}`;
    if (!missingAsDefault || !column.default) return value;
    const given = `item.value -> ${bind(statement, column.name)}::text`;
    return `case when ${given} is null then ${column.default} else ${value} end`;
  });
  const insert =
    `insert into ${tableName(table.name)} as ${TARGET} ${names.length ? `(${names.join(', ')})` : ''}` +
    ` select ${values.join(', ')} from ${bodyRows(statement, body, columns)}`;

  const key = (query.onConflict ?? table.primaryKey).map((name) => quote(writtenColumn(table, name).name));
  const duplicates = prefer.get('resolution');
  if (!duplicates || !key.length) return insert;
  const changes = names.map((name) => `${name} = excluded.${name}`).join(', ');
  const action = duplicates === 'merge-duplicates' && changes ? `update set ${changes}` : 'nothing';
  return `${insert} on conflict (${key.join(', ')}) do ${action}`;
}

function updateSql(statement: Statement, table: Table, body: Body, query: Query): string {
  const columns = columnsOf(table, body, query.columns);
  const changes = columns.map(({ name }) => `${quote(name)} = body.${quote(name)}`);
  const chosen = chosenRows(statement, table, query, 'UPDATE');
  const update = `update ${tableName(table.name)} as ${TARGET} set`;
  // No row is changed, but the statement needs a `set`.
  if (!changes.length)
    return `${update} ${quote([...table.columns.keys()][0]!)} = default${chosen} and false`;
  return `${update} ${changes.join(', ')} from ${bodyRows(statement, body, columns)}${chosen}`;
}

function deleteSql(statement: Statement, table: Table, query: Query): string {
  return `delete from ${tableName(table.name)} as ${TARGET}${chosenRows(statement, table, query, 'DELETE')}`;
}

/** The hosted service refuses to change a whole table at once, so this one does too. */
function chosenRows(statement: Statement, table: Table, { rows }: Query, verb: string): string {
  if (!rows.where.length) throw new RestError(400, '21000', `${verb} requires a WHERE clause`);
  return ` where ${whereSql(statement, { table, alias: TARGET }, rows.where)}`;
}

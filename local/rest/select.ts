import type { Table } from './catalog.ts';
import { RestError } from './errors.ts';
import { findLink, type Link } from './links.ts';
import { requireEmbed, type Embed, type Order, type Rows, type SelectedColumn } from './query.ts';
import type { Field } from './reader.ts';
import {
  bind,
  newAlias,
  quote,
  tableName,
  tableNamed,
  valueOf,
  type Source,
  type Statement,
} from './statement.ts';
import { whereSql } from './where.ts';

/** The parts of a select statement. Callers use them to read rows, to count them or to take one value. */
interface Selection {
  from: string;
  where: string;
  /** The wanted rows in their order. */
  rows: string;
  isWhole: boolean;
}

/** Selects from `from`, which has some or all columns of `table`. */
export function selectionSql(
  statement: Statement,
  table: Table,
  from: string,
  rows: Rows,
  parent?: { source: Source; link: Link },
): Selection {
  const source = { table, alias: newAlias(statement) };
  const where = rows.where.length ? [whereSql(statement, source, rows.where)] : [];
  let tables = `${from} ${source.alias}`;
  if (parent) {
    const { on, through } = parent.link;
    let linked = source.alias;
    if (through) {
      linked = newAlias(statement);
      tables += ` join ${tableName(through.table)} ${linked} on ${pairsSql(linked, source.alias, through.on)}`;
    }
    where.unshift(pairsSql(parent.source.alias, linked, on));
  }

  // Without a selection the hosted service reads whole rows, also those of `clients!inner()`. So their reader needs the
  // right to all columns.
  const outputs = rows.select.length ? [] : [`${source.alias}.*`];
  let optional = '';
  for (const part of rows.select) {
    if (part.kind === 'all') outputs.push(`${source.alias}.*`);
    else if (part.kind === 'column') outputs.push(columnSql(statement, source, part));
    else {
      const embed = embedSql(statement, source, part);
      outputs.push(...embed.outputs);
      if (part.inner || part.absent) tables += embed.join;
      else optional += embed.join;
      if (part.absent) where.push(`${embed.value} is null`);
    }
  }

  const chosen = where.length ? ` where ${where.join(' and ')}` : '';
  const order = rows.order.map((term) => orderSql(statement, source, rows, term)).join(', ');
  return {
    from: tables,
    where: chosen,
    rows:
      `select ${outputs.join(', ')} from ${tables}${optional}${chosen}` +
      (order && ` order by ${order}`) +
      (rows.limit === undefined ? '' : ` limit ${bind(statement, rows.limit)}`) +
      (rows.offset ? ` offset ${bind(statement, rows.offset)}` : ''),
    isWhole: rows.limit === undefined && !rows.offset,
  };
}

const pairsSql = (left: string, right: string, on: Link['on']) =>
  on.map(([own, theirs]) => `${left}.${quote(own)} = ${right}.${quote(theirs)}`).join(' and ');

function columnSql(statement: Statement, source: Source, { field, alias, cast }: SelectedColumn): string {
  const value = valueOf(statement, source, field);
  const lastKey = field.path.findLast(({ key }) => typeof key === 'string')?.key as string | undefined;
  const name = outputName(alias ?? lastKey ?? field.column);
  return `${cast ? `cast(${value} as ${typeSql(statement, cast)})` : value} as ${name}`;
}

/** The request chooses this name. If it has special characters, all characters are written as codes. */
function outputName(name: string): string {
  if (/^\w+$/.test(name)) return `"${name}"`;
  const codes = Array.from(name, (char) => `\\+${char.codePointAt(0)!.toString(16).padStart(6, '0')}`);
  return `U&"${codes.join('')}"`;
}

const SQL_TYPE_NAMES: Record<string, string> = {
  int: 'int4',
  integer: 'int4',
  bigint: 'int8',
  smallint: 'int2',
  boolean: 'bool',
  decimal: 'numeric',
  real: 'float4',
};

function typeSql({ catalog }: Statement, cast: string): string {
  const type = catalog.types.get(SQL_TYPE_NAMES[cast] ?? cast);
  if (type) return type;
  throw new RestError(400, '42704', `type "${cast}" does not exist`);
}

function embedSql(statement: Statement, source: Source, embed: Embed) {
  const link = findLink(source.table.links, source.table.name, embed);
  const related = selectLinked(statement, source, link, embed);
  const alias = newAlias(statement);
  const join = embed.inner ? ' join lateral' : ' left join lateral';
  if (embed.spread) {
    if (!link.isToOne) throw needsOneRow('PGRST119', 'spread operation', source, embed);
    return { join: `${join} (${related.rows}) ${alias} on true`, value: alias, outputs: [`${alias}.*`] };
  }
  const value = link.isToOne ? 'row_to_json(r.*)' : 'json_agg(r.*)';
  const output = link.isToOne ? `${alias}.value` : `coalesce(${alias}.value, '[]')`;
  return {
    value: `${alias}.value`,
    join:
      `${join} (select ${value} as value from (${related.rows}) r) ${alias}` +
      ` on ${embed.inner ? `${alias}.value is not null` : 'true'}`,
    // A request may name a related table without columns, as in `clients!inner()`. It then only filters the rows, and
    // isn't part of the answer.
    outputs: embed.select.length ? [`${output} as ${outputName(embed.alias ?? embed.target)}`] : [],
  };
}

function orderSql(statement: Statement, source: Source, rows: Rows, term: Order): string {
  const value = term.embed
    ? relatedValue(statement, source, requireEmbed(rows, term.embed), term.field)
    : valueOf(statement, source, term.field);
  return `${value}${term.descending ? ' desc' : ''}${term.nulls ? ` nulls ${term.nulls}` : ''}`;
}

function relatedValue(statement: Statement, source: Source, embed: Embed, field: Field): string {
  const link = findLink(source.table.links, source.table.name, embed);
  if (!link.isToOne) throw needsOneRow('PGRST118', 'related order', source, embed);
  const isSelected = embed.select.some(
    (part) =>
      part.kind === 'all' || (part.kind === 'column' && (part.alias ?? part.field.column) === field.column),
  );
  if (!isSelected)
    throw new RestError(400, '42703', `column ${embed.target}.${field.column} is not selected`);
  const value: Rows = { select: [{ kind: 'column', field }], where: embed.where, order: [] };
  return `(${selectLinked(statement, source, link, value).rows})`;
}

const selectLinked = (statement: Statement, source: Source, link: Link, rows: Rows) =>
  selectionSql(statement, tableNamed(statement.catalog, link.to), tableName(link.to), rows, { source, link });

const needsOneRow = (code: string, what: string, { table }: Source, { target }: Embed) =>
  new RestError(
    400,
    code,
    `A ${what} on '${target}' is not possible`,
    `'${table.name}' and '${target}' do not form a many-to-one or one-to-one relationship`,
  );

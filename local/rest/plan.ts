import { callSql, findFunction } from './call.ts';
import type { Catalog, Table } from './catalog.ts';
import type { Condition } from './conditions.ts';
import { findLink } from './links.ts';
import type { Rows } from './query.ts';
import { isRead, type Ask } from './request.ts';
import { selectionSql } from './select.ts';
import { newStatement, quote, tableName, tableNamed, type Statement } from './statement.ts';
import { changeSql, TARGET } from './write.ts';

/** The one statement that answers a request. */
export interface Plan {
  text: string;
  values: unknown[];
  isReadOnly: boolean;
  /** The statement's own time limit, if it has one. */
  limit?: string | null;
  /** The result is one row of type `Answer`. Otherwise only the number of changed rows is used. */
  hasAnswer: boolean;
  /** The answer is one row or value, not a list. */
  isOne: boolean;
}

export interface Answer {
  /** A list in JSON, as PostgreSQL writes it. */
  body: string;
  rows: number;
  /** How many rows there are without a limit, if the request asks for that. */
  total: number;
}

export function planFor(catalog: Catalog, ask: Ask): Plan {
  const statement = newStatement(catalog);
  if (ask.isCall) return planCall(statement, ask);

  const table = tableNamed(catalog, ask.name);
  const { rows } = ask.query;
  const plan = { values: statement.values, isReadOnly: isRead(ask.method), isOne: ask.wantsOne };
  if (plan.isReadOnly) {
    return { ...plan, text: answerRows(statement, table, tableName(table.name), rows, ask), hasAnswer: true };
  }
  const change = changeSql(statement, table, ask);
  if (ask.prefer.get('return') !== 'representation') return { ...plan, text: change, hasAnswer: false };
  // A changed row is returned even if it no longer fits a filter such as `id=eq.5`. But groups with `or` and `and` are
  // checked again, as the hosted service did before version 14.4.
  const groups = rows.where.filter(({ kind }) => kind !== 'test');
  const changed = { select: rows.select, order: rows.order, where: groups };
  const answer = answerRows(statement, table, 'changed', changed, ask);
  const returned = selectedColumns(table, rows).map((name) => `${TARGET}.${quote(name)}`);
  const text = `with changed as (${change} returning ${returned.join(', ') || '1'}) ${answer}`;
  return { ...plan, text, hasAnswer: true };
}

/**
 * The columns that `select` needs. As in the hosted service, `order`, `or` and `and` can't use any other columns of a
 * changed row, and `order` none of a function's rows.
 */
function selectedColumns(table: Table, { select }: Rows): string[] {
  const names = select.flatMap((part) => {
    if (part.kind === 'all') return [...table.columns.keys()];
    if (part.kind === 'column') return part.field.column;
    return findLink(table.links, table.name, part).on.map(([own]) => own);
  });
  return [...new Set(names)].filter((name) => table.columns.has(name));
}

/**
 * The columns of a function's rows. The hosted service adds those that any filter names, also a filter of embedded rows.
 * So it refuses `clients.email=eq.a` if the function's own rows have no `email`, unless all their columns are selected.
 */
function calledColumns(table: Table, rows: Rows): string {
  if (!rows.select.length || rows.select.some(({ kind }) => kind === 'all')) return 'result.*';
  const names = new Set([...selectedColumns(table, rows), ...filteredColumns(rows)]);
  return [...names].map((name) => `result.${quote(name)}`).join(', ') || '1';
}

const filteredColumns = ({ where, select }: Rows): string[] => [
  ...where.flatMap(columnsIn),
  ...select.flatMap((part) => (part.kind === 'embed' ? filteredColumns(part) : [])),
];

const columnsIn = (condition: Condition): string[] =>
  condition.kind === 'test' ? [condition.field.column] : condition.parts.flatMap(columnsIn);

function planCall(statement: Statement, ask: Ask): Plan {
  const given = ask.body?.rows[0] ?? ask.query.args;
  const fn = findFunction(statement.catalog, ask.name, Object.keys(given));
  const call = callSql(statement, fn, ask, calledColumns(fn.rows, ask.query.rows));
  const answer =
    fn.returns === 'row'
      ? answerRows(statement, fn.rows, 'result', ask.query.rows, ask)
      : `select ${listOf('result.value', ask)} as body, count(*)::int as rows, count(*)::int as total from result`;
  return {
    text: `with result as materialized (${call}) ${answer}`,
    values: statement.values,
    isReadOnly: isRead(ask.method) || !fn.isVolatile,
    limit: fn.limit,
    hasAnswer: fn.returns !== 'nothing',
    isOne: ask.wantsOne || !fn.returnsMany,
  };
}

function answerRows(statement: Statement, table: Table, from: string, rows: Rows, ask: Ask): string {
  const selection = selectionSql(statement, table, from, rows);
  const total =
    selection.isWhole || !ask.wantsCount
      ? 'count(*)'
      : `(select count(*) from ${selection.from}${selection.where})`;
  return `select ${listOf('r.*', ask)} as body, count(*)::int as rows, ${total}::int as total from (${selection.rows}) r`;
}

const listOf = (value: string, { wantsBody }: Ask) =>
  wantsBody ? `coalesce(json_agg(${value}), '[]')::text` : `''`;

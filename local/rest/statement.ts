import pg from 'pg';
import type { Catalog, Column, Table } from './catalog.ts';
import { UnknownName } from './errors.ts';
import type { Field } from './reader.ts';

/**
 * A statement under construction. Only names from the catalog and the names of the answer's fields are written into its
 * text. All else that the request brought becomes one of `values`.
 */
export interface Statement {
  catalog: Catalog;
  values: unknown[];
  aliases: number;
}

/** A table, or rows of its shape, with its name in a statement. */
export interface Source {
  table: Table;
  alias: string;
}

export const newStatement = (catalog: Catalog): Statement => ({ catalog, values: [], aliases: 0 });

export const bind = (statement: Statement, value: unknown) => `$${statement.values.push(value)}`;

export const newAlias = (statement: Statement) => `t${statement.aliases++}`;

export const quote = (name: string) => pg.escapeIdentifier(name);

export const tableName = (name: string) => `"public".${quote(name)}`;

export function tableNamed({ tables }: Catalog, name: string): Table {
  const table = tables.get(name);
  if (table) return table;
  throw new UnknownName(404, 'PGRST205', `Could not find the table 'public.${name}' in the schema cache`);
}

/** The value of a column, or of a place within its JSON. */
export function valueOf(statement: Statement, { table, alias }: Source, { column, path }: Field): string {
  if (!table.columns.has(column) && !table.computed?.has(column)) {
    throw new UnknownName(400, '42703', `column ${table.name}.${column} does not exist`);
  }
  const steps = path.map(({ key, asText }) => {
    const type = typeof key === 'number' ? 'int' : 'text';
    return `${asText ? '->>' : '->'}${bind(statement, key)}::${type}`;
  });
  return `${alias}.${quote(column)}${steps.join('')}`;
}

export function writtenColumn(table: Table, name: string): Column {
  const column = table.columns.get(name);
  if (column) return column;
  throw new UnknownName(
    400,
    'PGRST204',
    `Could not find the '${name}' column of '${table.name}' in the schema cache`,
  );
}

import { looksLikeTest, parseGroup, parseTest, type Condition } from './conditions.ts';
import { RestError } from './errors.ts';
import { readAll, type Field, type Reader } from './reader.ts';

export interface Rows {
  select: Selected[];
  where: Condition[];
  order: Order[];
  limit?: number;
  offset?: number;
}

type Selected = AllColumns | SelectedColumn | Embed;

interface AllColumns {
  kind: 'all';
}

export interface SelectedColumn {
  kind: 'column';
  field: Field;
  alias?: string;
  cast?: string;
}

/** Related rows within each row: `alias:relation!hint!inner(...)`. */
export interface Embed extends Rows {
  kind: 'embed';
  target: string;
  hint?: string;
  alias?: string;
  /** Rows without any related row are left out. */
  inner: boolean;
  /** `relation=is.null`: only rows without any related row are wanted. */
  absent?: boolean;
  /** `...relation(a)`: its columns stand beside the row's own. */
  spread: boolean;
}

export interface Order {
  field: Field;
  /** The embedded row that holds the field. */
  embed?: string;
  descending: boolean;
  nulls?: 'first' | 'last';
}

export interface Query {
  rows: Rows;
  columns?: string[];
  onConflict?: string[];
  /** Arguments of a function that is called by GET. */
  args: Record<string, string>;
}

export function parseQuery(params: URLSearchParams, takesArguments = false): Query {
  const args: Record<string, string> = Object.create(null);
  const rows = newRows(parseSelect(params.get('select') ?? '*'));
  for (const [key, value] of params) {
    if (key === 'select' || key === 'columns' || key === 'on_conflict') continue;
    const { path, field } = parseKey(key);
    const isArgument = takesArguments && !path.length && !RESERVED.has(field.column) && !looksLikeTest(value);
    if (isArgument) args[field.column] = value;
    else restrict(rows, path, field, value);
  }
  return {
    rows,
    args,
    columns: parseNames(params, 'columns'),
    onConflict: parseNames(params, 'on_conflict'),
  };
}

const newRows = (select: Selected[]): Rows => ({ select, where: [], order: [] });

const RESERVED = new Set(['and', 'or', 'order', 'limit', 'offset']);

/** `client.meta->>city` names the embedded rows first, then the field. */
function parseKey(key: string): { path: string[]; field: Field } {
  return readAll('filter', key, (reader) => {
    const path: string[] = [];
    let field = reader.field();
    while (reader.take('.')) {
      path.push(field.column);
      field = reader.field();
    }
    return { path, field };
  });
}

function restrict(root: Rows, path: string[], field: Field, value: string): void {
  const isNegated = (field.column === 'and' || field.column === 'or') && path.at(-1) === 'not';
  const rows = (isNegated ? path.slice(0, -1) : path).reduce<Rows>(requireEmbed, root);
  switch (field.column) {
    case 'and':
    case 'or':
      rows.where.push(parseGroup(field.column, isNegated, value));
      break;
    case 'order':
      rows.order = parseOrder(value);
      break;
    case 'limit':
    case 'offset':
      rows[field.column] = parseNumber(field.column, value);
      break;
    default: {
      const embed = value === 'is.null' && findEmbed(rows, field.column);
      if (embed) embed.absent = true;
      else rows.where.push(parseTest(field, value));
    }
  }
}

const findEmbed = (rows: Rows, name: string) =>
  rows.select.find(
    (part): part is Embed => part.kind === 'embed' && (part.alias === name || part.target === name),
  );

export function requireEmbed(rows: Rows, name: string): Embed {
  const found = findEmbed(rows, name);
  if (found) return found;
  throw new RestError(
    400,
    'PGRST108',
    `'${name}' is not an embedded resource in this request`,
    null,
    `Verify that '${name}' is included in the 'select' query parameter.`,
  );
}

function parseNames(params: URLSearchParams, key: string): string[] | undefined {
  const text = params.get(key);
  return text ? readAll(key, text, (reader) => reader.list(() => reader.name())) : undefined;
}

const parseNumber = (what: string, text: string) =>
  readAll(what, text, (reader) => Number(reader.match(/\d{1,15}/y) ?? reader.fail('a whole number')));

const parseOrder = (text: string) =>
  readAll('order', text, (reader) =>
    reader.list((): Order => {
      let field = reader.field();
      let embed: string | undefined;
      if (reader.isNext('(')) {
        embed = field.column;
        field = reader.enclosed(() => reader.field());
      }
      const descending = reader.match(/\.(?:asc|desc)/y) === '.desc';
      const nulls = reader.take('.nullsfirst') ? 'first' : reader.take('.nullslast') ? 'last' : undefined;
      return { field, embed, descending, nulls };
    }),
  );

const parseSelect = (text: string) =>
  readAll('select parameter', text, (reader) => (text ? reader.list(() => readSelected(reader)) : []));

function readSelected(reader: Reader): Selected {
  if (reader.take('*')) return { kind: 'all' };
  const spread = reader.take('...');
  let name = reader.name();
  let alias: string | undefined;
  if (reader.match(/:(?!:)/y)) {
    alias = name;
    name = reader.name();
  }
  if (spread || reader.isNext('!') || reader.isNext('(')) {
    return { kind: 'embed', target: name, alias, spread, ...readEmbed(reader) };
  }
  const field = { column: name, path: reader.path() };
  const cast = reader.take('::') ? reader.match(/\w+/y) || reader.fail('a type') : undefined;
  return { kind: 'column', field, alias, cast };
}

function readEmbed(reader: Reader): Rows & Pick<Embed, 'hint' | 'inner'> {
  let hint: string | undefined;
  let inner = false;
  while (reader.take('!')) {
    const name = reader.name();
    if (name === 'inner') inner = true;
    else if (name !== 'left') hint = name;
  }
  const select = reader.enclosed(() => (reader.isNext(')') ? [] : reader.list(() => readSelected(reader))));
  return { ...newRows(select), hint, inner };
}

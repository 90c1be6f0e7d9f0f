import { readFileSync } from 'node:fs';
import { format, type FormatConfig } from 'oxfmt';
import type { Pool } from 'pg';

const HEADER = `// The tables and functions of supabase/migrations, for \`createClient<Database>\`. After a change there, run
//   npx vitest run local/schemaTypes.test.ts -u

export type Json = string | number | boolean | null | Json[] | { [key: string]: Json | undefined };

/** Members write no columns but those that the table's migration names. */
type Table<Columns, Required extends keyof Columns, Members extends keyof Columns, Relationships> = {
  Row: Columns;
  NewRow: Pick<Columns, Required> & Partial<Columns>;
  Insert: Pick<Columns, Required & Members> & Partial<Pick<Columns, Members>>;
  Update: Partial<Pick<Columns, Members>>;
  Relationships: Relationships;
};

type Tables = Database['public']['Tables'];

export type Row<Name extends keyof Tables> = Tables[Name]['Row'];
export type Insert<Name extends keyof Tables> = Tables[Name]['Insert'];
export type Update<Name extends keyof Tables> = Tables[Name]['Update'];
`;

interface Column {
  name: string;
  type: string;
  isNullable: boolean;
  /** A new row may leave it out. */
  isOptional: boolean;
  /** The checks on this column alone, as the database prints them. */
  checks: string[];
}

interface Relation {
  name: string;
  isView: boolean;
  columns: Column[];
  /** The columns that members write */
  members: string[];
  links: {
    foreignKeyName: string;
    columns: string[];
    isOneToOne: boolean;
    referencedRelation: string;
    referencedColumns: string[];
  }[];
}

interface DbFunction {
  name: string;
  args: { name: string; type: string; isOutput: boolean }[];
  /** How many of the last arguments may be left out. */
  defaults: number;
  returns: string;
  returnsMany: boolean;
}

const columnNames = (table: string, numbers: string) => `(
  select json_agg(a.attname order by n.place) from unnest(${numbers}) with ordinality n(num, place)
  join pg_attribute a on a.attrelid = ${table} and a.attnum = n.num)`;

const RELATIONS = `
  select c.relname as name, c.relkind = 'v' as "isView",
    (select json_agg(json_build_object(
        'name', a.attname,
        'type', format_type(a.atttypid, null),
        'isNullable', not a.attnotnull,
        'isOptional', not a.attnotnull or a.atthasdef or a.attidentity <> '',
        'checks', array(select pg_get_constraintdef(k.oid) from pg_constraint k
          where k.conrelid = c.oid and k.contype = 'c' and k.conkey = array[a.attnum])) order by a.attnum)
      from pg_attribute a where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped) as columns,
    array(select attname::text from pg_attribute where attrelid = c.oid and attname = any (
      private.columns_of_members(c.oid, 'insert') || private.columns_of_members(c.oid, 'update'))) as members,
    (select coalesce(json_agg(json_build_object(
        'foreignKeyName', k.conname,
        'columns', ${columnNames('k.conrelid', 'k.conkey')},
        'isOneToOne', exists (select from pg_constraint u where u.conrelid = c.oid and u.contype in ('p', 'u')
          and u.conkey <@ k.conkey and u.conkey @> k.conkey),
        'referencedRelation', k.confrelid::regclass,
        'referencedColumns', ${columnNames('k.confrelid', 'k.confkey')}) order by k.conname), '[]')
      from pg_constraint k join pg_class target on target.oid = k.confrelid
      where k.conrelid = c.oid and k.contype = 'f' and target.relnamespace = c.relnamespace) as links
  from pg_class c
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v')
  order by c.relname`;

const FUNCTIONS = `
  select p.proname as name, p.pronargdefaults as defaults, p.proretset as "returnsMany",
    coalesce((select relname from pg_class where oid = t.typrelid), format_type(t.oid, null)) as returns,
    (select coalesce(json_agg(json_build_object(
        'name', a.name, 'type', format_type(a.type, null), 'isOutput', a.mode in ('o', 't')) order by place), '[]')
      from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[]), p.proargnames, p.proargmodes)
        with ordinality a(type, name, mode, place)) as args
  from pg_proc p join pg_type t on t.oid = p.prorettype
  where p.pronamespace = 'public'::regnamespace and t.typname <> 'trigger'
  order by p.proname`;

/** The text of `supabase/functions/_shared/database.ts`. */
export async function schemaTypes(db: Pool): Promise<string> {
  const relations = (await db.query<Relation>(RELATIONS)).rows;
  const views = relations.filter(({ isView }) => isView);
  const tables = new Set(relations.map(({ name }) => name));
  const all = (await db.query<DbFunction>(FUNCTIONS)).rows;
  const computed = all.filter(({ args }) => args.length === 1 && tables.has(args[0]!.type));
  const functions = all.filter((fn) => !computed.includes(fn));
  const code = `${HEADER}
    export type Database = { public: {
      Tables: { ${relations
        .filter(({ isView }) => !isView)
        .map((table) => tableType(table, computed))
        .join('')} };
      Views: { ${views.map((view) => `${view.name}: { Row: ${rowType(view)}; Relationships: [] };`).join('')} };
      Functions: { ${functions.map((fn) => functionType(fn, tables)).join('')} };
    } };`;
  const style = readFileSync(new URL('../.oxfmtrc.json', import.meta.url), 'utf8');
  return (await format('database.ts', code, JSON.parse(style) as FormatConfig)).code;
}

/** A function that takes a row can be selected like a column, but `*` leaves it out. */
function tableType({ name, columns, members, links }: Relation, computed: DbFunction[]): string {
  const required = columns.filter((column) => !column.isOptional).map((column) => column.name);
  const values = computed
    .filter(({ args }) => args[0]!.type === name)
    .map((fn) => `${fn.name}?: ${typeOf(fn.returns)} | null;`);
  const row = rowType({ columns }).replace(/}$/, `${values.join('')} }`);
  return `${name}: Table<${row}, ${unionOf(required)}, ${unionOf(members)}, ${JSON.stringify(links)}>;`;
}

const unionOf = (names: string[]): string => names.map((name) => `'${name}'`).join('|') || 'never';

function rowType({ columns }: Pick<Relation, 'columns'>): string {
  const row = columns.map(
    (column) =>
      `${column.name}: ${statesOf(column) ?? typeOf(column.type)}${column.isNullable ? ' | null' : ''};`,
  );
  return `{ ${row.join('')} }`;
}

/** How the database prints `check (status in ('draft', 'sent'))`. */
const ONE_OF_TEXTS = /^CHECK \(\(\w+ = ANY \(ARRAY\[((?:'[^']*'::text(?:, )?)+)\]\)\)\)$/;

/** The union of the texts that a column's check allows, if it lists them. */
function statesOf({ checks }: Column): string | undefined {
  const listed = checks.map((check) => ONE_OF_TEXTS.exec(check)?.[1]).find(Boolean);
  return listed?.match(/'[^']*'/g)?.join(' | ');
}

function functionType(fn: DbFunction, tables: Set<string>): string {
  const inputs = fn.args.filter(({ isOutput }) => !isOutput);
  const outputs = fn.args.filter(({ isOutput }) => isOutput);
  // The database doesn't know which values can be null. So this allows null for arguments and single values, but not in
  // the columns of a function's own rows.
  const args = inputs.map(
    ({ name, type }, i) => `${name}${i >= inputs.length - fn.defaults ? '?' : ''}: ${typeOf(type)} | null;`,
  );
  const row = tables.has(fn.returns)
    ? `Database['public']['Tables']['${fn.returns}']['Row']`
    : outputs.length
      ? `{ ${outputs.map(({ name, type }) => `${name}: ${typeOf(type)};`).join('')} }`
      : `${typeOf(fn.returns)}${fn.returns === 'void' || fn.returnsMany ? '' : ' | null'}`;
  // If the function returns a table's rows, a call can also select rows related to them.
  const source = fn.returnsMany && tables.has(fn.returns);
  return `${fn.name}: {
    Args: ${args.length ? `{ ${args.join('')} }` : 'Record<PropertyKey, never>'};
    Returns: ${fn.returnsMany ? `(${row})[]` : row};
    ${source ? `SetofOptions: { from: '*'; to: '${fn.returns}'; isSetofReturn: true };` : ''}
  };`;
}

const TYPES: Record<string, string> = {
  void: 'undefined',
  boolean: 'boolean',
  json: 'Json',
  jsonb: 'Json',
  ...Object.fromEntries(
    ['smallint', 'integer', 'bigint', 'real', 'double precision', 'numeric'].map((type) => [type, 'number']),
  ),
};

/** Days, times and ids are sent as text, like all types that JSON lacks. */
function typeOf(type: string): string {
  return type.endsWith('[]') ? `${typeOf(type.slice(0, -2))}[]` : (TYPES[type] ?? 'string');
}

import type { Pool } from 'pg';
import { UnknownName } from './errors.ts';
import { linkTables, type ForeignKey, type Link } from './links.ts';

/** What schema `public` holds. */
export interface Catalog {
  tables: Map<string, Table>;
  functions: Map<string, DbFunction[]>;
  /** Types that a column may be cast to, as they are written in SQL. */
  types: Map<string, string>;
}

export interface Table {
  name: string;
  columns: Map<string, Column>;
  primaryKey: string[];
  links: Link[];
  /** Functions that take a row of this table. Requests can select them like columns. */
  computed?: Set<string>;
}

export interface Column {
  name: string;
  type: string;
  /** The expression that fills the column when a row doesn't. */
  default: string | null;
}

export interface DbFunction {
  name: string;
  args: { name: string; type: string; isOptional: boolean }[];
  returns: 'nothing' | 'value' | 'row';
  returnsMany: boolean;
  isVolatile: boolean;
  /** The function's own time limit. */
  limit: string | null;
  /**
   * The table whose rows the function returns. If it returns no table's rows, this describes the function's own output
   * columns as if they were a table.
   */
  rows: Table;
}

/** One statement, so that all of it shows the same moment. */
const READ_CATALOG = `
  select
    (select coalesce(json_agg(json_build_object(
      'name', c.relname,
      'isTable', c.relnamespace = 'public'::regnamespace and c.relkind <> 'c',
      'oid', c.oid::int8,
      'columns', (select coalesce(json_agg(json_build_object(
          'name', a.attname,
          'type', format_type(a.atttypid, a.atttypmod),
          'default', case
            when a.attidentity = 'd'
              then format('nextval(%L)', pg_get_serial_sequence(c.oid::regclass::text, a.attname))
            when a.attgenerated = '' then pg_get_expr(d.adbin, d.adrelid)
          end) order by a.attnum), '[]')
        from pg_attribute a left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
        where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped),
      'keys', (select coalesce(json_agg(json_build_object('isPrimary', k.contype = 'p', 'columns', (
          select json_agg(a.attname) from unnest(k.conkey) with ordinality n(num, place)
          join pg_attribute a on a.attrelid = c.oid and a.attnum = n.num))), '[]')
        from pg_constraint k where k.conrelid = c.oid and k.contype in ('p', 'u')))), '[]')
      from pg_class c
      where (c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p', 'v', 'm', 'f', 'c'))
        or c.oid in (select t.typrelid from pg_proc p join pg_type t on t.oid = p.prorettype
                     where p.pronamespace = 'public'::regnamespace)) as relations,

    (select coalesce(json_agg(json_build_object(
      'name', k.conname, 'table', c.relname, 'target', f.relname,
      'on', (select json_agg(json_build_array(a.attname, b.attname) order by n.place)
        from unnest(k.conkey, k.confkey) with ordinality n(own, theirs, place)
        join pg_attribute a on a.attrelid = k.conrelid and a.attnum = n.own
        join pg_attribute b on b.attrelid = k.confrelid and b.attnum = n.theirs))), '[]')
      from pg_constraint k join pg_class c on c.oid = k.conrelid join pg_class f on f.oid = k.confrelid
      where k.contype = 'f' and k.conparentid = 0
        and c.relnamespace = 'public'::regnamespace and f.relnamespace = 'public'::regnamespace
    ) as "foreignKeys",

    (select coalesce(json_agg(json_build_object(
      'name', p.proname,
      'args', (select coalesce(json_agg(json_build_object(
          'name', a.name, 'type', format_type(a.type, null), 'mode', coalesce(a.mode, 'i')) order by a.place), '[]')
        from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[]), p.proargnames, p.proargmodes)
          with ordinality a(type, name, mode, place)),
      'defaults', p.pronargdefaults,
      'returns', format_type(p.prorettype, null),
      'relation', t.typrelid::int8,
      'returnsMany', p.proretset,
      'isVolatile', p.provolatile = 'v',
      'limit', (select split_part(setting, '=', 2) from unnest(p.proconfig) setting
        where setting like 'statement_timeout=%'))), '[]')
      from pg_proc p join pg_type t on t.oid = p.prorettype
      where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'
        and p.prorettype not in ('trigger'::regtype, 'event_trigger'::regtype)) as functions,

    (select json_object_agg(t.typname, format('%I.%I', t.typnamespace::regnamespace, t.typname))
      from pg_type t
      where t.typnamespace in ('pg_catalog'::regnamespace, 'public'::regnamespace)
        and t.typtype in ('b', 'd', 'e', 'r', 'm')) as types`;

interface RawCatalog {
  relations: {
    name: string;
    isTable: boolean;
    oid: number;
    columns: Column[];
    keys: { isPrimary: boolean; columns: string[] }[];
  }[];
  foreignKeys: ForeignKey[];
  functions: {
    name: string;
    args: { name: string; type: string; mode: 'i' | 'o' | 'b' | 'v' | 't' }[];
    defaults: number;
    returns: string;
    relation: number;
    returnsMany: boolean;
    isVolatile: boolean;
    limit: string | null;
  }[];
  types: Record<string, string>;
}

async function readCatalog(db: Pool): Promise<Catalog> {
  const { rows } = await db.query<RawCatalog>(READ_CATALOG);
  const { relations, foreignKeys, functions, types } = rows[0]!;
  const links = linkTables(
    foreignKeys,
    new Map(relations.filter((relation) => relation.isTable).map(({ name, keys }) => [name, keys])),
  );
  const byOid = new Map(
    relations.map(({ oid, name, isTable, columns, keys }) => [
      oid,
      {
        name,
        columns: byName(columns),
        primaryKey: keys.find((key) => key.isPrimary)?.columns ?? [],
        links: isTable ? links.filter((link) => link.from === name) : [],
        isTable,
      },
    ]),
  );

  const described = functions.map((fn): DbFunction => {
    const inputs = fn.args.filter(({ mode }) => mode !== 'o' && mode !== 't');
    const outputs = fn.args.filter(({ mode }) => mode !== 'i' && mode !== 'v');
    const rows = byOid.get(fn.relation) ?? {
      name: fn.name,
      columns: byName(outputs.map(({ name, type }) => ({ name, type, default: null }))),
      primaryKey: [],
      links: [],
    };
    return {
      name: fn.name,
      args: inputs.map(({ name, type }, i) => ({
        name,
        type,
        isOptional: i >= inputs.length - fn.defaults,
      })),
      returns: fn.returns === 'void' ? 'nothing' : rows.columns.size ? 'row' : 'value',
      returnsMany: fn.returnsMany,
      isVolatile: fn.isVolatile,
      limit: fn.limit,
      rows,
    };
  });

  const tables = [...byOid.values()].filter((relation) => relation.isTable);
  return {
    tables: byName(tables.map((table) => ({ ...table, computed: computedOf(table, described) }))),
    functions: Map.groupBy(described, ({ name }) => name),
    types: new Map(Object.entries(types)),
  };
}

const computedOf = ({ name }: { name: string }, functions: DbFunction[]) =>
  new Set(functions.flatMap((fn) => (fn.args.length === 1 && fn.args[0]!.type === name ? fn.name : [])));

const byName = <T extends { name: string }>(items: T[]) => new Map(items.map((item) => [item.name, item]));

interface CatalogReader {
  /** Runs `plan` with the catalog. If `plan` meets an unknown name, reads the catalog anew and runs `plan` again. */
  use<T>(plan: (catalog: Catalog) => T): Promise<T>;
}

export function createCatalogReader(db: Pool): CatalogReader {
  let latest: Catalog | undefined;
  let current: Promise<unknown> = Promise.resolve();
  let next: Promise<Catalog> | undefined;

  // If the catalog is being read at this moment, that read may have begun before the unknown name existed. So the calls
  // wait until it has ended, and then share one new read.
  const readAgain = () => {
    next ??= current.then(() => {
      next = undefined;
      const reading = readCatalog(db);
      current = reading.catch(() => {});
      return reading;
    });
    return next;
  };

  return {
    async use(plan) {
      try {
        if (latest) return plan(latest);
      } catch (error) {
        if (!(error instanceof UnknownName)) throw error;
      }
      latest = await readAgain();
      return plan(latest);
    },
  };
}

import { escapeIdentifier } from 'pg';
import { beforeAll, expect, test } from 'vitest';
import { asCaller } from '../../local/db.ts';
import type { Table } from '../../local/rows.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { seedDemo, type DemoIds } from './seeds.ts';

// The tables are read from the database's catalog, so a new one is tested without being listed here.

const backend = freshBackend();

/** Tables that hold nothing of any business, and who may read them. */
const PUBLIC_BY_DESIGN: Partial<Record<Table, 'everybody' | 'signed in'>> = {
  app_updates: 'everybody',
  feature_flags: 'signed in',
  mileage_rates: 'signed in',
};

/** Everybody reads their own profile and membership. */
const WITHOUT_OWN: Partial<Record<Table, string>> = {
  profiles: 'where id is distinct from auth.uid()',
  business_members: 'where user_id is distinct from auth.uid()',
};

let tables: { name: Table; hasRowSecurity: boolean }[];
let demo: DemoIds;

beforeAll(async () => {
  const { db } = backend.regions.AU;
  demo = await seedDemo(backend.regions.AU);
  await db.query('update business_members set is_active = false where user_id = $1', [demo.member]);

  const catalog = await db.query(`
    select relname as name, relrowsecurity as "hasRowSecurity" from pg_class
    where relnamespace = 'public'::regnamespace and relkind in ('r', 'p') order by relname`);
  tables = catalog.rows;
});

test('every table has row security', () => {
  const mends = tables
    .filter((table) => !table.hasRowSecurity)
    .map(({ name }) => `Add to its migration: alter table ${name} enable row level security;`);
  expect(mends).toEqual([]);
});

test('every table holds a row that it could give away', async () => {
  const { db } = backend.regions.AU;
  const mends = [];
  for (const { name } of tables) {
    if ((await db.query(`select from ${escapeIdentifier(name)} limit 1`)).rowCount) continue;
    const { rows } = await db.query<{ field: string }>(
      `select attname || ': …' as field from pg_attribute
      where attrelid = $1::regclass and attnum > 0 and attnotnull and not atthasdef and attidentity = ''
      order by attnum`,
      [name],
    );
    const fields = rows.map((row) => row.field).join(', ');
    mends.push(`Add a row to seedsFor in supabase/tests/seeds.ts: ${name}: { ${fields} }`);
  }
  expect(mends, mends.join('\n')).toEqual([]);
});

test.each([
  ['a caller who is signed out', () => null],
  ['the owner of another business', () => people.stranger.id],
  ['an office member who was switched off', () => demo.member],
])('no table shows a row to %s', async (_who, idOf) => {
  const sub = idOf();
  const claims = sub ? { role: 'authenticated' as const, sub } : { role: 'anon' as const };
  const open = [];
  for (const { name } of tables) {
    const readers = PUBLIC_BY_DESIGN[name];
    if (readers === 'everybody' || (readers && sub)) continue;
    const sql = `select from ${escapeIdentifier(name)} ${WITHOUT_OWN[name] ?? ''} limit 1`;
    const { rowCount } = await asCaller(backend.regions.AU.db, claims, (tx) => tx.query(sql));
    if (rowCount) open.push(name);
  }
  const hint = 'Mend the policies of these tables. One that is meant to be open belongs in PUBLIC_BY_DESIGN';
  expect(open, hint).toEqual([]);
});

test('every function that passes row security refuses a caller who is signed out', async () => {
  const { db } = backend.regions.AU;
  // Each id is that of a real row, as a function may look for its row before it looks at the caller.
  const { rows } = await db.query<{ call: string }>(
    `select format('%I(%s)', proname, (
        select string_agg(format('%L::%s', case when type = 'uuid'::regtype then
          case when name ~ 'user|business' then $1 when name ~ 'invoice' then $2 else $3 end end, type::regtype),
          ', ' order by place)
        from unnest(proargtypes::oid[], proargnames) with ordinality arguments (type, name, place)
        where type is not null)) as call
      from pg_proc
      where pronamespace = 'public'::regnamespace and prosecdef and has_function_privilege('anon', oid, 'execute')`,
    [demo.business, demo.invoice, demo.job],
  );
  const open = [];
  for (const { call } of rows) {
    const answer = await asCaller(db, { role: 'anon' }, (tx) => tx.query(`select ${call}`)).then(
      () => 'answered',
      (error: Error) => error.message,
    );
    if (answer !== 'Access denied') open.push(`${call}: ${answer}`);
  }
  expect(rows).not.toEqual([]);
  expect(open).toEqual([]);
});

import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { people } from '../../tests/support/people.ts';
import { gardenBackend } from './testTables.ts';

const backend = gardenBackend();
let db: SupabaseClient;
beforeAll(async () => {
  await backend.regions.AU.db.query(`
    create function add(a int, b int default 10) returns int language sql immutable as 'select a + b';
    create function who_am_i() returns uuid language sql stable as 'select auth.uid()';
    create function join_all(words text[], sep text) returns text language sql stable
      as 'select array_to_string(words, sep)';
    create function turn(thing json) returns json language sql as 'select thing';
    create function count_to(n int) returns setof int language sql as 'select generate_series(1, n)';
    create function older_than(years int) returns setof gardeners language sql stable
      as 'select * from gardeners where age > years';
    create function gardener(p_id int) returns gardeners language sql stable
      as 'select * from gardeners where id = p_id';
    create function heights() returns table (name text, height int) language sql stable
      as 'select name, height from plants';
    create function plant(p_id int, p_name text) returns void language sql
      as 'insert into plants (id, name) values (p_id, p_name)';
    create function own_limit() returns text language sql stable as $$ select current_setting('statement_timeout') $$;
    create function nap() returns void language sql set statement_timeout = '50ms' as 'select pg_sleep(20)';
    create function shape(side int) returns text language sql as $$ select 'square' $$;
    create function shape(side int, other int) returns text language sql as $$ select 'rectangle' $$;
  `);
  db = await backend.gardenClient();
});

type Ask = (db: SupabaseClient) => PromiseLike<unknown>;

test.each<[string, Ask, object]>([
  ['a value', (db) => db.rpc('add', { a: 1, b: 2 }), { status: 200, data: 3 }],
  ['a default argument', (db) => db.rpc('add', { a: 1 }), { data: 11 }],
  ['null as an argument', (db) => db.rpc('add', { a: null }), { data: null }],
  ['by GET', (db) => db.rpc('add', { a: 1 }, { get: true }), { data: 11 }],
  [
    'a list by GET',
    (db) => db.rpc('join_all', { words: ['a', 'b'], sep: '=' }, { get: true }),
    { data: 'a=b' },
  ],
  [
    'a list and odd texts',
    (db) => db.rpc('join_all', { words: ['a,"b"', '{c}'], sep: "'\\" }),
    { data: `a,"b"'\\{c}` },
  ],
  [
    'JSON, whose keys keep their order',
    (db) => db.rpc('turn', { thing: { z: 1, a: [2] } }),
    { data: { z: 1, a: [2] } },
  ],
  ['as its caller', (db) => db.rpc('who_am_i'), { data: people.owner.id }],
  ['values', (db) => db.rpc('count_to', { n: 3 }), { data: [1, 2, 3] }],
  ['no values', (db) => db.rpc('count_to', { n: 0 }), { data: [] }],
  ['more than a thousand', (db) => db.rpc('count_to', { n: 6000 }, { count: 'exact' }), { count: 6000 }],
  ['one row', (db) => db.rpc('gardener', { p_id: 1 }), { data: { id: 1, name: 'Ann', age: 40 } }],
  ['part of one row', (db) => db.rpc('gardener', { p_id: 1 }).select('name'), { data: { name: 'Ann' } }],
  [
    'rows of a table with their relations, filtered and ordered',
    (db) =>
      db.rpc('older_than', { years: 20 }).select('age, badges(code)').neq('name', 'Bo').order('age').limit(5),
    {
      data: [
        { age: 25, badges: null },
        { age: 40, badges: { code: 'A-1' } },
      ],
    },
  ],
  [
    'and by GET',
    (db) => db.rpc('older_than', { years: 20 }, { get: true }).eq('id', 1).select('name').single(),
    { data: { name: 'Ann' } },
  ],
  [
    'rows of its own columns, counted',
    (db) => db.rpc('heights', {}, { count: 'exact' }).gt('height', 50).order('height').limit(1),
    { data: [{ name: 'Peace', height: 90 }], count: 3 },
  ],
  [
    'the count alone',
    (db) => db.rpc('older_than', { years: 20 }, { head: true, count: 'exact' }),
    { data: null, count: 2 },
  ],
  [
    'the count alone, with JSON as an argument',
    (db) => db.rpc('turn', { thing: { a: 1 } }, { head: true, count: 'exact' }),
    { data: null, count: 1 },
  ],
  ['nothing', (db) => db.rpc('plant', { p_id: 50, p_name: 'Fern' }), { status: 204, data: null }],
  ['one of two by its arguments', (db) => db.rpc('shape', { side: 1, other: 2 }), { data: 'rectangle' }],
])('answers %s', async (_case, ask, expected) => {
  expect(await ask(db)).toMatchObject({ error: null, ...expected });
});

test.each<[string, Ask]>([
  ['are ordered by a column', (db) => db.rpc('older_than', { years: 20 }).select('name').order('age')],
  [
    "lack the column of an embedded row's filter",
    (db) => db.rpc('older_than', { years: 20 }).select('name, badges(code)').eq('badges.code', 'A-1'),
  ],
])(
  "a function's rows that %s are refused unless it is selected, as by the hosted service",
  async (_case, ask) => {
    expect(await ask(db)).toMatchObject({ status: 400, error: { code: '42703' } });
  },
);

test('GET changes nothing', async () => {
  const { error, status } = await db.rpc('plant', { p_id: 60, p_name: 'Moss' }, { get: true });
  expect({ code: error?.code, status }).toEqual({ code: '25006', status: 405 });
  expect((await db.from('plants').select().eq('id', 60)).data).toEqual([]);
});

test('a statement is ended after as long as its caller may ask, or its function says', async () => {
  const { url, keys, db: database } = backend.regions.AU;
  const server = createClient(url, keys.serviceRoleKey);
  const callers = [await backend.gardenClient('nobody'), db, server];
  const limits = await Promise.all(
    callers.map(async (caller) => (await caller.rpc('own_limit')).data as string),
  );
  expect(limits).toEqual(['3s', '8s', '8s']);
  expect((await database.query('show statement_timeout')).rows).toEqual([{ statement_timeout: '2min' }]);
  expect((await db.rpc('nap')).error).toMatchObject({ code: '57014' });
});

import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { people } from '../../tests/support/people.ts';
import { gardenBackend } from './testTables.ts';

const backend = gardenBackend();
let db: SupabaseClient;
beforeAll(async () => {
  db = await backend.gardenClient();
});
beforeEach(async () => {
  await backend.regions.AU.db.query('truncate shelf restart identity; truncate diaries, postbox');
});

type Ask = (db: SupabaseClient) => PromiseLike<unknown>;

const shelf = async (columns = 'id, label, size') =>
  (await db.from('shelf').select(columns).order('id')).data;

test.each<[string, Ask, object, object[]]>([
  [
    'one row, with defaults',
    (db) => db.from('shelf').insert({ size: 1 }),
    { status: 201, data: null },
    [{ id: 1, label: 'new', size: 1 }],
  ],
  [
    'nothing but defaults',
    (db) => db.from('shelf').insert({}),
    { status: 201 },
    [{ id: 1, label: 'new', size: null }],
  ],
  [
    'several; what one lacks becomes null',
    (db) => db.from('shelf').insert([{ label: 'a', size: 1 }, { size: 2 }], { count: 'exact' }),
    { status: 201, count: 2 },
    [
      { id: 1, label: 'a', size: 1 },
      { id: 2, label: null, size: 2 },
    ],
  ],
  [
    'or its default',
    (db) => db.from('shelf').insert([{ id: 7, label: null }, { size: 2 }], { defaultToNull: false }),
    { status: 201 },
    [
      { id: 1, label: 'new', size: 2 },
      { id: 7, label: null, size: null },
    ],
  ],
  ['no rows at all', (db) => db.from('shelf').insert([]).select(), { status: 201, data: [] }, []],
])('insert: %s', async (_case, ask, answer, rows) => {
  expect(await ask(db)).toMatchObject({ error: null, ...answer });
  expect(await shelf()).toEqual(rows);
});

test('values of every kind come back as they were written', async () => {
  const row = {
    label: `'); drop table shelf; --\\ "quoted", (in) {all} %ways* 🌿 \n\t`,
    size: 12.25,
    day: '2024-02-29',
    mood: 'busy',
    is_open: false,
    tags: ['a,b', '"c"', '{d}', '\\', '', 'null'],
    numbers: [3, null, 1],
    span: '[1,5)',
    facts: { list: [1, { deep: null }] },
    notes: { z: 1, 10: 'ten', a: [] },
    updated_at: '2025-01-31T10:00:00.123456+00:00',
  };
  const { data, error } = await db.from('shelf').insert(row).select(Object.keys(row).join()).single();
  expect(error).toBeNull();
  expect(data).toEqual(row);
  const found = await db.from('shelf').select('id').eq('label', row.label).contains('tags', ['\\\\']);
  expect(found.data).toEqual([{ id: 1 }]);
});

test('odd names are written and found', async () => {
  const odd = () => db.from('odd (table), "x"');
  await odd().upsert([
    { 'a.b': 'x', select: 5 },
    { 'a.b': 'y', 'früh & spät': '"' },
  ]);
  await odd().update({ r: 7 }).eq('"a.b"', 'y').is('r', null);
  const { data } = await odd()
    .select('select, r, "früh & spät"')
    .or('"a.b".eq.y,"früh & spät".is.null')
    .order('"a.b"');
  expect(data).toEqual([
    { select: 5, r: 2, 'früh & spät': null },
    { select: null, r: 7, 'früh & spät': '"' },
  ]);
});

test('upsert merges or ignores rows that are there', async () => {
  await db.from('gardeners').insert([{ id: 10, name: 'Di', age: 50 }]);
  const merged = await db
    .from('gardeners')
    .upsert([
      { id: 10, name: 'Dina' },
      { id: 11, name: 'Ed' },
    ])
    .select();
  expect(merged.data).toEqual([
    { id: 10, name: 'Dina', age: 50 },
    { id: 11, name: 'Ed', age: null },
  ]);
  const ignored = await db
    .from('gardeners')
    .upsert(
      [
        { id: 11, name: 'Other' },
        { id: 12, name: 'Flo' },
      ],
      { onConflict: 'id', ignoreDuplicates: true },
    )
    .select('name');
  expect(ignored.data).toEqual([{ name: 'Flo' }]);
});

test('changed rows are answered as asked, with their relations, also when they no longer fit the filter', async () => {
  const moved = await db
    .from('beds')
    .update({ title: 'Thyme', lead_id: 2 })
    .eq('title', 'Herbs')
    .select('title, lead:gardeners!lead_id(name), plants(name)');
  expect(moved).toMatchObject({
    status: 200,
    data: [{ title: 'Thyme', lead: { name: 'Bo' }, plants: [{ name: 'Mint' }] }],
  });

  const made = await db
    .from('beds')
    .insert({ title: 'Peas', lead_id: 3 })
    .select('...gardeners!lead_id(name)')
    .single();
  expect(made).toMatchObject({ status: 201, data: { name: 'Cy' } });

  const gone = await db
    .from('beds')
    .delete({ count: 'exact' })
    .in('title', ['Peas', 'Weeds'])
    .select('title')
    .order('title');
  expect(gone).toMatchObject({ status: 200, count: 2, data: [{ title: 'Peas' }, { title: 'Weeds' }] });
});

test('a change that finds no row succeeds without one', async () => {
  expect(await db.from('beds').update({ title: 'x' }).eq('id', 0)).toMatchObject({
    status: 204,
    error: null,
  });
  expect(await db.from('beds').update({}).gt('id', 0).select()).toMatchObject({ data: [], error: null });
  expect(await db.from('beds').delete().eq('id', 0).select()).toMatchObject({ data: [], error: null });
});

test('a refused answer takes its change back', async () => {
  await db.from('shelf').insert([{ label: 'a' }, { label: 'b' }]);
  const refusals = [
    [await db.from('shelf').update({ label: 'c' }).gt('id', 0).select().single(), 'PGRST116'],
    [await db.from('shelf').delete().gt('id', 0).select().single(), 'PGRST116'],
    [
      await db.from('shelf').insert([
        { id: 9, label: 'c' },
        { id: 1, label: 'd' },
      ]),
      '23505',
    ],
  ] as const;
  for (const [{ error }, code] of refusals) expect(error).toMatchObject({ code });
  expect(await shelf('label')).toEqual([{ label: 'a' }, { label: 'b' }]);
});

test('each sees and changes only what row security grants', async () => {
  const [owner, crew, nobody] = await Promise.all(
    (['owner', 'crew', 'nobody'] as const).map((who) => backend.gardenClient(who)),
  );
  const mine = { id: 1, owner: people.owner.id, entry: 'mine' };
  expect(await owner!.from('diaries').insert({ id: 1, entry: 'mine' }).select()).toMatchObject({
    data: [mine],
  });

  expect(await crew!.from('diaries').select()).toMatchObject({ data: [] });
  expect(await crew!.from('diaries').update({ entry: 'x' }).eq('id', 1).select()).toMatchObject({ data: [] });
  expect(await crew!.from('diaries').delete().eq('id', 1)).toMatchObject({ status: 204 });
  expect(await crew!.from('diaries').insert(mine)).toMatchObject({ status: 403, error: { code: '42501' } });
  expect(await crew!.from('diaries').upsert(mine)).toMatchObject({ status: 403, error: { code: '42501' } });
  expect(await nobody!.from('diaries').insert(mine)).toMatchObject({ status: 401, error: { code: '42501' } });
  expect(await owner!.from('diaries').select()).toMatchObject({ data: [mine] });
});

test('who may write but not read gets no row back', async () => {
  expect(await db.from('postbox').insert({ letter: 'hello' })).toMatchObject({ status: 201 });
  expect(await db.from('postbox').insert({ letter: 'hello' }).select()).toMatchObject({ status: 403 });
});

test('requests at once keep their callers apart', async () => {
  const writers = await Promise.all(
    (['owner', 'crew', 'stranger'] as const).map((who) => backend.gardenClient(who)),
  );
  await Promise.all(
    Array.from({ length: 60 }, (_, id) =>
      writers[id % 3]!.from('diaries').insert({ id, entry: `by ${id % 3}` }),
    ),
  );
  const seen = await Promise.all(writers.map((writer) => writer.from('diaries').select('entry')));
  seen.forEach(({ data }, i) => expect(data).toEqual(Array(20).fill({ entry: `by ${i}` })));
});

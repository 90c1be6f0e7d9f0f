import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, describe, expect, test } from 'vitest';
import { gardenBackend } from './testTables.ts';

const backend = gardenBackend();
let db: SupabaseClient;
beforeAll(async () => {
  db = await backend.gardenClient();
});

type Ask = (db: SupabaseClient) => PromiseLike<{ data: unknown; error: unknown }>;

describe('what is selected', () => {
  test.each<[string, Ask, unknown]>([
    [
      'nothing but columns',
      (db) => db.from('gardeners').select('name, years:age').eq('id', 1),
      [{ name: 'Ann', years: 40 }],
    ],
    [
      'values as PostgreSQL writes them: microseconds, big numbers, key order',
      (db) =>
        db
          .from('shelf')
          .select('updated_at, big::text, size, double_size, text:notes::text, span')
          .eq('id', 1),
      [
        {
          updated_at: '2025-01-31T10:00:00.123456+00:00',
          big: '9007199254740993',
          size: 1.5,
          double_size: 3,
          text: '{"z": 1, "a": 2}',
          span: '[1,5)',
        },
      ],
    ],
    [
      'places within JSON',
      (db) =>
        db
          .from('shelf')
          .select('facts->color, maker:facts->maker->>name, facts->sizes->1, last:facts->sizes->-1, notes->z')
          .eq('id', 1),
      [{ color: 'red', maker: 'Ada', sizes: 20, last: 20, z: 1 }],
    ],
    [
      "names that mean something in SQL or in the answer's own statement",
      (db) => db.from('odd (table), "x"').select('"a.b", r, t0:select, "früh & spät", "it\\"s;--":r'),
      [{ 'a.b': 'x', r: 2, t0: 1, 'früh & spät': 'ja', 'it"s;--': 2 }],
    ],
  ])('%s', async (_case, ask, expected) => {
    expect(await ask(db)).toMatchObject({ error: null, data: expected });
  });
});

describe('embeds', () => {
  const names = (...all: string[]) => all.map((name) => ({ name }));
  test.each<[string, Ask, unknown]>([
    [
      'to one row by column, to many by constraint, nested',
      (db) =>
        db
          .from('gardeners')
          .select('name, led:beds!beds_lead_id_fkey(title, helper:helper_id(name), plants(name))')
          .order('id')
          .limit(2),
      [
        {
          name: 'Ann',
          led: [
            { title: 'Roses', helper: { name: 'Bo' }, plants: names('Peace', 'Iceberg') },
            { title: 'Herbs', helper: null, plants: names('Mint') },
          ],
        },
        { name: 'Bo', led: [] },
      ],
    ],
    [
      'a constraint or a column in place of the table',
      (db) =>
        db
          .from('beds')
          .select('lead:beds_lead_id_fkey(name), helper_id(name), g:gardeners!lead_id(id)')
          .eq('id', 2),
      [{ lead: { name: 'Cy' }, helper_id: { name: 'Ann' }, g: { id: 3 } }],
    ],
    [
      'one to one',
      (db) => db.from('gardeners').select('badges(code)').order('id').limit(2),
      [{ badges: { code: 'A-1' } }, { badges: null }],
    ],
    [
      'many to many',
      (db) => db.from('gardeners').select('skills(name)').eq('id', 1),
      [{ skills: names('pruning', 'sowing') }],
    ],
    [
      'rows of the same table that point here',
      (db) => db.from('boxes').select('id, boxes(id)').eq('id', 1),
      [{ id: 1, boxes: [{ id: 2 }, { id: 3 }] }],
    ],
    [
      'the row of the same table that this one points to',
      (db) => db.from('boxes').select('box_id(id)').eq('id', 3),
      [{ box_id: { id: 1 } }],
    ],
    [
      'own filters, order and limit leave the parents',
      (db) =>
        db
          .from('beds')
          .select('title, plants(name)')
          .gt('plants.height', 50)
          .or('name.eq.Peace,height.gt.100', { referencedTable: 'plants' })
          .order('height', { referencedTable: 'plants', ascending: false })
          .limit(1, { referencedTable: 'plants' })
          .order('id')
          .limit(3),
      [
        { title: 'Roses', plants: names('Iceberg') },
        { title: 'Beans', plants: names('Runner') },
        { title: 'Herbs', plants: [] },
      ],
    ],
    [
      '!inner leaves out parents without a match',
      (db) =>
        db.from('beds').select('title, plants!inner(name)').lt('plants.height', 100).order('id').limit(1),
      [{ title: 'Roses', plants: names('Peace') }],
    ],
    [
      'null leaves out parents with a match',
      (db) =>
        db.from('beds').select('title, plants()').gt('plants.height', 100).is('plants', null).order('id'),
      [{ title: 'Herbs' }, { title: 'Weeds' }],
    ],
    [
      '!inner by the name of its alias, nested, with nothing of it in the answer',
      (db) =>
        db
          .from('plants')
          .select('name, bed:beds!inner(lead:gardeners!lead_id!inner())')
          .eq('bed.lead.name', 'Cy'),
      [{ name: 'Runner', bed: {} }],
    ],
    [
      "spread among the row's own columns",
      (db) =>
        db
          .from('beds')
          .select('title, ...gardeners!lead_id(leader:name, badges(code))')
          .in('id', [1, 4])
          .order('id'),
      [
        { title: 'Roses', leader: 'Ann', badges: { code: 'A-1' } },
        { title: 'Weeds', leader: null, badges: null },
      ],
    ],
  ])('%s', async (_case, ask, expected) => {
    expect(await ask(db)).toMatchObject({ error: null, data: expected });
  });
});

test.each<[string, Ask, number[]]>([
  ['nulls come last going up', (db) => db.from('gardeners').select('id').order('age'), [3, 1, 2]],
  [
    'and first going down',
    (db) => db.from('gardeners').select('id').order('age', { ascending: false }),
    [2, 1, 3],
  ],
  [
    'unless told otherwise',
    (db) => db.from('gardeners').select('id').order('age', { ascending: false, nullsFirst: false }),
    [1, 3, 2],
  ],
  [
    'by two columns',
    (db) => db.from('shelf').select('id').order('updated_at', { ascending: false }).order('id'),
    [2, 3, 1],
  ],
  [
    'by a place within JSON',
    (db) => db.from('shelf').select('id').order('facts->>color', { nullsFirst: true }),
    [3, 2, 1],
  ],
  [
    'by an embedded row',
    (db) =>
      db
        .from('beds')
        .select('id, lead:gardeners!lead_id(name)')
        .order('lead(name)', { ascending: false, nullsFirst: true })
        .order('id'),
    [4, 2, 1, 3],
  ],
])('order: %s', async (_case, ask, ids) => {
  const { data, error } = await ask(db);
  expect(error).toBeNull();
  expect((data as { id: number }[]).map(({ id }) => id)).toEqual(ids);
});

test.each<[string, Ask, { status: number; count: number | null; data: unknown }]>([
  [
    'all',
    (db) => db.from('plants').select('id', { count: 'exact' }).gt('id', 2),
    { status: 200, count: 2, data: [{ id: 3 }, { id: 4 }] },
  ],
  [
    'a page',
    (db) => db.from('plants').select('id', { count: 'exact' }).range(1, 2),
    { status: 206, count: 4, data: [{ id: 2 }, { id: 3 }] },
  ],
  [
    'no rows asked for',
    (db) => db.from('plants').select('*', { count: 'planned', head: true }),
    { status: 200, count: 4, data: null },
  ],
  [
    'no rows there',
    (db) => db.from('plants').select('*', { count: 'estimated' }).eq('id', 0),
    { status: 200, count: 0, data: [] },
  ],
  [
    'not counted',
    (db) => db.from('plants').select('id').range(2, 2),
    { status: 200, count: null, data: [{ id: 3 }] },
  ],
  [
    'by header',
    (db) => db.from('plants').select('id').setHeader('range', '3-9'),
    { status: 200, count: null, data: [{ id: 4 }] },
  ],
  [
    'parents without a match of !inner aside',
    (db) => db.from('beds').select('id, plants!inner()', { count: 'exact' }).limit(1),
    { status: 206, count: 3, data: [{ id: 1 }] },
  ],
])('count and range: %s', async (_case, ask, expected) => {
  expect(await ask(db)).toMatchObject({ error: null, ...expected });
});

test('one row, or none, in place of a list', async () => {
  const plants = () => db.from('plants').select('id');
  expect(await plants().eq('id', 1).single()).toMatchObject({ data: { id: 1 }, status: 200 });
  expect(await plants().eq('id', 1).maybeSingle()).toMatchObject({ data: { id: 1 }, error: null });
  expect(await plants().eq('id', 0).maybeSingle()).toMatchObject({ data: null, error: null });
});

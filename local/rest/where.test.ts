import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { gardenBackend } from './testTables.ts';

const backend = gardenBackend();
let db: SupabaseClient;
beforeAll(async () => {
  db = await backend.gardenClient();
});

test.each<[string, string, unknown, number[]]>([
  ['label', 'eq', 'Red, (old) "pot"', [1]],
  ['label', 'eq', 'back\\slash', [3]],
  ['size', 'neq', 20, [1]],
  ['size', 'gt', 1.5, [2]],
  ['size', 'gte', 1.5, [1, 2]],
  ['day', 'lt', '2025-02-28', [1]],
  ['updated_at', 'lte', '2025-01-31T10:00:00.123456Z', [1]],
  ['updated_at', 'lt', '2025-01-31T10:00:00.123456Z', []],
  ['size', 'isdistinct', 20, [1, 3]],
  ['label', 'like', '100%', [2]],
  ['label', 'like', '*wool', [2]],
  ['label', 'ilike', 'red%', [1]],
  ['label', 'like(any)', '{Red*,*wool}', [1, 2]],
  ['label', 'ilike(all)', '{*O*,*wool}', [2]],
  ['label', 'match', '^[0-9]+%', [2]],
  ['label', 'imatch', 'RED', [1]],
  ['mood', 'eq', 'busy', [2]],
  ['mood', 'in', '(busy,calm)', [1, 2]],
  ['is_open', 'is', null, [3]],
  ['is_open', 'is', 'not_null', [1, 2]],
  ['is_open', 'is', true, [1]],
  ['is_open', 'is', false, [2]],
  ['is_open', 'is', 'unknown', [3]],
  ['is_open', 'not.is', null, [1, 2]],
  ['size', 'not.gt', 10, [1]],
  ['id', 'in', '()', []],
  ['id', 'not.in', '(1,2)', [3]],
  ['tags', 'cs', '{"a b"}', [1]],
  ['tags', 'cd', '{wool,silk}', [2]],
  ['numbers', 'ov', '{3,4}', [2]],
  ['facts', 'cs', '{"color":"red"}', [1]],
  ['facts->>color', 'eq', 'blue', [2]],
  ['facts->sizes->0', 'gt', 5, [1]],
  ['facts->maker->>name', 'like', 'A*', [1]],
  ['span', 'cs', '[2,3)', [1]],
  ['span', 'sl', '[6,9)', [1]],
  ['span', 'sr', '[0,5)', [2]],
  ['span', 'nxl', '[5,6)', [2]],
  ['span', 'nxr', '[0,5)', [1]],
  ['span', 'adj', '[9,12)', [2]],
  ['label', 'fts(english)', 'pots & red', [1]],
  ['label', 'plfts(english)', 'old pots', [1]],
  ['label', 'phfts(simple)', 'old pot', [1]],
  ['label', 'wfts(english)', '"old pot" or wool', [1, 2]],
])('%s %s %s', async (column, operator, value, ids) => {
  const { data, error } = await db.from('shelf').select('id').filter(column, operator, value).order('id');
  expect(error).toBeNull();
  expect(data).toEqual(ids.map((id) => ({ id })));
});

test.each([
  ['either', 'id.eq.1,size.gt.10', [1, 2]],
  ['nested', 'and(id.gte.2,not.or(size.lt.10,id.eq.9)),facts->>color.eq.red', [1, 2]],
  ['negated value, list and array', 'id.not.in.(2,3),tags.cs.{wool}', [1, 2]],
  ['quoted value', 'label.eq."Red, (old) \\"pot\\"",label.eq."100% wool"', [1, 2]],
  ['bare quote within a value', 'label.like.*"pot*,id.eq.3', [1, 3]],
  ['state', 'is_open.is.null,is_open.is.false', [2, 3]],
])('or: %s', async (_case, filters, ids) => {
  const { data, error } = await db.from('shelf').select('id').or(filters).order('id');
  expect(error).toBeNull();
  expect(data).toEqual(ids.map((id) => ({ id })));
});

test('several filters must all hold', async () => {
  const { data } = await db.from('shelf').select('id').gt('id', 1).lt('id', 3).match({ mood: 'busy' });
  expect(data).toEqual([{ id: 2 }]);
});

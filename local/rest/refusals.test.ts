import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test, vi } from 'vitest';
import { signToken } from '../keys.ts';
import { gardenBackend } from './testTables.ts';

const backend = gardenBackend();
let db: SupabaseClient;
beforeAll(async () => {
  await backend.regions.AU.db.query(`
    create function fail(p_code text) returns int language plpgsql as $$ begin
      raise exception 'Not today' using errcode = p_code, detail = 'rain', hint = 'tomorrow';
    end $$;
    create function shout(word text) returns text language sql as 'select upper(word)';
    create function shout(word int) returns text language sql as 'select word::text';
  `);
  db = await backend.gardenClient();
});

type Ask = (db: SupabaseClient) => PromiseLike<{ status: number; error: { code?: string } | null }>;

const plants = (db: SupabaseClient, columns = '*') => db.from('plants').select(columns);

test.each<[string, number, string, Ask]>([
  ['a table', 404, 'PGRST205', (db) => db.from('weeds').select()],
  ['a table of another schema', 404, 'PGRST205', (db) => db.from('auth.users').select()],
  ['another schema', 406, 'PGRST106', (db) => db.schema('auth').from('users').select()],
  ['a selected column', 400, '42703', (db) => plants(db, 'colour')],
  ['a column in a filter', 400, '42703', (db) => plants(db).eq('colour', 1)],
  ['a written column', 400, 'PGRST204', (db) => db.from('plants').insert({ id: 9, colour: 'red' })],
  [
    'a column of a conflict',
    400,
    'PGRST204',
    (db) => db.from('plants').upsert({ id: 9 }, { onConflict: 'colour' }),
  ],
  ['a type', 400, '42704', (db) => plants(db, 'id::colour')],
  ['a function', 404, 'PGRST202', (db) => db.rpc('grow')],
  ['an argument', 404, 'PGRST202', (db) => db.rpc('fail', { p_code: 'P0001', p_more: 1 })],
  ['a relation', 400, 'PGRST200', (db) => plants(db, 'skills(*)')],
  ['a hint', 400, 'PGRST200', (db) => db.from('beds').select('gardeners!boss_id(*)')],
  ['an embed to filter', 400, 'PGRST108', (db) => plants(db).eq('beds.title', 'x')],
])('unknown: %s', async (_case, status, code, ask) => {
  expect(await ask(db)).toMatchObject({ status, error: { code } });
});

test.each<[string, number, string, Ask]>([
  ['two relations to choose from', 300, 'PGRST201', (db) => db.from('beds').select('gardeners(*)')],
  ['two functions to choose from', 300, 'PGRST203', (db) => db.rpc('shout', { word: 'a' })],
  ['many rows spread', 400, 'PGRST119', (db) => db.from('beds').select('...plants(name)')],
  [
    'an order by many rows',
    400,
    'PGRST118',
    (db) => db.from('beds').select('plants(id)').order('plants(id)'),
  ],
  ['an operator', 400, 'PGRST100', (db) => plants(db).filter('id', 'equals', 1)],
  ['a state', 400, 'PGRST100', (db) => plants(db).filter('id', 'is', 'old')],
  ['an open list', 400, 'PGRST100', (db) => plants(db).filter('id', 'in', '(1')],
  ['an open group', 400, 'PGRST100', (db) => plants(db).or('id.eq.1,and(id.eq.2')],
  ['an open embed', 400, 'PGRST100', (db) => plants(db, 'id,beds(id')],
  ['a limit', 400, 'PGRST100', (db) => plants(db).limit(NaN)],
  ['a cast to a list', 400, 'PGRST100', (db) => plants(db, 'name::text[]')],
  [
    'a changed row by a column that is not selected',
    400,
    '42703',
    (db) => db.from('plants').update({ height: 1 }).eq('id', 1).or('name.is.null,id.eq.1').select('id'),
  ],
  [
    'changed rows in the order of a column that is not selected',
    400,
    '42703',
    (db) => db.from('plants').update({ height: 1 }).eq('id', 1).select('id').order('name'),
  ],
  ['an order', 400, 'PGRST100', (db) => plants(db).order('id.up')],
  ['a value of another type', 400, '22P02', (db) => plants(db).eq('id', 'one')],
  ['a null byte', 400, '22021', (db) => plants(db).eq('name', 'a\0b')],
  ['no row where one was asked for', 406, 'PGRST116', (db) => plants(db).eq('id', 0).single()],
  ['several rows where one was asked for', 406, 'PGRST116', (db) => plants(db).single()],
  [
    'a change of no row where one was asked for',
    406,
    'PGRST116',
    (db) => db.from('plants').update({ height: 1 }).eq('id', 0).single(),
  ],
  [
    'an order by what is not selected of an embedded row',
    400,
    '42703',
    (db) => db.from('beds').select('lead:gardeners!lead_id(id)').order('lead(name)'),
  ],
  [
    'a page after the last',
    416,
    'PGRST103',
    (db) => db.from('plants').select('*', { count: 'exact' }).range(9, 12),
  ],
  ['a format', 406, 'PGRST107', (db) => plants(db).csv()],
  ['a change of all rows', 400, '21000', (db) => db.from('plants').update({ height: 1 })],
  ['a removal of all rows', 400, '21000', (db) => db.from('plants').delete()],
  ['a generated column', 400, '428C9', (db) => db.from('shelf').insert({ double_size: 1 })],
  ['half a character', 400, 'PGRST102', (db) => db.from('beds').insert({ title: 'half \ud83d' })],
  ['a missing value', 400, '23502', (db) => db.from('beds').insert({ title: null })],
  ['a taken key', 409, '23505', (db) => db.from('plants').insert({ id: 1 })],
  [
    'a link to nowhere, noticed at the end',
    409,
    '23503',
    (db) => db.from('plants').insert({ id: 9, bed_id: 99 }),
  ],
])('refused: %s', async (_case, status, code, ask) => {
  expect(await ask(db)).toMatchObject({ status, error: { code } });
});

test.each([
  ['P0001', 400],
  ['P0002', 500],
  ['PT402', 402],
  ['42501', 403],
  ['53300', 503],
  ['22023', 400],
])('a function that fails with %s answers %i', async (code, status) => {
  const answer = await db.rpc('fail', { p_code: code });
  const error = { code, message: 'Not today', details: 'rain', hint: 'tomorrow' };
  expect(answer).toMatchObject({ status, error });
});

test('a function that raises 40001 is no refusal, as the hosted service would call it for ever', async () => {
  const printed = vi.spyOn(console, 'error').mockReturnValue();
  expect(await db.rpc('fail', { p_code: '40001' })).toMatchObject({ status: 500, data: null });
  expect(printed).toHaveBeenCalledOnce();
});

test.each<[string, Ask]>([
  ['table', (db) => db.from('plants"; drop table plants; --').select()],
  ['column', (db) => plants(db, '"id"" from plants; drop table plants; --"')],
  ['alias', (db) => plants(db, '"x\\" from plants; drop table plants; --":id')],
  ['place within JSON', (db) => db.from('shelf').select('facts->>"a\'; drop table plants; --"')],
  ['type', (db) => plants(db, 'id::text);drop')],
  ['hint', (db) => plants(db, 'beds!"x; drop table plants"(id)')],
  ['filter', (db) => plants(db).filter('id', 'eq', '1; drop table plants')],
  ['language', (db) => plants(db).textSearch('name', 'a', { config: "x');drop table plants;--" })],
  ['order', (db) => plants(db).order('id;drop table plants')],
  [
    'conflict',
    (db) => db.from('plants').upsert({ id: 1 }, { onConflict: 'id) do nothing; drop table plants; --' }),
  ],
  ['written column', (db) => db.from('plants').insert([{ 'id") select 1; drop table plants; --': 1 }])],
  ['function', (db) => db.rpc('shout(1); drop table plants; --')],
  ['argument', (db) => db.rpc('shout', { 'word" => 1); drop table plants; --': 1 })],
  ['depth', (db) => plants(db).or('and('.repeat(800) + 'id.eq.1' + ')'.repeat(800))],
])('no %s becomes SQL or breaks the service', async (_case, ask) => {
  const { status } = await ask(db);
  expect(status).toBeLessThan(500);
  const { data } = await plants(db, 'id').order('id');
  expect(data).toHaveLength(4);
});

test('embedded rows of which no column is selected are refused to who may not read all their columns', async () => {
  await backend.regions.AU.db.query(
    'revoke select on badges from anon; grant select (gardener_id) on badges to anon',
  );
  const nobody = await backend.gardenClient('nobody');
  const ask = (columns: string) =>
    nobody.from('gardeners').select(`id, badges(${columns})`).is('badges', null);
  expect([(await ask('gardener_id')).status, (await ask('')).status]).toEqual([200, 401]);
});

test('a longer list of ids than the hosted service takes is refused', async () => {
  const ids = (count: number) => Array.from({ length: count }, () => crypto.randomUUID());
  const ask = async (count: number) => (await db.from('clients').select('id').in('id', ids(count))).status;
  expect([await ask(200), await ask(220)]).toEqual([200, 414]);
});

test('only a valid key and token are answered', async () => {
  const { url, keys } = backend.regions.AU;
  const ask = async (headers: Record<string, string>, init?: RequestInit) => {
    const response = await fetch(`${url}/rest/v1/plants?select=id&limit=1`, { ...init, headers });
    return [response.status, ((await response.json()) as { code?: string }).code];
  };
  const apikey = keys.anonKey;
  const expired = await signToken(keys.secret, { role: 'authenticated' }, -60);
  const foreign = await signToken(`${keys.secret}x`, { role: 'service_role' }, 60);
  expect(await ask({ apikey })).toEqual([200, undefined]);
  expect(await ask({})).toEqual([401, undefined]);
  const own = await signToken(keys.secret, { role: 'authenticated' }, 60);
  const foreignKey = backend.regions.US.keys.anonKey;
  expect(await ask({ apikey: foreignKey, authorization: `Bearer ${own}` })).toEqual([401, undefined]);
  expect(await ask({ apikey, authorization: `Bearer ${expired}` })).toEqual([401, 'PGRST303']);
  expect(await ask({ apikey, authorization: `Bearer ${foreign}` })).toEqual([401, 'PGRST301']);
  expect(await ask({ apikey }, { method: 'POST', body: '{"id":' })).toEqual([400, 'PGRST102']);
  expect(await ask({ apikey }, { method: 'PUT', body: '{}' })).toEqual([405, 'PGRST117']);
});

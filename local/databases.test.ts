import { expect, inject, onTestFinished, test } from 'vitest';
import { dropDatabase, prepareDatabase } from './databases.ts';
import { connect } from './postgres.ts';

const server = () => ({ socketDir: inject('socketDir') });

async function openNew(name: string) {
  const db = connect(server(), name);
  onTestFinished(async () => {
    await db.end();
    await dropDatabase(server(), name);
  });
  await prepareDatabase(server(), name);
  return db;
}

test('a start that was killed while it made a database leaves none that lacks tables', async () => {
  const admin = connect(server(), 'template1', 'supabase_admin');
  await admin.query('create database half_made');
  await admin.end();

  const db = await openNew('half_made');
  await db.query('select id from clients');
});

test('the data of an edited migration is set aside, whatever is typed next, and comes back with it', async () => {
  const name = 'edited';
  const made = [name, `${name}_aside`, `${name}_draft`];
  onTestFinished(async () => {
    for (const each of made) await dropDatabase(server(), each);
  });
  const open = (sql: string) =>
    prepareDatabase(server(), name, [{ file: '1_notes.sql', version: '1', name: 'notes', sql }]);
  async function query(sql: string) {
    const db = connect(server(), name, 'supabase_admin');
    const { rows } = await db.query<{ email: string }>(sql).finally(() => db.end());
    return rows.map(({ email }) => email);
  }
  const join = (email: string) => query(`insert into auth.users (email) values ('${email}')`);
  const accounts = () => query('select email from auth.users');
  const [first, second, third] = ['a', 'b', 'c'].map((column) => `create table notes (${column} text)`) as [
    string,
    string,
    string,
  ];

  expect(await open(first)).toBeUndefined();
  await join('ada@example.com');
  expect(await open(first)).toBeUndefined();

  await expect(open('create table notes (\n  a text;')).rejects.toThrow(
    '1_notes.sql failed in line 2: syntax error',
  );
  expect(await accounts()).toEqual(['ada@example.com']);

  expect(await open(second)).toContain('1_notes.sql has changed');
  await query('select b from notes');
  expect(await accounts()).toEqual([]);
  await join('owner@demo.tavrel.example');
  await open(third);
  expect(await accounts()).toEqual([]);

  await expect(open('create table')).rejects.toThrow('1_notes.sql failed');
  expect(await open(first)).toContain('again as it was');
  expect(await accounts()).toEqual(['ada@example.com']);
});

test('a migration that gets another name keeps the data, and is not run again', async () => {
  const name = 'renamed';
  onTestFinished(() => dropDatabase(server(), name));
  const open = (version: string) =>
    prepareDatabase(server(), name, [
      { file: `${version}_notes.sql`, version, name: 'notes', sql: 'create table notes (a text)' },
    ]);
  await open('1');
  expect(await open('2')).toBeUndefined();
  expect(await open('1')).toBeUndefined();
});

test('migrations may put policies, triggers and links on the tables of the services, and no more', async () => {
  const db = await openNew('services');
  await db.query(`
    create function on_change() returns trigger language plpgsql as 'begin return new; end';
    create trigger changed after update on auth.users for each row execute function on_change();
    drop trigger changed on auth.users;
    create table keepsakes (user_id uuid references auth.users, object_id uuid references storage.objects);
    insert into storage.buckets (id, name) values ('keepsakes', 'keepsakes');
    create policy "own" on storage.objects using (bucket_id = 'keepsakes' and owner_id = auth.uid()::text);
    drop policy "own" on storage.objects;
    create extension pg_trgm schema extensions;`);
  await expect(db.query('alter table storage.objects enable row level security')).rejects.toThrow(
    'must be owner of table storage.objects',
  );
});

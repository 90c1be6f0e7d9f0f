import { expect, inject, onTestFinished, test } from 'vitest';
import { dropDatabase, openDatabase } from './databases.ts';
import { connect } from './postgres.ts';

const server = () => ({ socketDir: inject('socketDir') });

async function openNew(name: string) {
  const db = connect(server(), name);
  onTestFinished(async () => {
    await db.end();
    await dropDatabase(server(), name);
  });
  await openDatabase(server(), name);
  return db;
}

test('a start that was killed while it made a database leaves none that lacks tables', async () => {
  const admin = connect(server(), 'template1', 'supabase_admin');
  await admin.query('create database half_made');
  await admin.end();

  const db = await openNew('half_made');
  await db.query('select id from clients');
});

test('a database of older migrations is not taken for a new one', async () => {
  const db = await openNew('outdated');
  await openDatabase(server(), 'outdated');
  await db.query(`update supabase_migrations.schema_migrations set statements = '{select 1}'`);
  await expect(openDatabase(server(), 'outdated')).rejects.toThrow('npm run reset');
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

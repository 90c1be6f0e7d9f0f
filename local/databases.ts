import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import pg from 'pg';
import type { PostgresServer } from './postgres.ts';

type Reach = Pick<PostgresServer, 'socketDir'>;

const PLATFORM = join(import.meta.dirname, 'platform');
const MIGRATIONS = join(import.meta.dirname, '../supabase/migrations');

const sqlFiles = (folder: string) =>
  readdirSync(folder)
    .filter((file) => file.endsWith('.sql'))
    .sort();

async function withClient<T>(
  server: Reach,
  database: string,
  user: string,
  work: (client: pg.Client) => Promise<T>,
) {
  const client = new pg.Client({ host: server.socketDir, user, database });
  await client.connect();
  try {
    return await work(client);
  } finally {
    await client.end();
  }
}

/** Makes the database if it is missing, then runs the migrations that it has not seen. */
export async function openDatabase(server: Reach, name: string): Promise<void> {
  const isNew = await withClient(server, 'template1', 'supabase_admin', async (client) => {
    const found = await client.query('select 1 from pg_database where datname = $1', [name]);
    if (found.rowCount) return false;
    await client.query(`create database ${client.escapeIdentifier(name)}`);
    return true;
  });
  if (isNew) {
    await withClient(server, name, 'supabase_admin', async (client) => {
      for (const file of sqlFiles(PLATFORM)) await client.query(readFileSync(join(PLATFORM, file), 'utf8'));
    });
  }
  await withClient(server, name, 'postgres', migrate);
}

async function migrate(client: pg.Client): Promise<void> {
  await client.query(`create schema if not exists supabase_migrations;
    create table if not exists supabase_migrations.schema_migrations (version text primary key, name text)`);
  const { rows } = await client.query<{ version: string }>(
    'select version from supabase_migrations.schema_migrations',
  );
  const applied = new Set(rows.map((row) => row.version));
  for (const file of sqlFiles(MIGRATIONS)) {
    const [, version, name] = /^(\d+)_(.+)\.sql$/.exec(file) ?? [];
    if (!version || applied.has(version)) continue;
    await client.query('begin');
    try {
      await client.query(readFileSync(join(MIGRATIONS, file), 'utf8'));
      await client.query('insert into supabase_migrations.schema_migrations values ($1, $2)', [
        version,
        name,
      ]);
      await client.query('commit');
    } catch (error) {
      throw new Error(`Migration ${file} failed: ${(error as Error).message}`, { cause: error });
    }
  }
}

/** A copy in tens of milliseconds. Nobody may be connected to `from`. */
export async function cloneDatabase(server: Reach, from: string, to: string): Promise<void> {
  await withClient(server, 'template1', 'supabase_admin', (client) => {
    const [source, copy] = [from, to].map((name) => client.escapeIdentifier(name));
    // Side by side, copying files takes a third of the time that the default way takes.
    return client.query(`create database ${copy} template ${source} owner postgres strategy file_copy`);
  });
}

export async function dropDatabase(server: Reach, name: string): Promise<void> {
  await withClient(server, 'template1', 'supabase_admin', (client) =>
    client.query(`drop database if exists ${client.escapeIdentifier(name)} with (force)`),
  );
}

import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import pg from 'pg';
import { loginTo, type Reach } from './postgres.ts';
import { Trouble } from './trouble.ts';

const PLATFORM = join(import.meta.dirname, 'platform');
const MIGRATIONS = join(import.meta.dirname, '../supabase/migrations');

const readAll = (folder: string) =>
  readdirSync(folder)
    .filter((file) => file.endsWith('.sql'))
    .sort()
    .map((file) => ({ file, sql: readFileSync(join(folder, file), 'utf8') }));

async function withClient<T>(
  server: Reach,
  database: string,
  user: string,
  work: (client: pg.Client) => Promise<T>,
) {
  const client = new pg.Client(loginTo(server, database, user));
  client.on('error', () => {}); // a server that is stopped; the query at work fails too
  await client.connect();
  try {
    return await work(client);
  } finally {
    await client.end();
  }
}

/** Makes the database if it is missing, then runs the migrations that it has not seen. */
export async function openDatabase(server: Reach, name: string): Promise<void> {
  const platform = readAll(PLATFORM);
  const version = createHash('sha256').update(JSON.stringify(platform)).digest('hex');
  await withClient(server, 'template1', 'supabase_admin', async (client) => {
    // The comment is written last: without it, the start that made the database was killed.
    const { rows } = await client.query<{ comment: string | null }>(
      `select shobj_description(oid, 'pg_database') as comment from pg_database where datname = $1`,
      [name],
    );
    if (rows[0]?.comment === version) return;
    if (rows[0]?.comment) throw outdated('local/platform');
    const database = client.escapeIdentifier(name);
    await client.query(`drop database if exists ${database} with (force)`);
    await client.query(`create database ${database}`);
    await withClient(server, name, 'supabase_admin', async (inside) => {
      for (const { sql } of platform) await inside.query(sql);
    });
    await client.query(`comment on database ${database} is '${version}'`);
  });
  await withClient(server, name, 'postgres', migrate);
}

const outdated = (what: string) =>
  new Trouble(`${what} changed since this machine's databases were made: "npm run reset" begins anew.`);

async function migrate(client: pg.Client): Promise<void> {
  await client.query(`create schema if not exists supabase_migrations;
    create table if not exists supabase_migrations.schema_migrations (version text primary key, name text, statements text[])`);
  const { rows } = await client.query<{ version: string; statements: string[] }>(
    'select version, statements from supabase_migrations.schema_migrations',
  );
  const applied = new Map(rows.map((row) => [row.version, row.statements[0]]));
  for (const { file, sql } of readAll(MIGRATIONS)) {
    const [, version, name] = /^(\d{14})_(.+)\.sql$/.exec(file) ?? [];
    if (!version) throw new Trouble(`${file} needs a name such as 20270131093000_what_it_adds.sql`);
    if (applied.has(version)) {
      if (applied.get(version) !== sql) throw outdated(`The migration ${file}`);
      continue;
    }
    await client.query('begin');
    try {
      await client.query(sql);
      await client.query('insert into supabase_migrations.schema_migrations values ($1, $2, $3)', [
        version,
        name,
        [sql],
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

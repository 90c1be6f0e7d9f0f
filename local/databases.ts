import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import pg from 'pg';
import { DEMO_DOMAIN } from './demo/businesses.ts';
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
  client.on('error', () => {}); // the server was stopped; the running query fails too
  await client.connect();
  try {
    return await work(client);
  } finally {
    await client.end();
  }
}

/**
 * Creates the database if it is missing, and runs new migrations. If a migration has changed since it ran, replaces the
 * database and returns a notice about this.
 */
export async function prepareDatabase(
  server: Reach,
  name: string,
  migrations = readMigrations(),
): Promise<string | undefined> {
  const changed = await findChange(server, name, migrations);
  let notice: string | undefined;
  if (changed === 'missing') await createDatabase(server, name);
  else if (changed) notice = await replaceDatabase(server, name, changed, migrations);
  await migrate(server, name, migrations);
  return notice;
}

/**
 * Puts a new database in place of the current one, which is usually set aside. If the database that was set aside
 * before fits the migrations again, it comes back instead of a new one.
 */
async function replaceDatabase(
  server: Reach,
  name: string,
  changed: string,
  migrations: readonly Migration[],
): Promise<string> {
  const [aside, draft] = [`${name}_aside`, `${name}_draft`];
  const asideChange = await findChange(server, aside, migrations);
  if (!asideChange) {
    // Left by a migration that failed.
    await dropDatabase(server, draft);
    await rename(server, [name, draft], [aside, name], [draft, aside]);
    return `${changed} is again as it was, and so is the data on this machine.`;
  }

  // If a migration fails, this throws, and the old database stays in its place.
  await createDatabase(server, draft);
  await migrate(server, draft, migrations);
  // Only one earlier database is kept: usually the current one. But if accounts besides the demo's are only in the
  // database that was set aside before, that one is kept. Otherwise a second edit of a migration could delete these
  // accounts.
  const keepsAside =
    asideChange !== 'missing' &&
    (await hasOwnAccounts(server, aside)) &&
    !(await hasOwnAccounts(server, name));
  await dropDatabase(server, keepsAside ? name : aside);
  await rename(server, ...(keepsAside ? [] : [[name, aside] as const]), [draft, name]);
  return `${changed} has changed, so this machine begins anew with the demo. Your earlier data is set aside.
It comes back when the migrations are again as they were with it. "npm run reset" deletes it.`;
}

const platformVersion = () =>
  createHash('sha256')
    .update(JSON.stringify(readAll(PLATFORM)))
    .digest('hex');

/**
 * Returns the first file or folder that has changed since the database ran it. Returns "missing" if there is no
 * complete database.
 */
async function findChange(
  server: Reach,
  name: string,
  migrations: readonly Migration[],
): Promise<string | undefined> {
  // `createDatabase` ends by storing a version as the database's description. A database without one is incomplete.
  const made = await withClient(server, 'template1', 'supabase_admin', async (client) => {
    const { rows } = await client.query<{ version: string | null }>(
      `select shobj_description(oid, 'pg_database') as version from pg_database where datname = $1`,
      [name],
    );
    return rows[0]?.version;
  });
  if (!made) return 'missing';
  if (made !== platformVersion()) return 'local/platform';
  const applied = await withClient(server, name, 'postgres', readApplied);
  return migrations.find(({ version, sql }) => (applied.get(version) ?? sql) !== sql)?.file;
}

async function createDatabase(server: Reach, name: string): Promise<void> {
  await dropDatabase(server, name);
  await withClient(server, 'template1', 'supabase_admin', async (client) => {
    const database = client.escapeIdentifier(name);
    await client.query(`create database ${database}`);
    await withClient(server, name, 'supabase_admin', async (inside) => {
      for (const { sql } of readAll(PLATFORM)) await inside.query(sql);
    });
    await client.query(`comment on database ${database} is '${platformVersion()}'`);
  });
}

/** Renames all databases or none. Nobody may be connected to them. */
async function rename(server: Reach, ...names: (readonly [from: string, to: string])[]): Promise<void> {
  await withClient(server, 'template1', 'supabase_admin', (client) =>
    client.query(
      names
        .map((pair) => pair.map((name) => client.escapeIdentifier(name)))
        .map(([from, to]) => `alter database ${from} rename to ${to};`)
        .join(''),
    ),
  );
}

async function hasOwnAccounts(server: Reach, name: string): Promise<boolean> {
  const { rows } = await withClient(server, name, 'supabase_admin', (client) =>
    client.query(`select from auth.users where email not like $1 limit 1`, [`%@${DEMO_DOMAIN}`]),
  );
  return rows.length > 0;
}

export interface Migration {
  file: string;
  sql: string;
  version: string;
  name: string;
}

const readMigrations = (): Migration[] =>
  readAll(MIGRATIONS).map(({ file, sql }) => {
    const [, version, name = ''] = /^(\d{14})_(.+)\.sql$/.exec(file) ?? [];
    if (!version) throw new Trouble(`${file} needs a name such as 20270131093000_what_it_adds.sql`);
    return { file, sql, version, name };
  });

/** The text of each migration that has run, by its version. */
async function readApplied(client: pg.Client): Promise<Map<string, string | undefined>> {
  await client.query(`create schema if not exists supabase_migrations;
    create table if not exists supabase_migrations.schema_migrations (version text primary key, name text, statements text[])`);
  const { rows } = await client.query<{ version: string; statements: string[] }>(
    'select version, statements from supabase_migrations.schema_migrations',
  );
  return new Map(rows.map((row) => [row.version, row.statements[0]]));
}

const migrate = (server: Reach, database: string, migrations: readonly Migration[]) =>
  withClient(server, database, 'postgres', async (client) => {
    const applied = await readApplied(client);
    const texts = new Set(applied.values());
    for (const { file, sql, version, name } of migrations) {
      if (applied.has(version)) continue;
      await client.query('begin');
      try {
        // Skips a migration that has run under another name already.
        if (!texts.has(sql)) await client.query(sql);
        await client.query('insert into supabase_migrations.schema_migrations values ($1, $2, $3)', [
          version,
          name,
          [sql],
        ]);
        await client.query('commit');
      } catch (error) {
        const { message, position } = error as pg.DatabaseError;
        const line = position && sql.slice(0, Number(position)).split('\n').length;
        throw new Trouble(`The migration ${file} failed${line ? ` in line ${line}` : ''}: ${message}`, {
          cause: error,
        });
      }
    }
  });

/** A copy in tens of milliseconds. Nobody may be connected to `from`. */
export async function cloneDatabase(server: Reach, from: string, to: string): Promise<void> {
  await withClient(server, 'template1', 'supabase_admin', (client) => {
    const [source, copy] = [from, to].map((name) => client.escapeIdentifier(name));
    // When many copies are made at once, this takes a third of the default strategy's time.
    return client.query(`create database ${copy} template ${source} owner postgres strategy file_copy`);
  });
}

export async function dropDatabase(server: Reach, name: string): Promise<void> {
  await withClient(server, 'template1', 'supabase_admin', (client) =>
    client.query(`drop database if exists ${client.escapeIdentifier(name)} with (force)`),
  );
}

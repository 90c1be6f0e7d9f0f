import { randomUUID } from 'node:crypto';
import { cpSync, existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Pool } from 'pg';
import { inject } from 'vitest';
import { forEachRegion, openBackend, type Backend } from '../../local/backend.ts';
import { cloneDatabase, dropDatabase } from '../../local/databases.ts';
import { REGIONS, type Region } from '../../local/region.ts';

/** The databases and files of a closed backend. */
export interface Content {
  databases: Record<Region, string>;
  filesDir: string;
}

/**
 * A backend with databases of its own, which are deleted when it closes. They hold the small business of `people.ts` in
 * each region, only the tables, or what `prepare` has made.
 */
export async function openCopy(content: 'business' | 'empty' | Content): Promise<Backend> {
  const { backend, databases, isMade } = open(content);
  // Copies this region's database now, as nearly every test uses it.
  await backend.regions.AU.db.query('select');
  return {
    ...backend,
    async close() {
      await backend.close();
      const made = REGIONS.filter((region) => isMade[region]());
      await Promise.all(made.map((region) => dropDatabase(server(), databases[region])));
    },
  };
}

/** Fills empty tables. They can be copied until the run ends. */
export async function prepare(fill: (backend: Backend) => Promise<unknown>): Promise<Content> {
  const { backend, databases, filesDir } = open('empty');
  await fill(backend);
  await backend.close(); // nobody may be connected to a database that is copied
  return { databases, filesDir };
}

const server = () => ({ socketDir: inject('socketDir') });

function open(from: 'business' | 'empty' | Content) {
  const run = randomUUID();
  const databases = forEachRegion((region) => `${region} ${run}`);
  const filesDir = join(inject('runDir'), run);
  if (typeof from === 'object' && existsSync(from.filesDir))
    cpSync(from.filesDir, filesDir, { recursive: true });
  const backend = openBackend({ server: server(), databases, keys: inject('keys'), filesDir });
  const isMade = forEachRegion((region) => {
    const original = from === 'empty' ? from : from === 'business' ? region : from.databases[region];
    const { db } = backend.regions[region];
    return beforeFirstUse(db, () => cloneDatabase(server(), original, databases[region]));
  });
  return { backend, databases, filesDir, isMade };
}

/**
 * Makes the database when the pool first connects, as most tests use only one region. Returns a function that tells
 * whether it is made.
 */
function beforeFirstUse(pool: Pool, makeDatabase: () => Promise<void>): () => boolean {
  const connect = pool.connect.bind(pool) as (callback?: (error: Error) => void) => unknown;
  let made: Promise<void> | undefined;
  const connectOnceMade = (callback?: (error: Error) => void) =>
    (made ??= makeDatabase()).then(() => connect(callback), callback);
  pool.connect = connectOnceMade as Pool['connect'];
  return () => !!made;
}

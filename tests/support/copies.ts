import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { inject } from 'vitest';
import { forEachRegion, openBackend, type Backend } from '../../local/backend.ts';
import { cloneDatabase, dropDatabase } from '../../local/databases.ts';
import { REGIONS } from '../../local/region.ts';

/**
 * A backend on databases of its own, which go when it closes. They hold the small business of
 * `people.ts` in each region, or the tables alone.
 */
export async function openCopy(content: 'business' | 'empty'): Promise<Backend> {
  const server = { socketDir: inject('socketDir') };
  const run = randomUUID();
  const databases = forEachRegion((region) => `${region} ${run}`);
  await Promise.all(
    REGIONS.map((region) => cloneDatabase(server, content === 'empty' ? 'empty' : region, databases[region])),
  );
  const filesDir = join(inject('runDir'), run);
  const backend = openBackend({ server, databases, keys: inject('keys'), filesDir });
  return {
    ...backend,
    async close() {
      await backend.close();
      await Promise.all(REGIONS.map((region) => dropDatabase(server, databases[region])));
    },
  };
}

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { forEachRegion, openBackend, type Backend } from './backend.ts';
import { cloneDatabase, prepareDatabase } from './databases.ts';
import type { RegionKeys } from './keys.ts';
import { startPostgres } from './postgres.ts';
import { REGIONS, type Region } from './region.ts';

/** A backend with only the rows that migrations insert. The cleanup leaves nothing of it. */
export async function openScratchBackend(
  keys: Record<Region, RegionKeys>,
  cleanup: AsyncDisposableStack,
): Promise<Backend> {
  const dir = mkdtempSync(join(tmpdir(), 'tavrel-scratch-'));
  cleanup.defer(() => rmSync(dir, { recursive: true, force: true }));
  const server = await startPostgres(dir, { durable: false });
  cleanup.defer(() => server.stop());
  await prepareDatabase(server, 'empty');
  await Promise.all(REGIONS.map((region) => cloneDatabase(server, 'empty', region)));
  const databases = forEachRegion((region) => region);
  const backend = openBackend({ server, databases, keys, filesDir: dir });
  cleanup.defer(() => backend.close());
  return backend;
}

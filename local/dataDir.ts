import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createRegionKeys, type RegionKeys } from './keys.ts';
import { REGIONS, type Region } from './region.ts';
import { ROOT } from './tools.ts';

/** What this machine keeps between starts: keys, databases and files. `npm run reset` empties it. */
export const DATA_DIR = join(ROOT, '.local');

/**
 * The regions' keys, made at the first call. The web app is built with them, so the tests use the same keys to share
 * that build with `npm start`.
 */
export async function allRegionKeys(): Promise<Record<Region, RegionKeys>> {
  const file = join(DATA_DIR, 'keys.json');
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Record<Region, RegionKeys>;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  const keys = {} as Record<Region, RegionKeys>;
  for (const region of REGIONS) keys[region] = await createRegionKeys();
  mkdirSync(DATA_DIR, { recursive: true });
  // Renamed into place, so that a start that is killed never leaves half a file.
  const draft = `${file}.${process.pid}`;
  writeFileSync(draft, JSON.stringify(keys), { mode: 0o600 });
  renameSync(draft, file);
  return keys;
}

import { rmSync } from 'node:fs';
import { DATA_DIR } from '../dataDir.ts';
import { waitForServerEnd, databasesDir } from '../postgres.ts';
import type { Command } from './main.ts';

/** Throws while `npm start` is running, at any port, as it uses the data. */
export async function deleteData(home: string): Promise<void> {
  const databases = databasesDir(home);
  await waitForServerEnd(databases);
  for (const folder of [databases, home]) rmSync(folder, { recursive: true, force: true });
}

const reset: Command = async () => {
  await deleteData(DATA_DIR);
  console.log('The data on this machine is gone. `npm start` begins anew.');
  return 0;
};
export default reset;

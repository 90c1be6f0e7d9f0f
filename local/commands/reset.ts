import { rmSync } from 'node:fs';
import { HOME } from '../home.ts';
import { databasesIn } from '../postgres.ts';
import type { Command } from './main.ts';
import { takePort } from './takePort.ts';

const reset: Command = async () => {
  // Fails while a start is running, whose data must stay.
  await takePort({});
  for (const folder of [databasesIn(HOME), HOME]) rmSync(folder, { recursive: true, force: true });
  console.log('The data on this machine is gone. `npm start` begins anew.');
  return 0;
};
export default reset;

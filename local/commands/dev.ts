import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appSettings, PLACES, PORT, portOf } from '../addresses.ts';
import { allRegionKeys } from '../dataDir.ts';
import type { Command } from './main.ts';
import { takePort } from './takePort.ts';

const EXPO_PORT = PORT + PLACES.length;

/** The app from Expo's own server, which reloads it live; the backend starts anew when its files change. */
const dev: Command = async (_args, cleanup) => {
  // Fails now if a port is taken. Otherwise one of the two servers would run without the other.
  for (const port of [...PLACES.map(portOf), EXPO_PORT]) await (await takePort({}, port)).close();

  const begin = (args: string[], env: Record<string, string> = {}) => {
    const child = spawn(process.execPath, args, { stdio: 'inherit', env: { ...process.env, ...env } });
    cleanup.defer(async () => {
      if (child.exitCode === null && child.kill()) await once(child, 'exit');
    });
  };
  begin(['node_modules/.bin/expo', 'start', '--localhost', '--port', `${EXPO_PORT}`], {
    ...appSettings(await allRegionKeys()),
    EXPO_OFFLINE: '1',
    EXPO_NO_TELEMETRY: '1',
    EXPO_UNSTABLE_HEADLESS: '1', // or Expo catches Ctrl-C, and downloads a debugger even after its end
  });
  const watched = ['local', 'supabase'].map((folder) => `--watch-path=${folder}`);
  const start = ['local/commands/main.ts', 'start', `http://localhost:${EXPO_PORT}`];
  begin([...watched, '--watch-preserve-output', ...start]);
};
export default dev;

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appSettings } from '../addresses.ts';
import { homeKeys } from '../home.ts';
import type { Command } from './main.ts';

const EXPO_PORT = '4601';

/** The app from Expo's own server, which reloads it live; the backend starts anew when its files change. */
const dev: Command = async (_args, cleanup) => {
  const begin = (args: string[], env: Record<string, string> = {}) => {
    const child = spawn(process.execPath, args, { stdio: 'inherit', env: { ...process.env, ...env } });
    cleanup.defer(async () => {
      if (child.exitCode === null && child.kill()) await once(child, 'exit');
    });
  };
  begin(['node_modules/.bin/expo', 'start', '--port', EXPO_PORT], {
    ...appSettings(await homeKeys()),
    EXPO_OFFLINE: '1',
    EXPO_NO_TELEMETRY: '1',
  });
  const watched = ['local', 'supabase'].map((folder) => `--watch-path=${folder}`);
  const start = ['local/commands/main.ts', 'start', `http://localhost:${EXPO_PORT}`];
  begin([...watched, '--watch-preserve-output', ...start]);
};
export default dev;

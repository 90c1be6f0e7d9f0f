import { ensureBrowser } from '../chromium.ts';
import { runTool } from '../tools.ts';
import type { Command } from './main.ts';

/** Runs the files named `*.bench.ts`, or those that the arguments name. */
const bench: Command = async (args) => {
  await ensureBrowser();
  const { ok } = await runTool('vitest', ['bench', '--run', '--project=rules (bench)', ...args], {
    isLive: true,
  });
  return ok ? 0 : 1;
};
export default bench;

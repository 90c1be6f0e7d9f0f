import { run, runTool } from '../tools.ts';
import { Trouble } from '../trouble.ts';
import type { Command } from './main.ts';

/** Comparisons stand in files named `*.bench.ts`; the words after the command choose among them. */
const bench: Command = async (args) => {
  // With other people's packages, which the project itself doesn't need
  const npm = await run('npm', ['ci', '--prefix=bench', '--prefer-offline', '--no-audit', '--no-fund']);
  if (!npm.ok) throw new Trouble(`The packages to compare with could not be installed.\n${npm.output}`);

  const { ok } = await runTool('vitest', ['bench', '--run', '--project=rules (bench)', ...args], {
    isLive: true,
  });
  return ok ? 0 : 1;
};
export default bench;

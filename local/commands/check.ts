import { check as report, checkCode, printTotals } from '../checks.ts';
import { runTool } from '../tools.ts';
import type { Command } from './main.ts';

/** Also finds migrations that fail. `npm test` runs this test among all others. */
const checkDatabase = () =>
  report('Database', runTool('vitest', ['run', '--reporter=minimal', 'local/schemaTypes.test.ts']));

const check: Command = async () => printTotals(await Promise.all([...checkCode(), checkDatabase()]));
export default check;

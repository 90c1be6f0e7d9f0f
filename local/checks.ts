import { runTool, type Outcome } from './tools.ts';
import { inPlainWords } from './trouble.ts';

export interface Tally {
  passed: number;
  failed: number;
}

/** What takes less than a minute. */
export const checkCode = (): Promise<Tally>[] => [
  check('Formatting', runTool('oxfmt', ['--check'])),
  check('Lint', runTool('oxlint', ['--type-aware', '--format=unix'])),
  check('Types', runTool('tsc', ['--noEmit'])),
];

/** One line for what went well, and all its output for what did not. */
export async function check(
  name: string,
  work: Promise<Outcome>,
  count = ({ ok }: Outcome): Tally => ({ passed: Number(ok), failed: Number(!ok) }),
): Promise<Tally> {
  const start = performance.now();
  const outcome = await work.catch((error: unknown) => ({ ok: false, output: inPlainWords(error) }));
  const tally = count(outcome);
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  if (tally.failed) console.log(`\n✗ ${name} failed (${seconds} s)\n${outcome.output.trim()}\n`);
  else console.log(`✓ ${name}${tally.passed > 1 ? `: ${tally.passed}` : ''} (${seconds} s)`);
  return tally;
}

/** Prints the sums. Answers the command's exit code. */
export function total(tallies: Tally[]): number {
  const sum = (key: keyof Tally) => tallies.reduce((all, tally) => all + tally[key], 0);
  console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`);
  return sum('failed') ? 1 : 0;
}

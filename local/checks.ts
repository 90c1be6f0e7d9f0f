import { runTool, type Outcome } from './tools.ts';
import { inPlainWords } from './trouble.ts';

export interface Tally {
  passed: number;
  failed: number;
}

const MINUTE_MS = 60_000;
let progress = '';
let toldAt = performance.now();

/** Prints the text above the progress line. */
function say(text: string): void {
  process.stdout.write(process.stdout.isTTY ? `\r\x1B[K${text}\n${progress}` : `${text}\n`);
}

/** In a terminal the progress stays the last line. In a log it is printed once a minute. */
export function showProgress(text: string): void {
  if (process.stdout.isTTY) {
    progress = text;
    process.stdout.write(`\r\x1B[K${text}`);
  } else if (text && performance.now() - toldAt >= MINUTE_MS) {
    toldAt = performance.now();
    say(text);
  }
}

/** The checks that take less than a minute. */
export const checkCode = (): Promise<Tally>[] => [
  check('Formatting', runTool('oxfmt', ['--check'])),
  check('Lint', runTool('oxlint', ['--type-aware'])),
  check('Types', runTool('tsc', ['--noEmit'])),
];

/** Prints one line for a check that passed, and all output of one that failed. */
export async function check(
  name: string,
  work: Promise<Outcome>,
  count = ({ ok }: Outcome): Tally => ({ passed: Number(ok), failed: Number(!ok) }),
): Promise<Tally> {
  const start = performance.now();
  const outcome = await work.catch((error: unknown) => ({ ok: false, output: inPlainWords(error) }));
  const tally = count(outcome);
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  if (tally.failed) say(`\n✗ ${name} failed (${seconds} s)\n${outcome.output.trim()}\n`);
  else say(`✓ ${name}${tally.passed > 1 ? `: ${tally.passed}` : ''} (${seconds} s)`);
  return tally;
}

/** Prints the sums, and returns the command's exit code. */
export function printTotals(tallies: Tally[]): number {
  const sum = (key: keyof Tally) => tallies.reduce((all, tally) => all + tally[key], 0);
  say(`\n${sum('passed')} passed, ${sum('failed')} failed`);
  return sum('failed') ? 1 : 0;
}

import { setTimeout as sleep } from 'node:timers/promises';
import { inPlainWords } from '../trouble.ts';

/**
 * `cleanup` holds the steps that undo what the command started, however it ends. A command returns its exit code, or
 * nothing if it runs until it is stopped.
 */
export type Command = (args: string[], cleanup: AsyncDisposableStack) => Promise<number | void>;

const cleanup = new AsyncDisposableStack();
let isEnding = false;

async function end(code: number): Promise<void> {
  if (isEnding) return;
  isEnding = true;
  setTimeout(() => process.exit(code), 5000).unref();
  await cleanup.disposeAsync().catch((error: unknown) => console.error(inPlainWords(error)));
  process.exit(code);
}

let codeWhenStopped = 130;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => void end(codeWhenStopped));
}
const parent = process.ppid;
setInterval(() => process.ppid === parent || void end(1), 500).unref();

const [name, ...args] = process.argv.slice(2);
try {
  const command = (await import(`./${name}.ts`)) as { default: Command };
  const code = await command.default(args, cleanup);
  if (code === undefined) codeWhenStopped = 0;
  else await end(code);
} catch (error) {
  // Ctrl-C may make a command fail before this process has handled the signal. That is no error.
  await sleep(20);
  if (!isEnding) {
    console.error(inPlainWords(error));
    await end(1);
  }
}

import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { stripVTControlCharacters } from 'node:util';

export const ROOT = join(import.meta.dirname, '..');

export interface Outcome {
  ok: boolean;
  output: string;
}

interface RunOptions {
  env?: Record<string, string>;
  /** Takes only the time that other work leaves. */
  inBackground?: boolean;
  /** Prints its output at once. */
  isLive?: boolean;
  /** Gets its `process.send` messages. */
  onMessage?: (message: unknown) => void;
}

/** Runs a program until it ends or this process exits. */
export function run(program: string, args: string[], options: RunOptions = {}): Promise<Outcome> {
  if (options.inBackground) [program, ...args] = ['nice', '-n', '15', program, ...args];
  const isTerminal = process.stdout.isTTY;
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      cwd: ROOT,
      env: { ...process.env, ...(isTerminal && { FORCE_COLOR: '1' }), ...options.env },
      stdio: ['ignore', 'pipe', 'pipe', ...(options.onMessage ? (['ipc'] as const) : [])],
    });
    if (options.onMessage) child.on('message', options.onMessage);
    const stop = () => child.kill();
    process.once('exit', stop);

    let output = '';
    const collect = (text: string) => {
      const shown = isTerminal ? text : stripVTControlCharacters(text);
      output += shown;
      if (options.isLive) process.stdout.write(shown);
    };
    child.stdout!.setEncoding('utf8').on('data', collect);
    child.stderr!.setEncoding('utf8').on('data', collect);
    child.once('error', reject);
    child.once('close', (code, signal) => {
      process.off('exit', stop);
      if (signal === 'SIGKILL') output += '\nIt was killed, probably because this machine ran out of memory.';
      resolve({ ok: code === 0, output });
    });
  });
}

export const runTool = (name: string, args: string[], options?: RunOptions) =>
  run(process.execPath, [join(ROOT, 'node_modules/.bin', name), ...args], options);

/** Also true for another user's process. */
export function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

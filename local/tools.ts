import { spawn } from 'node:child_process';
import { join } from 'node:path';

export const ROOT = join(import.meta.dirname, '..');

export interface Outcome {
  ok: boolean;
  /** All that it printed. */
  output: string;
}

export interface RunOptions {
  env?: Record<string, string>;
  /** Takes only the time that other work leaves. */
  inBackground?: boolean;
  /** Shows what it prints at once. */
  isLive?: boolean;
}

// The tools write to a pipe and can't see for themselves what ours is.
const COLORS = process.stdout.isTTY ? { FORCE_COLOR: '1' } : { NO_COLOR: '1' };

/** Runs a program to its end. It does not outlive this process. */
export function run(program: string, args: string[], options: RunOptions = {}): Promise<Outcome> {
  if (options.inBackground) [program, ...args] = ['nice', '-n', '15', program, ...args];
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      cwd: ROOT,
      env: { ...process.env, ...COLORS, ...options.env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    const stop = () => child.kill();
    process.once('exit', stop);

    let output = '';
    const collect = (text: string) => {
      output += text;
      if (options.isLive) process.stdout.write(text);
    };
    child.stdout.setEncoding('utf8').on('data', collect);
    child.stderr.setEncoding('utf8').on('data', collect);
    child.once('error', reject);
    child.once('close', (code) => {
      process.off('exit', stop);
      resolve({ ok: code === 0, output });
    });
  });
}

/** Runs a tool from node_modules, on the Node that runs this. */
export const runTool = (name: string, args: string[], options?: RunOptions) =>
  run(process.execPath, [join(ROOT, 'node_modules/.bin', name), ...args], options);

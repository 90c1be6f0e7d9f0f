import { spawn } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import { join } from 'node:path';

export const ROOT = join(import.meta.dirname, '..');

export interface ToolResult {
  ok: boolean;
  output: string;
}

/** Runs a tool from node_modules to its end. It never outlives this process. */
export function runTool(
  name: string,
  args: string[],
  options: { env?: Record<string, string>; inBackground?: boolean } = {},
): Promise<ToolResult> {
  return new Promise((resolve, reject) => {
    const tool = spawn(process.execPath, [join(ROOT, 'node_modules/.bin', name), ...args], {
      cwd: ROOT,
      env: { ...process.env, ...options.env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    if (options.inBackground && tool.pid) setPriority(tool.pid, constants.priority.PRIORITY_LOW);
    const stop = () => tool.kill();
    process.once('exit', stop);

    let output = '';
    const collect = (text: string) => (output += text);
    tool.stdout.setEncoding('utf8').on('data', collect);
    tool.stderr.setEncoding('utf8').on('data', collect);
    tool.once('error', reject);
    tool.once('close', (code) => {
      process.off('exit', stop);
      resolve({ ok: code === 0, output });
    });
  });
}

import { execFile, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { hostOf } from '../../local/addresses.ts';
import type { Hosts } from '../../local/backend.ts';
import { serve } from '../../local/http.ts';
import packageJson from '../../package.json';
import { freshBackend } from '../../tests/support/backend.ts';
import { imports } from './deno.json';

// The hosted service runs functions on Deno. Here it takes the packages that npm installed.
const DENO = join(import.meta.dirname, '../../node_modules/.bin/deno');
const OFFLINE = ['--node-modules-dir=manual', '--cached-only', '--no-lock'];
const indexOf = (name: string) => join(import.meta.dirname, name, 'index.ts');

const backend = freshBackend();

// It compiles them all, which takes a busy machine minutes.
test('every function type-checks on its own runtime', { timeout: 600_000 }, async () => {
  const files = readdirSync(import.meta.dirname)
    .map(indexOf)
    .filter((file) => existsSync(file));
  await promisify(execFile)(DENO, ['check', ...OFFLINE, ...files]);
});

test('the functions are deployed with the versions of packages with which they were tested', () => {
  const { dependencies, devDependencies } = packageJson;
  const installed = Object.entries({ ...dependencies, ...devDependencies });
  const expected = Object.keys(imports).map((name) => {
    const [owner, version] = installed.find(([each]) => `${name}/`.startsWith(`${each}/`)) ?? [
      name,
      'missing',
    ];
    return [name, `npm:${owner}@${version}${name.slice(owner.length)}`];
  });
  expect(imports).toEqual(Object.fromEntries(expected));
});

test('no function imports from outside this folder, which is all that is deployed', () => {
  const outside = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.ts$/.test(file))
    .flatMap((file) => {
      const code = readFileSync(join(import.meta.dirname, file), 'utf8');
      return [...code.matchAll(/from '(\.[^']+)'/g)].map(([, path]) => join(dirname(file), path!));
    })
    .filter((path) => path.startsWith('..'));
  expect(outside).toEqual([]);
});

test('a function runs there as it does here', async () => {
  const hosts: Hosts = {};
  const server = await serve(hosts, 0);
  onTestFinished(() => server.close());
  const host = `127.0.0.1:${server.port}`;
  hosts[host] = backend.hosts[hostOf('AU')]!;

  const { settings, keys } = backend.regions.AU;
  const deno = spawn(
    DENO,
    ['run', ...OFFLINE, '--allow-env', '--allow-net=127.0.0.1', indexOf('log-events')],
    {
      env: {
        ...process.env,
        ...settings,
        SUPABASE_URL: `http://${host}`,
        DENO_SERVE_ADDRESS: 'tcp:127.0.0.1:0',
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    },
  );
  onTestFinished(async () => {
    deno.kill();
    if (deno.exitCode === null) await once(deno, 'exit');
  });
  let address: string | undefined;
  let log = '';
  for await (const line of createInterface(deno.stderr)) {
    log += `${line}\n`;
    address = /http:\/\/127\.0\.0\.1:\d+/.exec(line)?.[0];
    if (address) break;
  }
  expect(address, log).toBeDefined();

  const id = randomUUID();
  const response = await fetch(address!, {
    method: 'POST',
    headers: { apikey: keys.anonKey },
    body: JSON.stringify({ events: [{ id }] }),
  });
  expect(await response.json()).toEqual({ success: true, skipped: 0 });
  expect(response.headers.get('access-control-allow-origin')).toBe('*');
  const preflight = await fetch(address!, { method: 'OPTIONS' }); // a browser asks first
  expect(preflight.ok).toBe(true);
  expect(preflight.headers.get('access-control-allow-headers')).toContain('authorization');
  const { rowCount } = await backend.regions.AU.db.query('select from app_events where id = $1', [id]);
  expect(rowCount).toBe(1);
});

test("the PDF's font library, which leans on what only Node allows, takes any script there", async () => {
  const code = `
    import { PDFDocument } from 'pdf-lib';
    import { embedFonts } from './pdf-invoice/fonts.ts';
    const texts = ['Łódź', 'Иван', 'محمد', '김민준', 'देव', '👍'];
    const pdf = await PDFDocument.create();
    const typeset = await embedFonts(pdf, texts);
    for (const text of texts) {
      const { paragraphs, font } = typeset(text);
      pdf.addPage().drawText(paragraphs[0], { font });
    }
    await pdf.save();`;
  await promisify(execFile)(DENO, ['eval', ...OFFLINE, code], { cwd: import.meta.dirname });
});

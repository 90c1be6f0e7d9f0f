import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import packageJson from '../../package.json';
import { freshBackend } from '../../tests/support/backend.ts';
import { DENO, OFFLINE, onDeno } from '../../tests/support/deno.ts';
import { imports } from './deno.json';

const indexOf = (name: string) => join(import.meta.dirname, name, 'index.ts');

const backend = freshBackend();

// Deno compiles all functions, which takes minutes on a busy machine.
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
  const { address } = await onDeno(backend, 'log-events');
  const id = randomUUID();
  const response = await fetch(address, {
    method: 'POST',
    headers: { apikey: backend.regions.AU.keys.anonKey },
    body: JSON.stringify({ events: [{ id }] }),
  });
  expect(await response.json()).toEqual({ success: true, skipped: 0 });
  expect(response.headers.get('access-control-allow-origin')).toBe('*');
  const preflight = await fetch(address, { method: 'OPTIONS' }); // a browser asks first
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

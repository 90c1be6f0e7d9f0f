import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { webAppService } from './webApp.ts';

const parent = mkdtempSync(join(tmpdir(), 'tavrel-web-'));
const folder = join(parent, 'dist');
mkdirSync(join(folder, '_expo'), { recursive: true });
writeFileSync(join(parent, 'secret.txt'), 'secret');
writeFileSync(join(folder, 'index.html'), 'page');
writeFileSync(join(folder, '_expo/app-1a2b.js'), 'script');
afterAll(() => rmSync(parent, { recursive: true }));

const kept = expect.stringContaining('immutable');

test.each([
  ['the page itself is asked for anew', '/', 200, 'page', 'no-cache'],
  ['a route of the app', '/invoices/12.5', 200, 'page', 'no-cache'],
  ['a file named by its content is kept', '/_expo/app-1a2b.js', 200, 'script', kept],
  [
    'a script of an older build is missing, not the page',
    '/_expo/app-0000.js',
    404,
    '404 Not Found',
    'no-cache',
  ],
  ['no way out of the folder', '/..%2fsecret.txt', 200, 'page', 'no-cache'],
])('%s', async (_case, path, status, text, caching) => {
  const response = await webAppService(folder)(new Request(`http://localhost:4600${path}`));
  expect(response.status).toBe(status);
  expect(await response.text()).toBe(text);
  expect(response.headers.get('cache-control')).toEqual(caching);
});

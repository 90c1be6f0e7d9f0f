import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../tests/support/backend.ts';
import { functionService } from './functions.ts';
import type { Service } from './region.ts';

const backend = freshBackend();
const project = mkdtempSync(join(tmpdir(), 'tavrel-functions-'));
afterAll(() => rmSync(project, { recursive: true }));

const files = {
  'config.toml': `
    # verify_jwt = false
[functions.echo]
static_files = ["./a"]
[functions.open]
import_map = "./functions/deno.json"
verify_jwt = false # opened by a link
`,
  'functions/echo/handler.ts': `export const handler = async (request: Request, env) =>
    Response.json({ path: new URL(request.url).pathname, body: await request.text(), site: env('SITE_URL') });`,
  'functions/open/handler.ts': `export const handler = async () => new Response('open');`,
  'functions/broken/handler.ts': `export const handler = async () => { throw new Error('card 4242'); };`,
  'outside/handler.ts': `export const handler = async () => new Response('outside');`,
};

let service: Service;
beforeAll(() => {
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(join(project, path, '..'), { recursive: true });
    writeFileSync(join(project, path), text);
  }
  service = functionService(backend.regions.AU, project);
});

/** Without a token, the call has only the app's key, as from a phone on which nobody is signed in. */
const call = (path: string, token?: string) =>
  service(
    new Request(`http://localhost:4601/functions/v1/${path}`, {
      method: 'POST',
      headers:
        token === undefined
          ? { apikey: backend.regions.AU.keys.anonKey }
          : { authorization: `Bearer ${token}` },
      body: 'hello',
    }),
  );

test('a function gets its part of the path, the body and the settings', async () => {
  const response = await call('echo/sub/path?x=1');
  expect(await response.json()).toEqual({
    path: '/echo/sub/path',
    body: 'hello',
    site: backend.regions.AU.settings.SITE_URL,
  });
});

test.each([
  ['no token', 'echo', '', 401],
  ['a forged token', 'echo', 'eyJhbGciOiJub25lIn0.eyJyb2xlIjoic2VydmljZV9yb2xlIn0.', 401],
  ['no token where none is due', 'open', '', 200],
  ['an unknown name', 'none', undefined, 404],
  ['a name that leaves the folder', '..%2Foutside', undefined, 404],
  ['the folder itself', '', undefined, 404],
])('with %s', async (_case, path, token, status) => {
  expect((await call(path, token)).status).toBe(status);
});

// Unlike the local key, a hosted project's key is no token. So its gateway could refuse these calls.
test.each(['crew-login', 'log-events'])('%s hears a phone on which nobody is signed in', async (name) => {
  const headers = { apikey: 'sb_publishable_key', authorization: 'Bearer sb_publishable_key' };
  const request = new Request(`http://localhost:4601/functions/v1/${name}`, { method: 'POST', headers });
  expect((await functionService(backend.regions.AU)(request)).status).toBe(400);
});

test('a function that fails is logged, and tells the caller nothing of it', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const response = await call('broken');
  expect(response.status).toBe(500);
  expect(await response.text()).not.toContain('4242');
  expect(log).toHaveBeenCalledWith(expect.stringContaining('card 4242'));
});

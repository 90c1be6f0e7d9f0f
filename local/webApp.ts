import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { appSettings, PORT } from './addresses.ts';
import { DATA_DIR } from './dataDir.ts';
import type { RegionKeys } from './keys.ts';
import type { Region, Service } from './region.ts';
import { isRunning, ROOT, runTool, type Outcome } from './tools.ts';

/**
 * Where the web app lies once `buildWebApp` is done. The addresses are built into the app, so each port has an app of
 * its own.
 */
export const WEB_APP = join(DATA_DIR, `app-${PORT}`);
const MADE_FROM = join(WEB_APP, '.made-from');

export function exportApp(
  platform: 'web' | 'ios' | 'android',
  folder: string,
  settings: Record<string, string>,
  { flags = [], inBackground = false }: { flags?: string[]; inBackground?: boolean } = {},
): Promise<Outcome> {
  return runTool('expo', ['export', '--platform', platform, '--output-dir', folder, ...flags], {
    env: { ...settings, NODE_ENV: 'production', CI: '1', EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' },
    inBackground,
  });
}

/** Exports the web app for this machine's backend, if anything that goes into it has changed. */
export async function buildWebApp(keys: Record<Region, RegionKeys>): Promise<Outcome> {
  const settings = appSettings(keys);
  const ingredients = hashOfSources(JSON.stringify(settings));
  if (existsSync(MADE_FROM) && readFileSync(MADE_FROM, 'utf8') === ingredients)
    return { ok: true, output: '' };

  console.log('Building the web app.');
  removeAbandonedDrafts();
  // The old app may be in use until the new one is complete.
  const draft = join(DATA_DIR, `web-${process.pid}`);
  const result = await exportApp('web', draft, settings);
  if (result.ok) {
    writeFileSync(join(draft, '.made-from'), ingredients);
    rmSync(WEB_APP, { recursive: true, force: true });
    renameSync(draft, WEB_APP);
  }
  rmSync(draft, { recursive: true, force: true });
  return result;
}

/** A draft is named by the process that wrote it. It is abandoned if that process has ended. */
function removeAbandonedDrafts(): void {
  for (const name of readdirSync(DATA_DIR)) {
    const pid = Number(/^web-(\d+)$/.exec(name)?.[1]);
    if (pid && !isRunning(pid)) rmSync(join(DATA_DIR, name), { recursive: true, force: true });
  }
}

/**
 * Covers all files that the app can import, and the files of the top folder, such as the lockfile. Tests are left out.
 */
function hashOfSources(settings: string): string {
  const hash = createHash('sha256').update(settings);
  const topFiles = readdirSync(ROOT, { withFileTypes: true }).filter((entry) => entry.isFile());
  const folders = ['src', 'assets', 'public', 'supabase/functions/_shared'].filter((name) =>
    existsSync(join(ROOT, name)),
  );
  const nested = folders.flatMap((name) =>
    readdirSync(join(ROOT, name), { withFileTypes: true, recursive: true }).filter((entry) => entry.isFile()),
  );
  const files = [...topFiles, ...nested]
    .filter((entry) => !entry.name.includes('.test.'))
    .map((entry) => join(entry.parentPath, entry.name));
  for (const file of files.sort()) hash.update(`\n${file}\n`).update(readFileSync(file));
  return hash.digest('hex');
}

/** Serves the exported app. All routes answer with the same page. */
export function webAppService(folder: string): Service {
  const isHashed = (path: string) => /^\/(_expo|assets)\//.test(path);
  const app = new Hono();
  app.use(async (context, next) => {
    await next();
    const keep = isHashed(context.req.path) && context.res.ok;
    context.header('Cache-Control', keep ? 'public, max-age=31536000, immutable' : 'no-cache');
  });
  app.get('*', serveStatic({ root: folder }));
  app.get('*', (context, next) =>
    isHashed(context.req.path) ? next() : serveStatic({ root: folder, path: 'index.html' })(context, next),
  );
  return async (request) => app.fetch(request);
}

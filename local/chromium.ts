import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';
import { run, runTool, type Outcome } from './tools.ts';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];
const MAC_APPS = ['Google Chrome', 'Chromium', 'Microsoft Edge'];

/** The program of the browser that `CHROME_PATH` names, else of one that is installed. */
export function findBrowser(): string | undefined {
  if (process.env.CHROME_PATH) return process.env.CHROME_PATH;
  const folders: string[] = (process.env.PATH ?? '').split(delimiter);
  return [
    ...NAMES.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...MAC_APPS.map((app) => `/Applications/${app}.app/Contents/MacOS/${app}`),
    chromium.executablePath(),
  ].find(isProgram);
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Installs a browser where none is found. */
export async function ensureBrowser(): Promise<Outcome> {
  if (findBrowser()) return { ok: true, output: '' };
  console.log('No browser is installed for the journeys: fetching Chromium, which takes about a minute.');
  await (isRootOnDebian() ? installFromDebian() : runTool('playwright-core', ['install', 'chromium']));
  if (findBrowser()) return { ok: true, output: '' };
  return {
    ok: false,
    output:
      'No browser could be fetched: install Chromium or Chrome, or name its program in CHROME_PATH, then run this again.',
  };
}

const isRootOnDebian = () =>
  process.getuid?.() === 0 &&
  existsSync('/etc/os-release') &&
  /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));

async function installFromDebian() {
  await run('apt-get', ['update']);
  return run('apt-get', ['install', '-y', 'chromium'], { env: { DEBIAN_FRONTEND: 'noninteractive' } });
}

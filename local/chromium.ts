import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';
import { run, runTool, type Outcome } from './tools.ts';

// Chromium without windows. The tests in `e2e/` take a third less processor time with it.
const SHELL = 'chromium-headless-shell';
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];
const MAC_APPS = ['Google Chrome', 'Chromium', 'Microsoft Edge'];

/** The program that `CHROME_PATH` names, else the headless shell, else an installed Chromium, Chrome or Edge. */
export const findBrowser = (): string | undefined => process.env.CHROME_PATH || findShell() || findWhole();

const findShell = () => [...onPath(SHELL), ...onPath('chrome-headless-shell')].find(isProgram);

const findWhole = () =>
  [
    ...NAMES.flatMap(onPath),
    ...MAC_APPS.map((app) => `/Applications/${app}.app/Contents/MacOS/${app}`),
    chromium.executablePath(),
  ].find(isProgram);

const FOLDERS: string[] = (process.env.PATH ?? '').split(delimiter);
const onPath = (name: string) => FOLDERS.map((folder) => join(folder, name));

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** As root on Debian, installs the headless shell. Elsewhere, installs Chromium if there is no browser. */
export async function ensureBrowser(): Promise<Outcome> {
  if (!process.env.CHROME_PATH && !findShell() && isRootOnDebian()) {
    console.log('Fetching a headless Chromium for the journeys, which takes about a minute.');
    await run('apt-get', ['update']);
    await installFromDebian(SHELL);
  }
  if (!findBrowser()) {
    console.log('No browser is installed for the journeys: fetching Chromium, which takes about a minute.');
    await (isRootOnDebian()
      ? installFromDebian('chromium')
      : runTool('playwright-core', ['install', 'chromium']));
  }
  // A browser that was fetched may lack libraries of the system. One that is installed brings them.
  const { ok, output } = await run(findBrowser() ?? 'chromium', ['--version']).catch(
    ({ message }: Error): Outcome => ({ ok: false, output: message }),
  );
  const wayOut = 'install Chromium or Chrome, or name its program in CHROME_PATH, then run this again.';
  return ok ? { ok, output } : { ok, output: `${output.trim()}\nNo browser starts: ${wayOut}` };
}

const isRootOnDebian = () =>
  process.getuid?.() === 0 &&
  existsSync('/etc/os-release') &&
  /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));

const installFromDebian = (name: string) =>
  run('apt-get', ['install', '-y', name], { env: { DEBIAN_FRONTEND: 'noninteractive' } });

import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runOnPhones } from '../../tests/phones/run.ts';
import { appSettings } from '../addresses.ts';
import { check, checkCode, showProgress, type Tally, printTotals } from '../checks.ts';
import { ensureBrowser } from '../chromium.ts';
import { allRegionKeys } from '../dataDir.ts';
import type { TestProgress } from '../testProgress.ts';
import { runTool, type Outcome } from '../tools.ts';
import { buildWebApp, exportApp } from '../webApp.ts';
import type { Command } from './main.ts';

/** All checks, or with arguments only the tests that they name. */
const test: Command = async (args, cleanup) => {
  const scratch = mkdtempSync(join(tmpdir(), 'tavrel-checks-'));
  cleanup.defer(() => rmSync(scratch, { recursive: true, force: true }));

  return printTotals(await (args.length ? runNamed(scratch, cleanup, args) : runAll(scratch, cleanup)));
};
export default test;

const namesPhones = (arg: string) => /^(tests\/)?phones(\/|$)/.test(arg);

/** "phones" or a path in that folder is for Jest, and everything else for Vitest. */
async function runNamed(scratch: string, cleanup: AsyncDisposableStack, args: string[]): Promise<Tally[]> {
  const phones = args.filter(namesPhones);
  const others = args.filter((arg) => !namesPhones(arg));
  const isPhonesAlone = phones.length > 0 && others.every((arg) => arg.startsWith('-'));
  return Promise.all([
    ...(phones.length ? [runPhoneTests(scratch, cleanup, phones)] : []),
    ...(isPhonesAlone ? [] : [runTests(scratch, ensureBrowser(), others)]),
  ]);
}

async function runAll(scratch: string, cleanup: AsyncDisposableStack): Promise<Tally[]> {
  const keys = await allRegionKeys();
  const exportFor = (platform: 'ios' | 'android', ...flags: string[]) =>
    exportApp(platform, join(scratch, platform), appSettings(keys), {
      flags: ['--no-minify', ...flags],
      inBackground: true,
    });

  const checks = [
    ...checkCode(),
    check('iOS bundle', exportFor('ios')),
    // Isn't compiled to bytecode: both platforms have the same engine, so the iOS bundle already shows code that can't
    // be compiled.
    check('Android bundle', exportFor('android', '--no-bytecode')),
    runPhoneTests(scratch, cleanup, []),
  ];
  const browser = ensureBrowser();
  const web = await check('Web bundle', buildWebApp(keys));
  // Journeys need the web app. Without it, the other tests still run.
  const tests = runTests(scratch, browser, web.failed ? ['--project=!journeys'] : []);
  return [web, await tests, ...(await Promise.all(checks))];
}

/** Without a browser this fails, but runs all tests except the journeys. */
async function runTests(scratch: string, browser: Promise<Outcome>, args: string[]): Promise<Tally> {
  const report = join(scratch, 'tests.json');
  const reporters = ['minimal', 'json', './local/testProgress.ts'].map((name) => `--reporter=${name}`);
  const flags = ['run', ...reporters, `--outputFile.json=${report}`, ...args];
  const run = async (): Promise<Outcome> => {
    const found = await browser;
    if (!found.ok) flags.push('--project=!journeys');
    const tests = await runTool('vitest', flags, { onMessage: tellProgress });
    showProgress('');
    return found.ok ? tests : { ok: false, output: `${tests.output}\n${found.output}` };
  };
  return check('Tests', run(), ({ ok }) => readTally(report, ok));
}

function tellProgress(message: unknown): void {
  const { done, failed, files } = message as TestProgress;
  showProgress(`  ${done} of ${files} files of tests have run${failed ? `, ${failed} failed` : ''}`);
}

function runPhoneTests(scratch: string, cleanup: AsyncDisposableStack, paths: string[]): Promise<Tally> {
  const report = join(scratch, 'phones.json');
  const run = runOnPhones(['--json', `--outputFile=${report}`, ...paths], cleanup);
  return check('Tests as iOS and Android', run, ({ ok }) => readTally(report, ok));
}

/** Vitest and Jest write the same report. */
interface Report {
  numPassedTests: number;
  numFailedTests: number;
  testResults: { status: string; assertionResults: unknown[] }[];
}

/** Files that did not get to their tests count as failed, and so does a run that ended before its report. */
function readTally(report: string, ok: boolean): Tally {
  if (!existsSync(report)) return { passed: 0, failed: 1 };
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8')) as Report;
  const broken = testResults.filter((file) => file.status === 'failed' && !file.assertionResults.length);
  const failed = numFailedTests + broken.length;
  return { passed: numPassedTests, failed: ok && numPassedTests ? failed : Math.max(failed, 1) };
}

import { readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { ROOT } from '../local/tools.ts';
import { WEB_APP } from '../local/webApp.ts';
import { en } from '../src/i18n/catalog/en.ts';
import { es } from '../src/i18n/catalog/es.ts';
import { catalogs } from '../src/i18n/catalog/ofSite.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees } from './support/fingers.ts';
import { tab } from './support/home.ts';
import { signIn } from './support/signIn.ts';

const demo = freshDemo();

const isTextOf = (catalog: object, key: string) =>
  typeof key.split('.').reduce<unknown>((texts, name) => Object(texts)[name], catalog) === 'string';

async function invoiceOfDemo(): Promise<string> {
  const { rows } = await demo.backend.regions.AU.db.query(
    `select share_token from invoices where type = 'invoice' and status = 'sent' limit 1`,
  );
  return `/invoice?t=${rows[0].share_token}`;
}

/** Clients who tap a link in a text may be on a slow line, where 300 KB take a second and a half. */
const MOST_BYTES = 300_000;

test.each([
  ['an invoice', invoiceOfDemo, 'Download PDF'],
  ['what a client owes', () => '/portal', 'Email me a link'],
  ['the way out of mails', () => '/unsubscribe?t=unknown', 'This link leads to no business'],
  ['a contract', () => '/contract?t=unknown', "This link isn't valid"],
])('%s loads little, and has all its texts', async (_page, path, text) => {
  const phone = await demo.newPhone();
  const address = `${addressOf('app')}${await path()}`;
  await phone.goto('about:blank');
  const loaded = new Set<string>();
  phone.on('request', (request) => {
    const { origin, pathname } = new URL(request.url());
    if (origin === addressOf('app')) loaded.add(pathname);
  });
  await phone.goto(address, { waitUntil: 'networkidle' });
  await sees(phone, text);

  const files = [...loaded].map((path) =>
    readFileSync(join(WEB_APP, extname(path) ? decodeURIComponent(path) : 'index.html')),
  );
  expect(files.reduce((bytes, file) => bytes + gzipSync(file).length, 0)).toBeLessThan(MOST_BYTES);

  const keys = files.join().matchAll(/["']([a-z]\w*(?:\.\w+)+)["']/gi);
  // These files have texts for the log, and for database errors that clients never meet.
  const unread = ['dbErrors.ts', 'logging/logger.ts'].map((file) =>
    readFileSync(join(ROOT, 'src/core', file)),
  );
  const missing = [...keys].flatMap(([, key = '']) =>
    isTextOf(en, key) && !isTextOf(catalogs.en, key) && !unread.join().includes(`'${key}'`) ? key : [],
  );
  expect(missing).toEqual([]);
});

/** A browser without the faked clock of `newPhone`, which hides how a page was opened. */
async function openTab(locale: string): Promise<Page> {
  const phone = await demo.newPhone();
  const context = await phone.context().browser()!.newContext({ locale });
  await context.tracing.start(); // as the evidence of a failure needs
  return context.newPage();
}

test('a page that a browser has kept from before a new version loads that version', async () => {
  const tab = await openTab('en-AU');
  const page = readFileSync(join(WEB_APP, 'index.html'), 'utf8');
  const keptPage = page.replace(/[^"/]*\/index-[^"]*/, 'web/index-old.js');
  await tab.route(`${addressOf('app')}/`, (route) => route.fulfill({ body: keptPage }), { times: 1 });
  // If a file is missing, some hosts answer with the page.
  await tab.route('**/index-old.js', (route) => route.fulfill({ body: page, contentType: 'text/html' }));
  await tab.goto(addressOf('app'));
  await sees(tab, 'LOG IN');
});

test.each([
  ['en-AU', en],
  ['es-US', es],
])('who is on a line too weak for the app reads so, and can try again (%s)', async (locale, texts) => {
  const tab = await openTab(locale);
  await tab.route('**/App-*', (route) => route.abort());
  await tab.goto(addressOf('app'));
  // The page tries again once by itself.
  await tab.waitForFunction(() => {
    const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    return load?.type === 'reload';
  });
  await sees(tab, texts.clientPage.loadFailed);
  await tab.unroute('**/App-*');
  await button(tab, texts.common.retry).click();
  await sees(tab, texts.auth.logIn);
});

test('the sign-in form is there before the screens of members, which may come late', async () => {
  const phone = await demo.newPhone();
  const members = '**/Navigator-*';
  await phone.context().route(members, (route) => route.abort());
  await phone.reload();
  await signIn(phone, 'owner');
  await sees(phone, en.auth.regionalServerUnavailable);
  await phone.context().unroute(members);
  await button(phone, en.common.retry).tap();
  await tab(phone, /^Pending/).waitFor();
});

test('members can work in a browser from before 2024, as on iPhones that get no iOS 17', async () => {
  const phone = await demo.newPhone();
  await phone.addInitScript(() => {
    const newer: [object, string[]][] = [
      [Array.prototype, ['toReversed', 'toSorted', 'toSpliced']],
      [Map, ['groupBy']],
      [Set.prototype, ['union', 'intersection', 'difference']],
      [String.prototype, ['toWellFormed']],
    ];
    for (const [owner, names] of newer) for (const name of names) Reflect.deleteProperty(owner, name);
  });
  await phone.reload();
  await signIn(phone, 'owner');
  await tab(phone, /^Pending/).waitFor();
  await button(phone, 'Show map').tap();
  await sees(phone, "Everyone's runs");
});

/*
 * Measures two cold starts of the web app in a browser, an invoice opened by its client and the
 * app opened by its owner, and prints the figures without holding them to a limit. The app is
 * built first, then served by a compressing host to which the demo passes its requests. Each test
 * gives `report` what the phone has stored and a function that measures one page; `report` runs it
 * once a round on a fresh context. The names of the returned figures become the printed labels.
 */
import { Hono } from 'hono';
import { compress } from 'hono/compress';
import type { CDPSession, Page } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { beforeAll, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { findUser } from '../local/auth/users.ts';
import { businesses, DEMO_DOMAIN } from '../local/demo/businesses.ts';
import { newPhone, signedInStorage } from '../local/phone.ts';
import { WEB_APP, webAppService } from '../local/webApp.ts';
import { freshDemo } from './support/demo.ts';
import buildWebApp from './support/globalSetup.ts';

beforeAll(buildWebApp, 600_000);

const files = webAppService(WEB_APP);
/** Compresses, as hosts do. */
const host = new Hono().use(compress()).all('*', ({ req }) => files(req.raw));
const demo = freshDemo(async (request) => host.fetch(request));

const ROUNDS = 5;

type Figures = Record<string, number>;

/** Measures something on several new phones, and prints the median of each figure. */
async function report(
  what: string,
  stored: Record<string, object>,
  measure: (page: Page, devtools: CDPSession) => Promise<Figures>,
): Promise<void> {
  // This phone is opened only to get hold of its browser; the measured ones are opened below.
  const browser = (await demo.newPhone()).context().browser()!;
  const now = Temporal.Now.zonedDateTimeISO(businesses.AU.business.tzid);
  const rounds: Figures[] = [];
  while (rounds.length < ROUNDS) {
    const context = await newPhone(browser, 'AU', now, stored);
    const page = await context.newPage();
    rounds.push(await measure(page, await context.newCDPSession(page)));
    await context.close();
  }
  // The names are taken from the first round, so each round has to return the same ones.
  const medians = Object.keys(rounds[0]!).map((name) => {
    const sorted = rounds.map((figures) => figures[name]!).toSorted((a, b) => a - b);
    // With five rounds this is index 2: 3, 9, 4, 5, 4 sort to 3, 4, 4, 5, 9 and give 4.0. An even
    // `ROUNDS` would pick the upper of the two middle values.
    return `${sorted[ROUNDS >> 1]!.toFixed(1)} ${name}`;
  });
  console.log(`${what}: ${medians.join(', ')}`);
}

test('a client opens an invoice', async () => {
  const { rows } = await demo.backend.regions.AU.db.query(
    `select share_token from invoices where type = 'invoice' and status = 'sent' limit 1`,
  );
  await report('On a slow line, with a processor four times slower', {}, async (page, devtools) => {
    let bytes = 0;
    // Counts bytes as they came over the network, so still compressed. It listens before the
    // events are enabled, to miss none.
    devtools.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength));
    await devtools.send('Network.enable');
    // The throughputs are in bytes per second, hence the division: 1,600,000 bits are 200,000
    // bytes. The latency is in milliseconds.
    await devtools.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: 150,
      downloadThroughput: 1_600_000 / 8,
      uploadThroughput: 750_000 / 8,
    });
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    const start = performance.now();
    // Returns once the navigation is committed, so that the wait for the button ends the measured
    // time and not the page's load event.
    await page.goto(`${addressOf('app')}/invoice?t=${rows[0].share_token}`, { waitUntil: 'commit' });
    await page.getByText('Pay Now').waitFor();
    const ms = performance.now() - start;
    // The clock has already stopped. This wait only lets the remaining downloads enter `bytes`.
    await page.waitForLoadState('networkidle');
    return { 'seconds until it is there': ms / 1000, 'KB loaded': bytes / 1000 };
  });
});

test('an owner starts the app', async () => {
  const region = demo.backend.regions.AU;
  const owner = await findUser(region.db, 'email', `owner@${DEMO_DOMAIN}`);
  await report('Until the run is there', await signedInStorage(region, owner!.id), async (page, devtools) => {
    await devtools.send('Performance.enable');
    const read = async (name: string) =>
      (await devtools.send('Performance.getMetrics')).metrics.find((metric) => metric.name === name)!.value;
    await page.goto(addressOf('app'));
    await page.getByRole('tab', { name: /^Pending/ }).waitFor();
    // Read before the network falls idle, so that script which runs later isn't counted. The
    // metric is in seconds.
    const seconds = await read('ScriptDuration');
    await page.waitForLoadState('networkidle');
    // Without this, the heap figure would include garbage that merely hasn't been collected yet.
    await devtools.send('HeapProfiler.collectGarbage');
    return {
      'ms of script': seconds * 1000,
      'MB of memory once all has loaded': (await read('JSHeapUsedSize')) / 1e6,
    };
  });
});

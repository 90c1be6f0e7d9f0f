import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { addressOf, PORT } from '../../local/addresses.ts';
import { businesses } from '../../local/demo/businesses.ts';
import type { Region } from '../../local/region.ts';

/** A page of the app, as on a phone of its own. */
export interface Phone extends Page {
  /** Cuts the phone off from the backend, or connects it again. The page itself still loads. */
  setOnline(isOnline: boolean): Promise<void>;
}

const PHONE: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  isMobile: true,
  hasTouch: true,
};

const BACKEND = `http://*.localhost:${PORT}/*`;
const LOCALES = { AU: 'en-AU', US: 'en-US', UK: 'en-GB' };

/** In the zone of the region's demo business, where it is nine in the morning. */
export async function takePhone(browser: Browser, region: Region): Promise<Phone> {
  const { tzid } = businesses[region].business;
  const context = await browser.newContext({ ...PHONE, locale: LOCALES[region], timezoneId: tzid });
  context.setDefaultTimeout(10_000);
  await context.tracing.start({ screenshots: true, snapshots: true });
  const morning = Temporal.Now.zonedDateTimeISO(tzid).withPlainTime('09:00');
  await context.clock.install({ time: morning.epochMilliseconds });
  const page = await context.newPage();
  await page.goto(addressOf('app'));
  const devtools = await context.newCDPSession(page);
  return Object.assign(page, {
    async setOnline(isOnline: boolean) {
      const network = { offline: !isOnline, latency: 0, downloadThroughput: -1, uploadThroughput: -1 };
      await devtools.send('Network.emulateNetworkConditionsByRule', {
        matchedNetworkConditions: [{ urlPattern: BACKEND, ...network }],
      });
      await devtools.send('Network.overrideNetworkState', network);
    },
  });
}

import type { Browser, Page } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { addressOf, PORT } from '../../local/addresses.ts';
import { businesses } from '../../local/demo/businesses.ts';
import type { Region } from '../../local/region.ts';

/** The app's page, as on a phone of its own. */
export interface Phone extends Page {
  /** Cuts the phone off from the backend, or connects it again. The page itself still loads. */
  setOnline(isOnline: boolean): Promise<void>;
}

const LOCALES = { AU: 'en-AU', US: 'en-US', UK: 'en-GB' };

/**
 * Opens the app on a new phone, at nine in the morning. `stored` is what the app finds in its storage. Without
 * a zone the phone lies where the region's demo business is.
 */
export async function openPhone(
  browser: Browser,
  region: Region,
  stored: Record<string, object> = {},
  tzid = businesses[region].business.tzid,
): Promise<Phone> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 1,
    isMobile: true,
    hasTouch: true,
    locale: LOCALES[region],
    timezoneId: tzid,
  });
  context.setDefaultTimeout(30_000);
  await context.tracing.start({ snapshots: true });
  await context.clock.install({
    time: Temporal.Now.zonedDateTimeISO(tzid).withPlainTime('09:00').epochMilliseconds,
  });
  await context.addInitScript(fillStorage, stored);

  const page = await context.newPage();
  await page.goto(addressOf('app'));
  const devtools = await context.newCDPSession(page);
  return Object.assign(page, {
    async setOnline(isOnline: boolean) {
      const network = { offline: !isOnline, latency: 0, downloadThroughput: -1, uploadThroughput: -1 };
      await devtools.send('Network.emulateNetworkConditionsByRule', {
        matchedNetworkConditions: [{ urlPattern: `http://*.localhost:${PORT}/*`, ...network }],
      });
      await devtools.send('Network.overrideNetworkState', network);
    },
  });
}

/** Runs in the page before the app, and finds a storage to make only the first time. */
function fillStorage(stored: Record<string, object>) {
  if (location.protocol === 'about:') return;
  const opening = indexedDB.open('tavrel');
  opening.onupgradeneeded = () => {
    const storage = opening.result.createObjectStore('storage');
    for (const [key, value] of Object.entries(stored)) storage.put(JSON.stringify(value), key);
  };
  opening.onsuccess = () => opening.result.close();
}

import { chromium, type Browser, type BrowserContext, type BrowserContextOptions } from 'playwright-core';
import type { Temporal } from 'temporal-polyfill';
import { hostOf, PLACES } from './addresses.ts';
import { startSession } from './auth/sessions.ts';
import { findBrowser } from './chromium.ts';
import type { Region, RegionSetup } from './region.ts';

const LOCALES = { AU: 'en-AU', US: 'en-US', UK: 'en-GB' };

/** Opens a browser in which the app's usual addresses lead to the server at `port`. */
export function openBrowser(port: number): Promise<Browser> {
  const rules = PLACES.map((place) => `MAP ${hostOf(place)} 127.0.0.1:${port}`);
  return chromium.launch({
    executablePath: findBrowser(),
    args: [
      `--host-resolver-rules=${rules.join()}`,
      // Pages are open only for seconds, so optimizing their code takes longer than it saves.
      '--js-flags=--no-opt --no-maglev',
    ],
  });
}

/** A new phone, whose clock starts at `now`. `stored` is what the app finds in its storage. */
export async function newPhone(
  browser: Browser,
  region: Region,
  now: Temporal.ZonedDateTime,
  stored: Record<string, object>,
  options?: BrowserContextOptions,
): Promise<BrowserContext> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
    locale: LOCALES[region],
    timezoneId: now.timeZoneId,
    ...options,
  });
  await context.clock.install({ time: now.epochMilliseconds });
  await context.addInitScript(fillStorage, stored);
  await context.addInitScript(focusInPlace);
  await context.addInitScript(pressWhatWasTouched);
  return context;
}

/**
 * The storage of a phone on which the user is signed in. Only with `isOfferedMileage`, the app offers to record drives.
 */
export async function signedInStorage(
  setup: RegionSetup,
  userId: string,
  isOfferedMileage = false,
): Promise<Record<string, object>> {
  const { region, url, keys } = setup;
  const mileageOffer = { state: 'off', dismissals: 2 };
  return {
    ...(!isOfferedMileage && { [`tavrel.firstRun.v1.${region}.${userId}.mileageOffer`]: mileageOffer }),
    '@tavrel_region_config': { region, url, anonKey: keys.anonKey },
    [`sb-${new URL(url).host}-auth-token`]: await startSession(setup, userId),
  };
}

/** Runs in the page before the app. Fills the storage only the first time. */
function fillStorage(stored: Record<string, object>) {
  if (location.protocol === 'about:') return;
  const opening = indexedDB.open('tavrel');
  opening.onupgradeneeded = () => {
    const storage = opening.result.createObjectStore('storage');
    for (const [key, value] of Object.entries(stored)) storage.put(JSON.stringify(value), key);
  };
  opening.onsuccess = () => opening.result.close();
}

/** When a sheet closes, browsers scroll to the element that had the focus before. Phones don't. */
function focusInPlace() {
  const focus: HTMLElement['focus'] = Reflect.get(HTMLElement.prototype, 'focus');
  HTMLElement.prototype.focus = function () {
    focus.call(this, { preventScroll: true });
  };
}

/**
 * Clicks what the finger touched, as phones do. A browser clicks what is there when the finger is lifted: another row,
 * if the page has moved.
 */
function pressWhatWasTouched() {
  let touched: Element;
  addEventListener('pointerdown', ({ target }) => void (touched = target as Element), true);
  addEventListener(
    'click',
    (click) => {
      const clicked = click.target as Element;
      const isOther = touched?.isConnected && !touched.contains(clicked);
      if ((click as PointerEvent).pointerType !== 'touch' || !isOther) return;
      click.preventDefault();
      click.stopImmediatePropagation();
      touched.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
    },
    true,
  );
}

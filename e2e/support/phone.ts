import type { Browser, Page } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { addressOf, PLACES } from '../../local/addresses.ts';
import { businesses } from '../../local/demo/businesses.ts';
import { newPhone } from '../../local/phone.ts';
import type { Region } from '../../local/region.ts';
import type { Kept } from '../../src/platform/simulatedPhone/kept.ts';

/** The app's page, as on a phone of its own. */
export interface Phone extends Page {
  /** Cuts the phone off from the backend, or connects it again. The page itself still loads. */
  setOnline(isOnline: boolean): Promise<void>;
  /** Moves the phone. Only a phone that was opened with a `place` tells the app. */
  moveTo(place: Place): Promise<void>;
  place(): Place;
  /** What its user has decided about location in the phone's settings. */
  setLocation(change: Kept['location']): Promise<void>;
  /** The notices that the phone has shown or will show. */
  notices(): Promise<Kept['notices']>;
  /** How often the app has opened its page in the phone's settings. */
  settingsOpened(): Promise<number>;
}

export interface Place {
  lat: number;
  lng: number;
}

export interface PhoneSetup {
  /** On the phone's clock, such as "07:00". Without it, it is nine in the morning. */
  time?: string;
  /** Where the phone is. The user lets the app know this. */
  place?: Place;
  /** By default, the zone of the region's demo business. */
  tzid?: string;
}

const BACKEND = PLACES.filter((place) => place !== 'app').map(addressOf);

/** Delays each answer. Set it to play the journeys on a slow line. */
const LATENCY_MS = Number(process.env.LATENCY_MS ?? 0);

/** Opens the app on a new phone. `stored` is what the app finds in its storage. */
export async function openPhone(
  browser: Browser,
  region: Region,
  stored: Record<string, object> = {},
  { time = '09:00', place, tzid = businesses[region].business.tzid }: PhoneSetup = {},
): Promise<Phone> {
  const now = Temporal.Now.zonedDateTimeISO(tzid).withPlainTime(time);
  const context = await newPhone(browser, region, now, stored, {
    ...(place && { geolocation: positionAt(place), permissions: ['geolocation'] }),
  });
  context.setDefaultTimeout(30_000);
  await context.tracing.start({ snapshots: true });

  const page = await context.newPage();
  await page.goto(addressOf('app'));
  const devtools = await context.newCDPSession(page);
  const kept = async <Part extends keyof Kept>(part: Part): Promise<Kept[Part] | null> =>
    JSON.parse((await page.evaluate((key) => localStorage.getItem(key), `phone.${part}`)) ?? 'null');
  async function setOnline(isOnline: boolean): Promise<void> {
    const network = { offline: !isOnline, latency: LATENCY_MS, downloadThroughput: -1, uploadThroughput: -1 };
    await devtools.send('Network.emulateNetworkConditionsByRule', {
      matchedNetworkConditions: BACKEND.map((address) => ({ urlPattern: `${address}/*`, ...network })),
    });
    await devtools.send('Network.overrideNetworkState', network);
  }
  if (LATENCY_MS) await setOnline(true);
  let current = place;
  return Object.assign(page, {
    setOnline,
    async moveTo(to: Place) {
      current = to;
      await context.setGeolocation(positionAt(to));
    },
    place() {
      if (!current) throw new Error('The phone was not opened at a place');
      return current;
    },
    setLocation: (change: Kept['location']) =>
      page.evaluate((changed) => {
        const kept = JSON.parse(localStorage.getItem('phone.location') ?? '{}');
        localStorage.setItem('phone.location', JSON.stringify({ ...kept, ...changed }));
      }, change),
    notices: async () => (await kept('notices')) ?? [],
    settingsOpened: async () => (await kept('app'))?.settingsOpened ?? 0,
  });
}

const positionAt = ({ lat, lng }: Place) => ({ latitude: lat, longitude: lng, accuracy: 10 });

import { outsideKey, type RegionKeys } from './keys.ts';
import type { Region } from './region.ts';

/** Every address is a name of this machine on one port. Most browsers resolve these names by themselves. */
export const PORT = Number(process.env.PORT || 4600);

const NAMES = {
  app: 'localhost',
  AU: 'au.localhost',
  US: 'us.localhost',
  UK: 'uk.localhost',
  outside: 'outside.localhost',
} as const;

export type Place = keyof typeof NAMES;
export const PLACES = Object.keys(NAMES) as Place[];

export const hostOf = (place: Place) => `${NAMES[place]}:${PORT}`;
export const addressOf = (place: Place) => `http://${hostOf(place)}`;

export const regionAddresses = (keys: Record<Region, RegionKeys>): Record<string, string> => ({
  EXPO_PUBLIC_AU_URL: addressOf('AU'),
  EXPO_PUBLIC_AU_ANON_KEY: keys.AU.anonKey,
  EXPO_PUBLIC_US_URL: addressOf('US'),
  EXPO_PUBLIC_US_ANON_KEY: keys.US.anonKey,
  EXPO_PUBLIC_UK_URL: addressOf('UK'),
  EXPO_PUBLIC_UK_ANON_KEY: keys.UK.anonKey,
});

/** The build settings with which the app finds this backend; `src/core/buildSettings.ts` reads them. */
export function appSettings(keys: Record<Region, RegionKeys>): Record<string, string> {
  return {
    ...regionAddresses(keys),
    EXPO_PUBLIC_GALLERY: '1',
    EXPO_PUBLIC_SITE_URL: addressOf('app'),
    EXPO_PUBLIC_PUSH_PROJECT_ID: 'local',
    EXPO_PUBLIC_RECEIPT_MAIL_DOMAIN: 'receipts.tavrel.example',
    EXPO_PUBLIC_BANK_CONSENT_ORIGIN: addressOf('outside'),
    EXPO_PUBLIC_WEATHER_URL: `${addressOf('outside')}/weather`,
    EXPO_PUBLIC_PLACES_URL: `${addressOf('outside')}/places`,
    EXPO_PUBLIC_PLACES_API_URL: `${addressOf('outside')}/places`,
    EXPO_PUBLIC_PLACES_KEY: outsideKey('places', 'AU', keys.AU),
  };
}

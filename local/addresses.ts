import { outsideKey, type RegionKeys } from './keys.ts';
import type { Region } from './region.ts';

/** The app's port. The other places have the next ones: Safari finds no names such as `au.localhost`. */
export const PORT = Number(process.env.PORT || 4600);

export const PLACES = ['app', 'AU', 'US', 'UK', 'outside'] as const;
export type Place = (typeof PLACES)[number];

export const portOf = (place: Place) => PORT + PLACES.indexOf(place);
export const hostOf = (place: Place) => `localhost:${portOf(place)}`;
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

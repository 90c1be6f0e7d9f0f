import { getCachedCountry } from '@/core/identity';
import { getCalendarTimezone, getDeviceLocales } from '@/platform/locale';
import { type Country, normalizeBusinessCountry } from '../../supabase/functions/_shared/country';
import { getLanguage, t, type TextKey } from './messages';

const MILES_PER_KM = 0.621371;
const MILE_REGIONS = ['US', 'LR', 'MM'];

/** Where a business can be. Screens show `getCountryLabel(code)`. */
export const SUPPORTED_COUNTRIES = [
  { code: 'AU', label: 'Australia' },
  { code: 'US', label: 'United States' },
  { code: 'NZ', label: 'New Zealand' },
  { code: 'GB', label: 'United Kingdom' },
  { code: 'CA', label: 'Canada' },
] as const satisfies { code: Country; label: string }[];

const PHONE_PLACEHOLDERS: Record<Country, string> = {
  AU: '0400 000 000',
  US: '(555) 555-5555',
  NZ: '021 000 0000',
  GB: '07700 000000',
  CA: '(555) 555-5555',
};

const COUNTRY_KEYS: Record<Country, TextKey> = {
  AU: 'settings.countryAU',
  US: 'settings.countryUS',
  NZ: 'settings.countryNZ',
  GB: 'settings.countryGB',
  CA: 'settings.countryCA',
};

/** The locale to format dates in. Without a `country`, that of the business decides, or else the phone's. */
export function getDateLocale(country?: string | null): string {
  if (getLanguage() === 'es') return 'es-419';
  return `en-${normalizeBusinessCountry(country || getCachedCountry() || getRegion()) ?? 'AU'}`;
}

/** For the few dates that follow the phone, not the business. */
export const getPhoneLocale = (): string => new Intl.DateTimeFormat().resolvedOptions().locale;

/** The phone's country; `getRegion` of `@/core/backend/state` is the backend's region. */
export const getRegion = (): string => getDeviceLocales()[0]?.regionCode || 'AU';

export function getDeviceTimezone(): string {
  for (const read of [getCalendarTimezone, () => new Intl.DateTimeFormat().resolvedOptions().timeZone]) {
    try {
      const zone = read();
      if (zone) return zone;
    } catch {
      // The next source may know.
    }
  }
  return 'Etc/UTC';
}

/** Such as "3.1 mi" or "5.0 km". */
export function formatDistance(km: number): string {
  const system = getDeviceLocales()[0]?.measurementSystem;
  // With the measurement system "uk", the app shows kilometres, although road signs there show miles.
  const isMiles = system !== 'metric' && system !== 'uk' && MILE_REGIONS.includes(getRegion());
  return isMiles ? `${(km * MILES_PER_KM).toFixed(1)} mi` : `${km.toFixed(1)} km`;
}

export function getCountryLabel(code: string): string {
  const country = normalizeBusinessCountry(code);
  return country ? t(COUNTRY_KEYS[country]) : code;
}

export function getPhonePlaceholder(code?: string | null): string {
  const country = normalizeBusinessCountry(code);
  return country ? PHONE_PLACEHOLDERS[country] : t('settings.phoneNumberPlaceholder');
}

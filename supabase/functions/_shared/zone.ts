import { Temporal } from 'temporal-polyfill';
import { type Country, normalizeBusinessCountry } from './country.ts';
import { isUnsetTzid } from './unsetZone.ts';

const MILEAGE_DEFAULT_TZ: Record<Country, string> = {
  US: 'America/Chicago',
  AU: 'Australia/Brisbane',
  GB: 'Europe/London',
  NZ: 'Pacific/Auckland',
  CA: 'America/Toronto',
};

/** The business's zone, or its country's usual one when it has chosen none. */
export function mileageTz(tzid?: string | null, country?: string | null): string | null {
  const zone = tzid?.trim() ?? '';
  if (!isUnsetTzid(zone) && isKnownZone(zone)) return zone;
  const place = normalizeBusinessCountry(country);
  return place && MILEAGE_DEFAULT_TZ[place];
}

/**
 * Whether days can be computed in this time zone. `Intl` also takes abbreviations such as "PST", which `Temporal`
 * refuses. `Temporal` also takes offsets, and whole times such as "2025-04-10T08:00Z".
 */
export function isKnownZone(zone: string): boolean {
  try {
    return /^[a-z]/i.test(zone) && !!Temporal.Now.plainDateISO(zone);
  } catch {
    return false;
  }
}

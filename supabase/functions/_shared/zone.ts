const MILEAGE_DEFAULT_TZ = new Map([
  ['US', 'America/Chicago'],
  ['AU', 'Australia/Brisbane'],
  ['GB', 'Europe/London'],
  ['UK', 'Europe/London'],
]);

/** A profile starts in UTC, so that is nobody's choice. */
const isUnsetTzid = (tzid?: string | null): boolean => ['', 'UTC', 'Etc/UTC'].includes(tzid?.trim() ?? '');

/** The business's zone, or its country's usual one when it has chosen none. */
export function mileageTz(tzid?: string | null, country?: string | null): string | null {
  const zone = tzid?.trim() ?? '';
  if (!isUnsetTzid(zone) && isKnownZone(zone)) return zone;
  return MILEAGE_DEFAULT_TZ.get(country?.trim().toUpperCase() ?? '') ?? null;
}

function isKnownZone(timeZone: string): boolean {
  try {
    return !!new Intl.DateTimeFormat('en', { timeZone });
  } catch {
    return false;
  }
}

/**
 * The countries in which a business can be. Keep what differs by country in a `Record<Country, …>`, so that none is
 * forgotten.
 */
export const COUNTRIES = ['AU', 'US', 'NZ', 'GB', 'CA'] as const;
export type Country = (typeof COUNTRIES)[number];

/** Reads a country's code, such as "au" or "UK". Null where the app isn't offered. */
export function normalizeBusinessCountry(value: unknown): Country | null {
  const code = typeof value === 'string' ? value.trim().toUpperCase().replace(/^UK$/, 'GB') : '';
  return COUNTRIES.find((country) => country === code) ?? null;
}

export const CURRENCIES: Record<Country, string> = { AU: 'AUD', US: 'USD', NZ: 'NZD', GB: 'GBP', CA: 'CAD' };

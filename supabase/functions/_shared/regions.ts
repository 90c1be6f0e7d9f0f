// Each region is a backend project of its own, and an account lives in one of them.

export const REGIONS = ['AU', 'US', 'UK'] as const;
export type Region = (typeof REGIONS)[number];

const UK_REGION = new Set('GB IE DE FR NL BE AT CH IT ES PT SE NO DK FI'.split(' '));

export function regionForCountry(country: string): Region {
  const code = country.toUpperCase();
  if (code === 'AU' || code === 'NZ') return 'AU';
  return UK_REGION.has(code) ? 'UK' : 'US';
}

import type { Region } from './state';

// Without imports of its own at run time: the local region resolver takes its rules from here too.

const UK_REGION = new Set('GB IE DE FR NL BE AT CH IT ES PT SE NO DK FI'.split(' '));

/** Where the accounts of a country are kept. */
export function regionForCountry(country: string): Region {
  const code = country.toUpperCase();
  if (code === 'AU' || code === 'NZ') return 'AU';
  return UK_REGION.has(code) ? 'UK' : 'US';
}

/** The device's country: of its locale when that names one, else by its time zone. */
export function guessDeviceCountry(
  localeRegion: string | null | undefined,
  zone: string | null | undefined,
): string {
  if (localeRegion) return localeRegion.toUpperCase();
  if (zone?.startsWith('Australia/')) return 'AU';
  if (zone === 'Pacific/Auckland' || zone === 'Pacific/Chatham') return 'NZ';
  if (zone === 'Europe/Dublin') return 'IE';
  return zone?.startsWith('Europe/') ? 'GB' : 'US';
}

/** Whether the device stays where it is, though the account is recorded elsewhere. */
export const keepUsDeviceOnUs = (deviceRegion: string | null | undefined, current: Region): boolean =>
  deviceRegion?.toUpperCase() === 'US' && current === 'US';

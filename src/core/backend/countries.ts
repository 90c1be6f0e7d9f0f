import type { Region } from './state';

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

/** Whether a device in the US stays with the US region, though the account is recorded elsewhere. */
export const keepUsDeviceOnUs = (deviceRegion: string | null | undefined, current: Region): boolean =>
  deviceRegion?.toUpperCase() === 'US' && current === 'US';

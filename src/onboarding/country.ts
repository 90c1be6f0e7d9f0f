import { type Country, normalizeBusinessCountry } from '../../supabase/functions/_shared/country';

export const resolveOnboardingCountry = (stored: unknown, region: unknown): Country =>
  normalizeBusinessCountry(stored) ?? normalizeBusinessCountry(region) ?? 'AU';

/** Throws if saving would undo a change that was made elsewhere meanwhile. */
export function countryForOnboardingSave(
  selected: unknown,
  storedAtOpening: unknown,
  storedNow: unknown,
): Country {
  const country = normalizeBusinessCountry(selected);
  if (!country) throw new Error('Choose a supported business country before finishing setup.');
  const comparable = (stored: unknown) =>
    normalizeBusinessCountry(stored) ?? (typeof stored === 'string' ? stored.trim().toUpperCase() : '');
  if (comparable(storedAtOpening) !== comparable(storedNow)) {
    throw new Error(
      'Your saved business country changed. Check the country on the Business step before finishing setup.',
    );
  }
  return country;
}

import { type Country, normalizeBusinessCountry } from '../../supabase/functions/_shared/country';

/** What to offer at first. The backend's region is the second best hint. */
export const resolveOnboardingCountry = (stored: unknown, region: unknown): Country =>
  normalizeBusinessCountry(stored) ?? normalizeBusinessCountry(region) ?? 'AU';

/** Raises an error where saving would undo what was changed elsewhere since the screen opened. */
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

import { SUPPORTED_COUNTRIES } from '@/i18n/locale';

export type BusinessCountry = (typeof SUPPORTED_COUNTRIES)[number]['code'];

const written = (value: unknown) => (typeof value === 'string' ? value.trim().toUpperCase() : '');

/** The country where a business can be, however it was written; else null. */
export function normalizeBusinessCountry(value: unknown): BusinessCountry | null {
  const code = written(value).replace(/^UK$/, 'GB');
  return SUPPORTED_COUNTRIES.find((country) => country.code === code)?.code ?? null;
}

/** What to offer at first. The backend's region is the second best hint. */
export const resolveOnboardingCountry = (stored: unknown, region: unknown): BusinessCountry =>
  normalizeBusinessCountry(stored) ?? normalizeBusinessCountry(region) ?? 'AU';

/** Raises an error where saving would undo what was changed elsewhere since the screen opened. */
export function countryForOnboardingSave(
  selected: unknown,
  storedAtOpening: unknown,
  storedNow: unknown,
): BusinessCountry {
  const country = normalizeBusinessCountry(selected);
  if (!country) throw new Error('Choose a supported business country before finishing setup.');
  const comparable = (stored: unknown) => normalizeBusinessCountry(stored) ?? written(stored);
  if (comparable(storedAtOpening) !== comparable(storedNow)) {
    throw new Error(
      'Your saved business country changed. Check the country on the Business step before finishing setup.',
    );
  }
  return country;
}

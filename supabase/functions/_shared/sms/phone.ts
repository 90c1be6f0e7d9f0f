import { TEXTING_COUNTRIES, type TextingCountry } from './wire.ts';

/** Add a new country's code to `private.has_stopped_texts` in the database too. */
const NUMBERS: Record<TextingCountry, { code: string; ignored: RegExp; national: RegExp }> = {
  // The dialling prefix 0011, the country code 61 and the national 0 are optional.
  AU: { code: '+61', ignored: /\D/g, national: /^(?:0011)?(?:61)?0?(4\d{8})$/ },
  // All of North America
  US: { code: '+1', ignored: /[^\d+]/g, national: /^(?:\+?1)?([2-9]\d\d[2-9]\d{6})$/ },
};

/** The number in international form, or null if a business in `country` can't text it. */
export function textableNumber(country: string | null | undefined, phone?: string | null): string | null {
  const place = TEXTING_COUNTRIES.find((known) => known === country?.trim().toUpperCase()) ?? 'US';
  const { code, ignored, national } = NUMBERS[place];
  const [, digits] = national.exec(phone?.replace(ignored, '') ?? '') ?? [];
  return digits ? code + digits : null;
}

import { type Country, normalizeBusinessCountry } from '../../supabase/functions/_shared/country';

interface Dialling {
  code: string;
  /** The prefix for calls abroad. */
  exit: RegExp;
}

const NORTH_AMERICA = { code: '1', exit: /^(011|00)/ };

const DIALLING: Record<Country, Dialling> = {
  AU: { code: '61', exit: /^(0011|00)/ },
  CA: NORTH_AMERICA,
  GB: { code: '44', exit: /^00/ },
  NZ: { code: '64', exit: /^00/ },
  US: NORTH_AMERICA,
};

/** The phone number for a WhatsApp link: digits only, in international form if the business's `country` is known. */
export function chatNumber(phone: string, country: string | null): string {
  const place = normalizeBusinessCountry(country);
  const dialling = place && DIALLING[place];
  const digits = phone.replace(/\D/g, '');
  const international = /^\D*\+/.test(phone) || !dialling ? digits : withCountryCode(digits, dialling);
  // In "+44 (0)7…", the 0 is only dialled within the country.
  return international.replace(/^(44|61|64)0/, '$1');
}

/** The phone number as the phone can dial it: without blanks, and without a national 0 after the country code. */
export const dialledNumber = (phone: string): string =>
  phone.replace(/\s/g, '').replace(/^(\+|00)(44|61|64)\D*0\)?/, '$1$2');

function withCountryCode(digits: string, dialling: Dialling): string {
  if (dialling.exit.test(digits)) return digits.replace(dialling.exit, '');
  if (digits.startsWith('0')) return dialling.code + digits.slice(1);
  // Without its 0, no national number has more than ten digits, so a longer number includes its country code.
  return digits.length > 10 ? digits : dialling.code + digits;
}

import type { Row } from '@/core/database';
import { SUPPORTED_COUNTRIES } from '@/i18n/locale';
import { getTaxConfig } from '@/i18n/tax';

/** How the business handles tax, as the owner types it. */
export interface TaxForm {
  /** Null while neither answer is selected. */
  charges: boolean | null;
  /** In percent. */
  rate: string;
  registration: string;
}

export type SetupProblem = 'country' | 'choice' | 'rate' | 'id' | 'abn';

const MAX_PERCENT = 30;

type TaxSettings = Pick<
  Row<'profiles'>,
  'country' | 'custom_tax_rate' | 'is_gst_registered' | 'business_abn'
>;

/** Every new business is stored as "not registered". The form preselects that only in the US, where it is usual. */
export function startingTaxForm(business: TaxSettings): TaxForm {
  const { country, custom_tax_rate, is_gst_registered, business_abn } = business;
  // 0.07 * 100 is 7.000000000000001.
  const percent = Number((getTaxConfig(country, custom_tax_rate).taxRate * 100).toPrecision(12));
  return {
    charges: is_gst_registered || (country === 'US' ? false : null),
    rate: percent ? String(percent) : '',
    registration: business_abn ?? '',
  };
}

export const readPercent = (typed: string): number => Number(typed.trim().replace(',', '.'));

const ABN_WEIGHTS = [10, 1, 3, 5, 7, 9, 11, 13, 15, 17, 19];

/** The first digits of an ABN are a checksum of the others. */
function isAbn(typed: string): boolean {
  const number = typed.replace(/\D/g, '');
  const sum = ABN_WEIGHTS.reduce((total, weight, place) => total + weight * Number(number[place]), 0);
  return /^[1-9]\d{10}$/.test(number) && (sum - ABN_WEIGHTS[0]!) % 89 === 0;
}

/**
 * Returns the first problem. `confirm_invoice_setup` checks the same, but not an ABN's digits. The `stored` number
 * isn't checked again, so that the owner can still change something else.
 */
export function validateInvoiceSetup(
  country: string | null | undefined,
  charges: boolean | null,
  rate: string,
  registration: string,
  stored: string | null = null,
): SetupProblem | null {
  if (!SUPPORTED_COUNTRIES.some(({ code }) => code === country)) return 'country';
  if (charges === null) return 'choice';
  if (!charges) return null;
  const percent = readPercent(rate);
  if (!(percent > 0 && percent <= MAX_PERCENT)) return 'rate';
  const id = registration.trim();
  if (!id) return country === 'AU' || country === 'GB' ? 'id' : null;
  return country === 'AU' && id !== stored?.trim() && !isAbn(id) ? 'abn' : null;
}

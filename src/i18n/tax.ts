import { type Country, normalizeBusinessCountry } from '../../supabase/functions/_shared/country';
import { t, type TextKey } from './messages';

// The backend uses these rules for invoices too.
export {
  allowsTaxFree,
  getCurrencySymbol,
  getTaxConfig,
  type TaxConfig,
} from '../../supabase/functions/_shared/tax';

const NAMES: Record<Country, TextKey> = {
  AU: 'tax.label.AU',
  CA: 'tax.label.CA',
  GB: 'tax.label.GB',
  NZ: 'tax.label.NZ',
  US: 'tax.label.US',
};

/** What the screens call a country's tax. `taxLabel` is its English name, for invoices and the accountant's tables. */
export const taxName = (country?: string | null): string =>
  t(NAMES[normalizeBusinessCountry(country) ?? 'AU']);

// The functions print invoices by the same table.
export { getCurrencySymbol, getTaxConfig, type TaxConfig } from '../../supabase/functions/_shared/tax';

/** Only in Australia and New Zealand can a client or an invoice be marked tax-free. */
export const allowsTaxFree = (country?: string | null): boolean =>
  ['AU', 'NZ'].includes(country?.toUpperCase() ?? '');

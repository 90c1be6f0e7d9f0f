// The functions print invoices by the same table.
export { getCurrencySymbol, getTaxConfig, type TaxConfig } from '../../supabase/functions/_shared/tax';

// The functions write and print invoices by the same rules.
export {
  allowsTaxFree,
  getCurrencySymbol,
  getTaxConfig,
  type TaxConfig,
} from '../../supabase/functions/_shared/tax';

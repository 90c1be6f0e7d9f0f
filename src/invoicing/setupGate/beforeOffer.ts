import { confirmDialog } from '@/core/dialogs';
import type { Row } from '@/core/database';
import { t } from '@/i18n/messages';
import { getInvoicingCapability } from '../../../supabase/functions/_shared/invoices/capability';

// What a business must have set up before it offers work or books a season. The `ensure…` functions take the business's
// row as just read. They return the row after the setup, or null if the user goes back.

type Business = Row<'profiles'>;
type Ask = () => Promise<Business | null>;

let askTax: Ask | null = null;

/** Called by the sheet that asks. Returns the function that unregisters it. */
export function registerTaxQuestion(ask: Ask): () => void {
  askTax = ask;
  return () => {
    if (askTax === ask) askTax = null;
  };
}

/** Asks how the business handles tax. Otherwise a client could accept a price without tax, and be invoiced with tax. */
export const ensureTaxSetup = async (business: Business): Promise<Business | null> =>
  business.invoice_setup_complete ? business : ((await askTax?.()) ?? null);

/**
 * Asks for a confirmation if the business has set up no way to be paid. It asks now, as the season's bills will be
 * sent automatically.
 */
export async function ensureSeasonSetup(business: Business): Promise<Business | null> {
  const settled = await ensureTaxSetup(business);
  if (!settled || getInvoicingCapability(settled).capable) return settled;
  const isMeant = await confirmDialog({
    title: t('seasonals.noRailTitle'),
    message: t('seasonals.noRailBody'),
    confirmText: t('invoiceWizard.noRailContinue'),
  });
  return isMeant ? settled : null;
}

import { confirmDialog } from '@/core/dialogs';
import type { Row } from '@/core/database';
import { t } from '@/i18n/messages';
import { getInvoicingCapability } from '../../../supabase/functions/_shared/invoices/capability';

// What a business must have settled before it offers or books anything that it will bill, for code that holds no
// screen. Each takes the business's row as it was just read, and answers it as it is then; null when the user goes back.

type Business = Row<'profiles'>;
type Ask = () => Promise<Business | null>;

let askTax: Ask | null = null;

/** Called by the sheet that asks. Answers how to leave. */
export function registerTaxQuestion(ask: Ask): () => void {
  askTax = ask;
  return () => {
    if (askTax === ask) askTax = null;
  };
}

/** How it handles tax: a price that was agreed without it would be invoiced with it. */
export const ensureTaxSetup = async (business: Business): Promise<Business | null> =>
  business.invoice_setup_complete ? business : ((await askTax?.()) ?? null);

/** A season's bills go out by themselves, so nobody could say later how to pay them. */
export async function ensureSeasonPayable(business: Business): Promise<Business | null> {
  const settled = await ensureTaxSetup(business);
  if (!settled || getInvoicingCapability(settled).capable) return settled;
  const isMeant = await confirmDialog({
    title: t('seasonals.noRailTitle'),
    message: t('seasonals.noRailBody'),
    confirmText: t('invoiceWizard.noRailContinue'),
  });
  return isMeant ? settled : null;
}

import { quoteAmounts } from './quotePricing';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import type { Row } from '@/core/database';
import { isSameJson } from '@/core/json';
import { readStoredAmount } from '@/core/money';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { isSeasonOffer } from '../quoteRules';
import { ensureSeasonSetup, ensureTaxSetup } from '../setupGate/beforeOffer';
import { fetchBusiness } from '@/core/business';
import { choicesOf } from '../../../supabase/functions/_shared/invoices/choices';
import { fetchQuote, updateQuote } from './quoteRows';

/**
 * Completes the business's setup and a draft's tax before a quote is sent. Returns false if the user goes back, or has
 * been told of a failure.
 */
export const prepareQuote = (quoteId: string): Promise<boolean> =>
  settle(quoteId, getCachedBusinessId() ?? '').catch((failure: unknown) => {
    toastError(humanizeDbError(failure, t('quotes.resendError')));
    return false;
  });

async function settle(quoteId: string, businessId: string): Promise<boolean> {
  const [quote, business] = await Promise.all([
    dataOf(fetchQuote(quoteId, businessId, '*, client:clients(*)')),
    fetchBusiness(businessId),
  ]);
  const isSeason = !!quote && isSeasonOffer(quote);
  const profile = await (isSeason ? ensureSeasonSetup : ensureTaxSetup)(business);
  if (profile && quote?.status === 'draft') await renewTax(quote, profile);
  return !!profile;
}

type Quote = Row<'invoices'> & { client: Row<'clients'> | null };

/** Computes the draft's tax again with the business's current settings, as an invoice for the same work would. */
async function renewTax(quote: Quote, profile: Row<'profiles'>): Promise<void> {
  const { isTaxInclusive, gstFree } = choicesOf(quote, quote.client, profile.country);
  const items = (quote.items ?? []) as { price?: unknown }[];
  const price = items.reduce((sum, item) => sum + readStoredAmount(item.price), 0);
  const parties = { profile, client: { ...quote.client, gst_free: gstFree } };
  const amounts = {
    secondary_tax_amount: null,
    secondary_tax_label: null,
    ...quoteAmounts(price, parties, isSeasonOffer(quote) || isTaxInclusive),
  };
  const taxes = ({ gst_amount, secondary_tax_amount }: Partial<Row<'invoices'>>) =>
    [gst_amount, secondary_tax_amount].map((tax) => tax || 0);
  if (isSameJson(taxes(amounts), taxes(quote))) return;
  await dataOf(updateQuote(quote.id, profile.id, amounts).eq('status', 'draft'));
}

import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { PLAIN_QUOTE_META_FILTER } from '@/invoicing/quoteRules';
import { voidUnlessMoneyMoved } from '@/jobs/writes/voidInvoices';
import { updateQuote } from '@/invoicing/quotes/quoteRows';

/** Takes back the client's acceptance. Returns false if the quote is no longer accepted, or is a season offer. */
export async function unapproveQuote(quoteId: string, businessId: string): Promise<boolean> {
  const changed = await dataOf(
    updateQuote(quoteId, businessId, { accepted_at: null })
      .eq('status', 'sent')
      .not('accepted_at', 'is', null)
      .or(PLAIN_QUOTE_META_FILTER)
      .select('quote_meta'), // before version 14.4, PostgREST refuses an `or` by columns that aren't selected
  );
  return changed.length > 0;
}

/**
 * Voids a quote, booked or not, and the unpaid bills of its season. The season is cancelled last, so that another try
 * after a failure still finds it.
 */
export async function voidQuoteWithSeason(quoteId: string, businessId: string): Promise<void> {
  const season = await dataOf(
    getClient()
      .from('seasonal_plans')
      .select('id, bills:invoices!invoices_seasonal_plan_id_fkey(id)')
      .match({ origin_quote_id: quoteId, user_id: businessId })
      .neq('billing_status', 'cancelled')
      .maybeSingle(),
  );
  await dataOf(updateQuote(quoteId, businessId, { status: 'void' }).select('id').single());
  if (!season) return;
  const billIds = season.bills.map(({ id }) => id);
  if (billIds.length) await voidUnlessMoneyMoved(billIds, businessId);
  const cancel = getClient().from('seasonal_plans').update({ billing_status: 'cancelled' });
  await dataOf(cancel.eq('id', season.id).select('id').single());
}

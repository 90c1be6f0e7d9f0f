import { fetchBusiness } from '@/core/business';
import { confirmDialog } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { amountWithCents, fromCents } from '@/core/money';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { peakVisitPrice } from '@/invoicing/lines/recurringTemplate';
import { fetchActiveAuthorities } from '@/invoicing/charging/authorities';
import { chosenLimit, usualLimit } from '../../../supabase/functions/_shared/billing/autopayLimit';
import type { Booking } from './booking';
import type { Verdict } from './stage';

const READ_MS = 6000;

/**
 * Asks before booking a series with occasional extras, if the series' dearest visit exceeds the client's AutoPay limit.
 */
export async function checkAutopayLimit({ businessId, client, job }: Booking): Promise<Verdict> {
  if (!job.recurring_items) return 'go on';
  const peak = peakVisitPrice(job.recurring_items);
  // If the limit can't be read, the series is booked anyway.
  const limit = await fetchLimit(businessId, client.id).catch(() => null);
  if (limit === null || peak <= limit) return 'go on';

  const isWanted = await confirmDialog({
    title: t('quickAdd.overAutopayLimit'),
    message: t('quickAdd.overAutopayLimitBody', {
      peak: amountWithCents(peak),
      limit: amountWithCents(limit),
      name: client.name || t('term.client'),
    }),
    confirmText: t('quickAdd.bookAnyway'),
    cancelText: t('quickAdd.goBack'),
  });
  return isWanted ? 'go on' : 'stop';
}

/** Null for a client whom AutoPay doesn't charge. */
async function fetchLimit(businessId: string, clientId: string): Promise<number | null> {
  const backend = getClient();
  const [client, business, authority] = await Promise.all([
    dataOf(backend.from('clients').select('autopay_limit').eq('id', clientId).maybeSingle(), READ_MS),
    fetchBusiness(businessId, READ_MS),
    dataOf(fetchActiveAuthorities(businessId).eq('client_id', clientId).limit(1).maybeSingle(), READ_MS),
  ]);
  if (!authority) return null;
  const { max_amount_cents: agreed } = authority;
  if (agreed === null) return usualLimit(client, business);
  return Math.min(chosenLimit(client, business) ?? Infinity, fromCents(agreed));
}

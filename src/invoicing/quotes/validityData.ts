import { fetchBusiness } from '@/core/business';
import { isMissingColumnError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import type { InvoiceStatus } from '@/core/states';
import {
  draftSendValidityColumns,
  needsLastDay,
  normalizeValidDays,
  normalizeValidUntil,
  quoteBusinessToday,
  type QuoteValidity,
  resendValidDays,
  validUntilFor,
} from './quoteValidity';
import { fetchQuote, updateQuote } from './quoteRows';

const READ_MS = 8000;

const fetchDefaultValidDays = async (businessId: string): Promise<number | null> =>
  normalizeValidDays((await fetchBusiness(businessId)).default_quote_valid_days);

/** Null means no expiry, and is also the answer when the setting can't be read. */
export const businessDefaultValidDays = (businessId: string): Promise<number | null> =>
  fetchDefaultValidDays(businessId).catch(() => null);

export interface StoredValidity extends QuoteValidity {
  status: InvoiceStatus;
  accepted_at: string | null;
}

/** Null if the quote is gone, or if the database is too old to store when quotes expire. */
export async function loadQuoteValidity(quoteId: string, businessId: string): Promise<StoredValidity | null> {
  const quote = await dataOf(fetchQuote(quoteId, businessId, '*'), READ_MS);
  if (quote?.valid_until === undefined) return null;
  const { status, accepted_at, valid_until, valid_days } = quote;
  return { status, accepted_at, valid_until: normalizeValidUntil(valid_until), valid_days };
}

/** Gives a draft quote a last day if it needs one. Returns false if the quote must not be sent. */
export async function prepareDraftQuoteValidity(quoteId: string): Promise<boolean> {
  const businessId = getCachedBusinessId();
  if (!businessId) return false;
  try {
    const quote = await loadQuoteValidity(quoteId, businessId);
    if (!quote || !needsLastDay(quote)) return true;
    const columns = draftSendValidityColumns(quote, await fetchDefaultValidDays(businessId));
    if (!columns) return true;
    // If another phone has chosen meanwhile, no row changes: that choice stands.
    const write = updateQuote(quoteId, businessId, columns).eq('status', 'draft').is('accepted_at', null);
    const ifUnchanged = quote.valid_until
      ? write.eq('valid_until', quote.valid_until)
      : write.is('valid_until', null).is('valid_days', null);
    await dataOf(ifUnchanged.select('id'));
    return true;
  } catch (failure) {
    return isMissingColumnError(failure);
  }
}

export interface RedatePlan {
  until: string;
  days: number;
}

type Redated = Partial<Pick<QuoteValidity, 'valid_days'>>;

/** The new last day of an expired quote. Reads the business's default unless it is passed. Null means no default. */
export async function planRedate(quote: Redated, businessDefault?: number | null): Promise<RedatePlan> {
  const businessId = getCachedBusinessId();
  const usual =
    businessDefault === undefined && businessId
      ? await businessDefaultValidDays(businessId)
      : businessDefault;
  const days = resendValidDays(quote, usual);
  return { until: validUntilFor(days, quoteBusinessToday()), days };
}

/**
 * Pass the plan that the user confirmed, so that the same day is written also after midnight.
 * Null when the write failed, or the quote was accepted or voided meanwhile.
 */
export async function redateQuote(
  quoteId: string,
  quote: Redated,
  businessDefault?: number | null,
  confirmed?: RedatePlan,
): Promise<RedatePlan | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  try {
    const plan = confirmed ?? (await planRedate(quote, businessDefault));
    const changed = await dataOf(
      updateQuote(quoteId, businessId, { valid_until: plan.until, valid_days: plan.days })
        .eq('status', 'sent')
        .is('accepted_at', null)
        .select('id'),
    );
    return changed.length ? plan : null;
  } catch {
    return null;
  }
}

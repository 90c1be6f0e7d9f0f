import type { QuoteToBook } from '@/booking/types';
import type { Row } from '@/core/database';
import { fromCents, toCents } from '@/core/money';
import { linesToBook, type QuotedWork } from '@/invoicing/lines/linesToBook';
import { isSeasonOffer } from '@/invoicing/quoteRules';
import { uncheckedSeasonTerms } from '../../supabase/functions/_shared/invoices/seasonTerms';
import { isOfferTime } from './agreedTime';

type Quote = Pick<Row<'invoices'>, 'id' | 'status' | 'accepted_at'> &
  QuotedWork & { quote_meta?: unknown; invoice_note?: string | null };

/**
 * The quote for the booking wizard. Null without items, or if a season's terms are incomplete. A season's offer has one
 * item for the whole season, but its booking gets the work and price of one visit.
 */
export function quoteForBooking(quote: Quote, country?: string | null): QuoteToBook | null {
  const { id, status, accepted_at, invoice_note } = quote;
  const items = linesToBook(quote, country);
  if (!items.length) return null;
  const { property_id: propertyId, duration_minutes: minutes } = Object(quote.quote_meta);
  const booking = {
    id,
    status,
    accepted_at,
    ...(invoice_note && { notes: invoice_note }),
    ...(typeof propertyId === 'string' && { propertyId }),
    ...(typeof minutes === 'number' && { minutes }),
  };
  if (!isSeasonOffer(quote)) return { ...booking, items };

  const terms = uncheckedSeasonTerms(quote.quote_meta);
  if (!terms) return null;
  const lines = linesToBook({ items: Object(quote.quote_meta).lines });
  const areLinesWhole = lines.reduce((sum, line) => sum + toCents(line.price), 0) === terms.visit_price_cents;
  const start_time = isOfferTime(terms.start_time) ? terms.start_time : null;
  return {
    ...booking,
    items: areLinesWhole
      ? lines
      : [{ description: terms.service_type, price: fromCents(terms.visit_price_cents) }],
    seasonalTerms: { ...Object(quote.quote_meta), ...terms, start_time },
  };
}

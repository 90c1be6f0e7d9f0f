import type { Database } from '@/core/database';
import { canBookQuote, isSeasonOffer } from '@/invoicing/quoteRules';

type Quote = Pick<Database['public']['Tables']['invoices']['Row'], 'status' | 'accepted_at' | 'quote_meta'>;

/** The quotes whose work can be booked. A seasonal one becomes a plan instead. */
export const visibleAcceptedQuotes = <Row extends Quote>(quotes: readonly Row[]): Row[] =>
  quotes.filter((quote) => canBookQuote(quote) && !isSeasonOffer(quote));

import type { Database } from '@/core/database';
import { canBookQuote } from '@/invoicing/quoteRules';
import { seasonalQuoteTerms } from '../../supabase/functions/_shared/invoices/seasonTerms';

type Quote = Pick<Database['public']['Tables']['invoices']['Row'], 'status' | 'accepted_at' | 'quote_meta'>;

/** The quotes whose work can be booked. A seasonal one becomes a plan instead. */
export const visibleAcceptedQuotes = <Row extends Quote>(quotes: readonly Row[]): Row[] =>
  quotes.filter((quote) => canBookQuote(quote) && !isSeasonalMeta(quote.quote_meta));

/** Whether a quote's `quote_meta` says that it offers a season. */
export const isSeasonalMeta = (meta: unknown): boolean =>
  typeof meta === 'object' && meta !== null && 'type' in meta && meta.type === 'seasonal';

/** Whether a quote offers a season on complete terms. It is then listed as an agreement, not as a quote. */
export const isSeasonalQuote = ({ quote_meta }: { quote_meta: unknown }): boolean =>
  !!seasonalQuoteTerms(quote_meta);

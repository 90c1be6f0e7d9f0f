import { z } from 'zod';

const name = z.string().regex(/\S/);
const count = z.int().positive();
const day = z.string().regex(/^\d{4}-\d{2}-\d{2}$/);
const time = z.string().regex(/^\d{2}:\d{2}$/);

const StoredTerms = z.object({
  type: z.literal('seasonal'),
  service_type: name,
  frequency: name,
  total_visits: count,
  visit_price_cents: count,
  start_date: day,
  billing_day: z.literal([1, 15]),
  monthly_amount_cents: count,
  total_payments: count,
  season_total_cents: count.nullable().catch(null),
  next_billing_date: day,
  end_date: day.nullable().catch(null),
  start_time: time.nullable().catch(null),
});

/** What the offer of a season carries in its `quote_meta`. `start_time` is when the first visit begins. */
export type SeasonalQuoteTerms = Omit<z.infer<typeof StoredTerms>, 'type' | 'season_total_cents'> & {
  season_total_cents: number;
};

/** Null for a plain quote, and for incomplete terms. Doesn't check that the money adds up. */
export function uncheckedSeasonTerms(meta: unknown): SeasonalQuoteTerms | null {
  const stored = StoredTerms.safeParse(meta).data;
  if (!stored) return null;
  const { type: _type, ...terms } = stored;
  return {
    ...terms,
    season_total_cents: terms.season_total_cents ?? terms.visit_price_cents * terms.total_visits,
    end_date: terms.end_date && terms.end_date >= terms.start_date ? terms.end_date : null,
  };
}

/** Null also for terms whose money doesn't add up. */
export function seasonalQuoteTerms(meta: unknown): SeasonalQuoteTerms | null {
  const terms = uncheckedSeasonTerms(meta);
  if (!terms) return null;
  const total = terms.visit_price_cents * terms.total_visits;
  const lastBill = total - terms.monthly_amount_cents * (terms.total_payments - 1);
  const addsUp = terms.season_total_cents === total && lastBill > 0 && lastBill <= terms.monthly_amount_cents;
  return addsUp ? terms : null;
}

/** Whether a quote offers a season on complete terms. It is then listed as an agreement, not as a quote. */
export const isSeasonalQuote = (quote: { quote_meta?: unknown }): boolean =>
  seasonalQuoteTerms(quote.quote_meta) !== null;

import type { Database } from '@/core/database';

type Quote = Pick<Database['public']['Tables']['invoices']['Row'], 'status' | 'accepted_at'>;

/** For `or`: leaves out the offers of seasons, whose one item costs the whole season. */
export const PLAIN_QUOTE_META_FILTER =
  'quote_meta.is.null,quote_meta->>type.is.null,quote_meta->>type.neq.seasonal';

/** Whether work can be booked as what the client accepted. */
export const canBookQuote = ({ status, accepted_at }: Quote): boolean => status === 'sent' && !!accepted_at;

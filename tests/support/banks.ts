import { randomUUID } from 'node:crypto';
import type {
  BankConnection,
  LiveFeed,
  LiveFeedInvoice,
  LiveFeedTransaction,
} from '../../supabase/functions/_shared/bank/types.ts';

/** A linked account from which nothing has come yet. */
export const aBankConnection = (fields: Partial<BankConnection> = {}): BankConnection => ({
  id: randomUUID(),
  status: 'active',
  institution_name: 'Wattle Bank',
  display_name: 'Business account',
  last4: '1001',
  balance_current_cents: null,
  last_synced_at: null,
  sync_error: null,
  history_note: null,
  created_at: new Date().toISOString(),
  disconnected_at: null,
  livemode: true,
  ...fields,
});

/** A deposit of 95 that fits no invoice. */
export const aFeedLine = (fields: Partial<LiveFeedTransaction> = {}): LiveFeedTransaction => ({
  id: randomUUID(),
  description: 'OSKO PAYMENT TOBY',
  amountCents: 9500,
  currency: 'aud',
  date: '2026-03-02',
  status: 'posted',
  action: 'review',
  reason: 'none',
  invoiceIds: [],
  differenceKind: null,
  differenceCents: null,
  matchedAt: null,
  historic: false,
  ...fields,
});

/** An open invoice of 95, to which a difference may be booked. */
export const aFeedInvoice = (fields: Partial<LiveFeedInvoice> = {}): LiveFeedInvoice => ({
  id: randomUUID(),
  clientId: randomUUID(),
  clientName: 'Toby Bell',
  number: 602,
  amountCents: 9500,
  currency: 'aud',
  status: 'sent',
  issuedDate: '2026-02-26',
  createdDate: '2026-02-26',
  discountable: true,
  taxed: false,
  unitLines: false,
  ...fields,
});

/** The feed of a live bank, which marks invoices paid by itself. */
export const aLiveFeed = (
  transactions: LiveFeedTransaction[],
  invoices: LiveFeedInvoice[] = [],
  fields: Partial<LiveFeed> = {},
): LiveFeed => ({
  transactions,
  invoices: Object.fromEntries(invoices.map((invoice) => [invoice.id, invoice])),
  openInvoiceIds: invoices.filter(({ status }) => status !== 'paid').map(({ id }) => id),
  autoSettle: true,
  canSettle: true,
  autoUnseen: 0,
  ...fields,
});

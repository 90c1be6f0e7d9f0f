import type { Row } from '@/core/database';
import type { QuoteValidity } from './quotes/quoteValidity';
import type { JobWithLines } from '../../supabase/functions/_shared/invoices/lineItems';
import type { StoredInvoiceItem, WizardFinancials } from './financials';
import type { SendChannel } from './sendChannels';

/** An invoice or a quote: `type` tells which. */
export type Invoice = Row<'invoices'>;

/** "update_only" saves without sending, "download_pdf" saves and opens the PDF. */
export type DeliveryMode = SendChannel | 'charge' | 'update_only' | 'download_pdf';

export type BilledClient = Pick<Row<'clients'>, 'id' | 'name'> &
  Partial<
    Pick<
      Row<'clients'>,
      'phone' | 'email' | 'invoice_name' | 'invoice_email' | 'use_whatsapp' | 'unit_billing' | 'archived'
    >
  >;

/** The visit that a document bills, or a standalone job, which has the same shape but no row in `jobs`. */
export interface BilledJob extends JobWithLines {
  id: string;
  scheduled_date?: string | null;
  /** Earlier than `scheduled_date` if the work was done ahead. */
  worked_on?: string | null;
  started_at?: string | null;
  /** For a pending visit: when its timer was stopped. */
  completed_at?: string | null;
  duration_minutes?: number | null;
  _isStandaloneInvoice?: boolean;
  clients?: BilledClient | null;
}

/** What the steps in `send/` save and deliver. */
export interface InvoiceSendRequest {
  job: BilledJob;
  /** The document as the user began to edit it. Missing for a new one. */
  loaded?: Invoice | null;
  profile: Pick<Row<'profiles'>, 'tzid' | 'country' | 'business_name'>;
  /** The business's id, which is its owner's. */
  userId: string;
  items: StoredInvoiceItem[];
  financials: WizardFinancials;
  isTaxInclusive: boolean;
  /** Trimmed. */
  invoiceNote?: string;
  /** The note before the user's edits. A new invoice starts with the visit's notes. */
  storedNote?: string;
  gstFree: boolean;
  isQuote: boolean;
  /** Without it, a saved quote keeps the validity that it has. */
  quoteValidity?: QuoteValidity | null;
}

export interface SavedInvoice {
  invoiceId: string;
  invoiceNumber: number | null;
  shareToken: string;
  /** When the row was created. */
  invoiceDate: string;
  lastSentAt: string | null;
}

export interface ChargeOutcome {
  /** "unconfirmed": no answer came and the invoice couldn't be read, so the client may have been charged. */
  paymentStatus: 'succeeded' | 'processing' | 'failed' | 'unconfirmed';
  errorCode?: 'setup_required' | 'legacy_authority_invalid' | 'race_condition' | 'authentication_required';
}

/** A link that doesn't exist is an empty text. */
export interface InvoiceLinks {
  payUrl: string;
  /** Where the client sets up AutoPay. */
  setupUrl: string;
  viewUrl: string;
}

export interface EmailSendResult {
  success: boolean;
  /** Nobody knows whether the e-mail was sent. */
  unconfirmed?: true;
  code?: string;
}

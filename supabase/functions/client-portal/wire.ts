import type { RefusalCode } from '../_shared/cards/wire.ts';
import type { Language } from '../_shared/language.ts';

// The requests and answers between the clients' page and this function. Sums, days and times are ready to show, in the
// request's language and the country's format. All other texts are written by the page.

export type PortalRequest =
  | {
      action: 'read';
      language: Language;
      /** The tokens of the links that were opened in this browser. */
      opened?: string[];
    }
  /** Ends AutoPay at once. Stopping twice is a success. */
  | { action: 'stop'; clientId: string }
  /** Returns a link to the card processor's page, where a card or bank account is saved. */
  | { action: 'set_up'; clientId: string };

/** The businesses of this region that have written to a client at the caller's address. There may be none. */
export interface PortalReadAnswer {
  success: true;
  /** The address that the caller signed in with. */
  email: string;
  businesses: PortalBusiness[];
}

export interface PortalBusiness {
  id: string;
  name: string;
  phone: string | null;
  /**
   * Since when the business has been in contact with the client, such as "10 April 2025". It distinguishes businesses
   * with the same name.
   */
  since: string;
  /** The logo's URL. */
  logo: string | null;
  /** Mostly one, but several clients can share an e-mail address, such as a couple. */
  clients: PortalClient[];
}

export interface PortalClient {
  id: string;
  name: string;
  /** The invoice that is due first comes first. */
  owed: PortalInvoice[];
  /** The latest paid invoices, newest first. */
  paid: PortalInvoice[];
  /** The quotes that can still be accepted. */
  quotes: PortalQuote[];
  /** The next visits, soonest first. */
  visits: PortalVisit[];
  autopay: PortalAutopay;
}

export type OwedStanding =
  | 'due'
  | 'overdue'
  /** The last payment did not go through. */
  | 'failed'
  /** A payment is being processed: there is nothing more to do. */
  | 'processing'
  /**
   * A payment came in that didn't pay the invoice, such as one for an earlier total. The client should ask before
   * paying again.
   */
  | 'ask_first';
export type PaidStanding =
  | 'paid'
  | 'refunded'
  | 'disputed'
  /** Another payment came in as well, which the business has to sort out. */
  | 'paid_again';

interface PortalDocument {
  id: string;
  /** Such as "INV-1203", or "#12" for a quote. Empty if the document has no number. */
  number: string;
  /** "10 April 2025" */
  date: string;
  /** "$1,250.00" */
  amount: string;
  /** For the document's page: `/invoice?t=…`. */
  token: string | null;
}

export interface PortalInvoice extends PortalDocument {
  standing: OwedStanding | PaidStanding;
  /** The due day, or for a paid invoice the day of payment. */
  day: string | null;
  /** "$20.00", if a part of the payment was refunded. */
  refunded: string | null;
}

export interface PortalQuote extends PortalDocument {
  validUntil: string | null;
}

export interface PortalVisit {
  id: string;
  /** "Thursday, 10 April 2025" */
  day: string;
  /** "2:30 pm", always approximate. Null if no time was agreed or told. */
  time: string | null;
  service: string | null;
  address: string | null;
}

export interface PortalAutopay {
  /** "paused": by the business, but the client can still stop it. "stopped": by the client. "off": not set up. */
  state: 'on' | 'paused' | 'stopped' | 'off';
  /** The card or bank account, while AutoPay is on or paused. */
  method: PortalMethod | null;
  /** The most that one charge may take: "$200.00". Null where there is no limit, or nothing to charge. */
  limit: string | null;
  /** Whether to offer "Set up": never while AutoPay is on, but again after the client has stopped it. */
  canSetUp: boolean;
}

export interface PortalMethod {
  kind: 'card' | 'bank';
  /** "Visa". Null for a bank account, and where it isn't known. */
  brand: string | null;
  /** The last digits of the card's or account's number, where they are known. */
  last4: string | null;
}

export type PortalStopAnswer = { success: true } | PortalRefusal;
export type PortalSetUpAnswer = { success: true; url: string } | PortalRefusal;

/** "access_denied": the caller's e-mail address doesn't open the client's details (any more). */
export interface PortalRefusal {
  success: false;
  code: RefusalCode | 'access_denied' | 'not_signed_in';
}

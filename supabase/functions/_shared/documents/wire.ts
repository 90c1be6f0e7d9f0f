// An invoice or a quote as its client reads it, and what the client's web page and `invoice-page` tell each other.

export interface Entry {
  label: string;
  value: string;
}

export interface Party {
  name: string;
  details: string[];
}

export interface DocumentLine {
  description: string;
  /** Such as "2 hours × $45.00", or empty. */
  detail: string;
  amount: string;
}

export interface Section {
  heading: string;
  paragraphs: string[];
}

/** Such as "Paid on 3 April 2025". */
export interface Standing {
  tone: 'good' | 'plain' | 'warning';
  text: string;
}

/** Every word and figure is final, in English: the e-mail, the PDF and the page only lay it out. */
export interface ClientDocument {
  kind: 'invoice' | 'quote';
  /** "TAX INVOICE" */
  title: string;
  /** "Invoice INV-1203" */
  name: string;
  standing: Standing | null;
  from: Party;
  /** `label` is "Bill to" or "Prepared for". */
  to: Party & { label: string };
  /** Such as its number and dates. */
  facts: Entry[];
  lines: DocumentLine[];
  /** What stands between the lines and the total: subtotal, taxes and fee. */
  breakdown: Entry[];
  total: Entry;
  /** Terms, notes, how to pay. */
  sections: Section[];
  /** What the client can do on the document's page. */
  action: 'accept' | 'pay' | null;
}

export type PageRequest =
  | { action: 'read'; token: string }
  | { action: 'accept'; token: string; version: string }
  | { action: 'pay'; token: string };

export interface InvoicePage {
  document: ClientDocument;
  /** Sent back with "accept", so that nobody accepts a quote that changed while the page was open. */
  version: string;
  /** Addresses of the photos that are shared with the client. They work for an hour. */
  photos: string[];
  /** The address of the business's logo. */
  logo: string | null;
  /** Whether the client can sign in to see their invoices and visits. */
  hasPortal: boolean;
}

/**
 * "not_found" comes with status 200, as it isn't an error: the page asks all three regions, and at least two of them
 * don't have the document.
 */
export type ReadAnswer = ({ success: true } & InvoicePage) | { success: false; code: 'not_found' };
/** Accepting twice is a success. */
export type AcceptAnswer =
  | { success: true }
  | { success: false; code: 'not_found' | 'quote_changed' | 'quote_expired' | 'not_acceptable' };
/** The codes are "not_found" and those in `cards/wire.ts`. */
export type PayAnswer = { success: true; url: string } | { success: false; code: string };

import { getClient } from '@/core/backend/state';
import { type Embedded, embeddedRow } from '@/core/embedded';
import { dataOf } from '@/core/net';
import { settings } from '@/core/settings';
import { links } from '@/platform/links';

// A client opens an invoice or a quote on the web site, by its share token.

export interface LinkedInvoice {
  share_token?: string | null;
  /** A whole link, stored by the backend. It counts only where there is no token. */
  short_view_url?: string | null;
  invoice_number?: number | null;
}

export function buildInvoiceViewUrl(token?: string | null): string | null {
  const trimmed = token?.trim();
  return trimmed ? `${settings.siteUrl()}/invoice?t=${encodeURIComponent(trimmed)}` : null;
}

export function buildPdfInvoiceUrl(token?: string | null, backendUrl?: string | null): string | null {
  const trimmed = token?.trim();
  if (!trimmed || !backendUrl) return null;
  return `${backendUrl.replace(/\/+$/, '')}/functions/v1/pdf-invoice?t=${encodeURIComponent(trimmed)}`;
}

export const getInvoiceViewUrl = (invoice?: LinkedInvoice | null): string | null =>
  buildInvoiceViewUrl(invoice?.share_token) ?? (invoice?.short_view_url || null);

export function getInvoiceDownloadUrl(invoice?: LinkedInvoice | null): string | null {
  const view = buildInvoiceViewUrl(invoice?.share_token);
  if (view) return `${view}&dl=1`;
  try {
    const url = new URL(invoice?.short_view_url ?? '');
    url.searchParams.set('dl', '1');
    return url.toString();
  } catch {
    return null;
  }
}

/** What a text to the client says of an invoice; it is read again when the row at hand has no link. Never fails. */
export async function resolveInvoiceLink(
  invoiceId: string | null | undefined,
  loaded?: Embedded<LinkedInvoice>,
): Promise<{ link: string; invoiceNumber: string }> {
  let invoice = embeddedRow(loaded);
  if (invoiceId && !getInvoiceViewUrl(invoice)) {
    const read = getClient().from('invoices').select('share_token, short_view_url, invoice_number');
    invoice = (await dataOf(read.eq('id', invoiceId).maybeSingle(), 5000).catch(() => null)) ?? invoice;
  }
  return { link: getInvoiceViewUrl(invoice) ?? '', invoiceNumber: String(invoice?.invoice_number ?? '') };
}

/** In the phone's browser. Nothing is said when that doesn't open. */
export function openInvoiceLink(link: string | null): void {
  if (link) links.open(link).catch(() => {});
}

import { functionUrl } from './siteData';
import { getClient } from '@/core/backend/state';
import { toast, toastError } from '@/core/dialogs';
import { type Embedded, embeddedRow } from '@/core/embedded';
import { dataOf } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';

// A client opens an invoice or a quote on the web site, by its share token.

export interface InvoiceLinkFields {
  share_token?: string | null;
  /** A whole link, used only without a token. */
  short_view_url?: string | null;
  invoice_number?: number | null;
}

/** The token for a URL. Empty if it isn't usable. */
const encoded = (token: unknown): string =>
  typeof token === 'string' ? encodeURIComponent(token.trim()) : '';

export const buildInvoiceViewUrl = (token: unknown): string | null =>
  encoded(token) ? `${buildSettings.siteUrl()}/invoice?t=${encoded(token)}` : null;

export function buildInvoiceDownloadUrl(token: unknown): string | null {
  const view = buildInvoiceViewUrl(token);
  return view && `${view}&dl=1`;
}

export function buildPdfInvoiceUrl(token: unknown, backendUrl?: string | null): string | null {
  if (!encoded(token) || !backendUrl) return null;
  return `${functionUrl(backendUrl, 'pdf-invoice')}?t=${encoded(token)}`;
}

export const getInvoiceViewUrl = (invoice?: InvoiceLinkFields | null): string | null =>
  buildInvoiceViewUrl(invoice?.share_token) ?? (invoice?.short_view_url || null);

export function getInvoiceDownloadUrl(invoice?: InvoiceLinkFields | null): string | null {
  const download = buildInvoiceDownloadUrl(invoice?.share_token);
  if (download) return download;
  try {
    const url = new URL(invoice?.short_view_url ?? '');
    url.searchParams.set('dl', '1');
    return url.toString();
  } catch {
    return null;
  }
}

/** The link and the number for a message to the client. Reads the invoice if `loaded` has no link. Never fails. */
export async function resolveInvoiceLink(
  invoiceId: string | null | undefined,
  loaded?: Embedded<InvoiceLinkFields>,
): Promise<{ link: string; invoiceNumber: string }> {
  let invoice = embeddedRow(loaded);
  if (invoiceId && !getInvoiceViewUrl(invoice)) {
    const read = getClient().from('invoices').select('share_token, short_view_url, invoice_number');
    invoice = (await dataOf(read.eq('id', invoiceId).maybeSingle(), 5000).catch(() => null)) ?? invoice;
  }
  return { link: getInvoiceViewUrl(invoice) ?? '', invoiceNumber: String(invoice?.invoice_number ?? '') };
}

export function openInvoiceLink(link: string | null): void {
  if (link) links.open(link).catch(() => {});
}

/**
 * Shows an invoice's page in the phone's browser, or tells the user why not. With only an `id`, the invoice is read
 * first.
 */
export async function viewInvoice(invoice?: InvoiceLinkFields | null, id?: string | null): Promise<void> {
  const { link } = await resolveInvoiceLink(id, invoice);
  if (!link && !id) return toast(t('invoices.noInvoiceToView'));
  await links.open(link).catch(() => toastError(t('invoices.openFailed')));
}

import { t } from '@/i18n/messages';
import { syncCustomer } from '@/clients/saving/customerData';
import { buildInvoiceViewUrl } from '@/app/site/invoiceLinks';
import type { InvoiceLinks } from '../types';
import { fetchLinks } from './sendData';

/** The links by which a client reads a document, pays it and sets up AutoPay. */
export async function generateLinks(
  invoiceId: string,
  shareToken?: string | null,
  client?: { id: string } | null,
): Promise<InvoiceLinks> {
  // If this fails, the links still work, with the client's older details.
  if (client) await syncCustomer(client.id).catch(() => {});
  try {
    const links = await fetchLinks(invoiceId);
    return { ...links, viewUrl: buildInvoiceViewUrl(shareToken) ?? links.viewUrl };
  } catch (failure) {
    throw new Error(t('invoiceWizard.linkGenerationFailed'), { cause: failure });
  }
}

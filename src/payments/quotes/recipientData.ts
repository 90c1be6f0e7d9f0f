import { addresseeName, propertyInvoiceEmailForApp } from '@/clients/properties/addressee';
import { loadInvoicePropertyBillingStrict } from '@/clients/properties/propertyBilling';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { fetchQuote } from '@/invoicing/quotes/quoteRows';

const READ_MS = 8000;

export interface QuoteRecipient {
  name: string | null;
  email: string | null;
}

/** The recipient of the quote's e-mail, to be named in a question. Null if it can't be read. */
export const quoteRecipient = (quoteId: string): Promise<QuoteRecipient | null> =>
  fetchRecipient(quoteId).catch(() => null);

async function fetchRecipient(quoteId: string): Promise<QuoteRecipient | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  const quote = await dataOf(fetchQuote(quoteId, businessId, 'seasonal_plan_id, clients(*)'), READ_MS);
  const client = quote?.clients;
  if (!client) return null;
  try {
    const billing = await loadInvoicePropertyBillingStrict(quoteId, businessId, quote.seasonal_plan_id);
    return {
      name: filled(addresseeName(client, billing)),
      email: filled(propertyInvoiceEmailForApp(client, billing)),
    };
  } catch {
    // The property may have its own e-mail address, so the client's isn't shown.
    return { name: filled(addresseeName(client, null)), email: null };
  }
}

const filled = (text: string | null) => text?.trim() || null;

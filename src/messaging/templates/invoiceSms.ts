import type { Language } from '@/i18n/messages';
import { inAscii } from '../../../supabase/functions/_shared/templates/segments';
import { renderMessageTemplate } from './render';
import type { MessageTemplateType } from '../../../supabase/functions/_shared/templates/templateTypes';
import { CLIENT_TEXT_LOCALE, clientTextWord } from './words';

interface Occasion {
  isReminder?: boolean;
  emailAlsoSent?: boolean;
  isQuote?: boolean;
}

export interface InvoiceSmsRequest extends Occasion {
  /** The first name. */
  clientName?: string | null;
  /** The invoice's or quote's number. */
  invoiceRef?: string | null;
  viewUrl?: string | null;
  /** Used when there is no link to the document itself. */
  lastResortPayUrl?: string | null;
  businessName?: string | null;
  /** From `messageAmount`. */
  amount?: string;
  /** From `ensureMessageTemplates`. */
  templates?: unknown;
  locale?: Language;
}

function invoiceSmsType({ isReminder, emailAlsoSent, isQuote }: Occasion): MessageTemplateType {
  if (isReminder) return 'invoice_reminder';
  if (emailAlsoSent) return isQuote ? 'quote_email_also' : 'invoice_email_also';
  return isQuote ? 'quote_send' : 'invoice_send';
}

/** The text that sends an invoice or a quote, or reminds of an invoice. `linksOnly` is its bare link. */
export function buildInvoiceSms(request: InvoiceSmsRequest): { body: string; linksOnly: string } {
  const link = request.viewUrl || request.lastResortPayUrl || '';
  const vars = {
    client_first_name: inAscii(request.clientName),
    invoice_number: inAscii(request.invoiceRef),
    business_name: request.businessName || clientTextWord('fallbackUs'),
    amount: request.amount,
    link,
  };
  const language = request.locale ?? CLIENT_TEXT_LOCALE;
  return {
    body: renderMessageTemplate(invoiceSmsType(request), vars, request.templates, language),
    linksOnly: link,
  };
}

import { twoDecimals } from '@/core/money';
import { en } from '@/i18n/catalog/en';
import { es } from '@/i18n/catalog/es';
import type { Language } from '@/i18n/messages';
import { buildInvoiceViewUrl } from '@/app/site/invoiceLinks';
import type { MessagePlaceholder } from '../../../supabase/functions/_shared/templates/templateTypes';

// The words and values that go into a text to a client.

/** Clients get our templates in English, even if the member uses the app in Spanish. */
export const CLIENT_TEXT_LOCALE = 'en';

export const standardWording = (language: Language) => (language === 'es' ? es : en).messageTemplates;

type ClientWord =
  | 'nameFallback'
  | 'fallbackUs'
  | 'fallbackProvider'
  | 'fallbackService'
  | 'fallbackSoon'
  | 'autopayCardLine';

export const clientTextWord = (key: ClientWord): string => standardWording(CLIENT_TEXT_LOCALE)[key];

// A function returns the link: in a string, `replace` would read "$&" as a pattern.
export const autopayCardLine = (link: string): string =>
  clientTextWord('autopayCardLine').replace('{link}', () => link);

/** "$12.50", or empty for an invalid amount, which the text then leaves out. */
export function messageAmount(amount: number | string | null | undefined, currencySymbol: string): string {
  const number = amount === '' ? NaN : Number(amount ?? NaN);
  return Number.isFinite(number) ? currencySymbol + twoDecimals(number) : '';
}

/** For previews of the texts that the owner can reword. */
export function sampleMessageVars(
  language: Language,
  businessName: string | null | undefined,
  currencySymbol: string,
): Record<MessagePlaceholder, string> {
  const { sample } = standardWording(language);
  return {
    ...sample,
    business_name: businessName?.trim() || sample.business_name,
    invoice_number: '1042',
    amount: messageAmount(85, currencySymbol),
    link: buildInvoiceViewUrl('a1b2c3') ?? '',
  };
}

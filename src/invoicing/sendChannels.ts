import { textableNumber } from '../../supabase/functions/_shared/sms/phone';

// The server sends a batch of invoices by the same rules.
export * from '../../supabase/functions/_shared/invoices/sendChannels';

/** Whether it is long enough to be a phone number at all. */
export const isUsablePhone = (phone?: string | null): boolean => (phone ?? '').replace(/\D/g, '').length >= 8;

/** Whether our shared number can text it. */
export const isTextablePhone = (country: string | null | undefined, phone?: string | null): boolean =>
  !!textableNumber(country, phone);

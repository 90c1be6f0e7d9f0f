import { logger } from '@/core/logging/logger';
import { withAuthRetry } from '@/core/session';
import { sendInvoiceEmail } from '../invoiceEmail';
import type { EmailSendResult } from '../types';

/** E-mails a saved document to its client. Throws only when the sign-in is refused and can't be refreshed. */
export const sendEmail = (invoiceId: string): Promise<EmailSendResult> =>
  withAuthRetry(async () => {
    logger.logEvent('invoice_sent', { invoiceId, via: 'email' });
    const { kind, code } = await sendInvoiceEmail(invoiceId);
    if (kind === 'waiting') return { success: true, code: kind };
    if (kind !== 'unconfirmed') return { success: kind === 'sent', code };
    logger.logEvent('invoice_email_unconfirmed', { invoiceId });
    return { success: false, unconfirmed: true, code: 'email_unconfirmed' };
  });
